#include "game/spawners/spawn_request.h"

#include "core/maths/random.h"
#include "core/streams/record_fields.h"
#include "entity/core/entity_record.h"
#include "entity/messages/message_ids.h"
#include "entity/values/typed_value.h"

namespace Kovra
{
static constexpr u32 kGameVersion = 1002;

void SpawnTemplate::TransferFields(RecordFields &fields) const
{
    fields.Set(*this, {});
    const bool isOfGame = !fields.IsReading() || fields.GetStream().PeekWord() >= kFirstGameVersion;
    const u32 gameVersion = isOfGame ? fields.Version(kGameVersion) : 0;
    const u32 version = fields.Value(1u);
    fields(mBlueprintName, mBlueprintCategory, mWeight);
    fields.If(version > 0, mVariant);
    if (!isOfGame)
    {
        return;
    }
    TypedValue value;
    EnumValue stance;
    value.AssignEnumValue({mStance, kStanceType});
    fields(value);
    fields.Set(mStance, value.GetEnumValue(stance) ? stance.mValue : 0);
    gameVersion >= 1001 ? fields(mSeesPlayersOnly) : fields.Set(mSeesPlayersOnly, true);
    fields.If(gameVersion >= 1002, mIsDownAndOut);
}

SpawnTemplate MakeSpawnTemplate(const SpawnRequestPayload &asked, const GameSpawnRequestPayload *more)
{
    SpawnTemplate result;
    result.mBlueprintName = asked.mBlueprintName;
    result.mBlueprintCategory = asked.mBlueprintCategory;
    result.mVariant = asked.mVariant;
    if (more)
    {
        result.mStance = static_cast<u32>(more->mStance);
        result.mSeesPlayersOnly = more->mPlayersOnly != 0;
        result.mIsDownAndOut = more->mExtraFlag != 0;
    }
    return result;
}

void SpawnChooser::SetKind(u32 kind)
{
    if (kind != mKind)
    {
        mKind = kind;
        mNext = 0;
        mWasChosen.TruncateArray(0);
    }
}

i32 SpawnChooser::Choose(Span<const f32> weights)
{
    switch (mKind)
    {
    case ByWeight:
        return ChooseByWeight(weights);
    case Shuffled:
        return ChooseShuffled(weights);
    case InTurn:
        return ChooseInTurn(weights);
    default:
        return -1;
    }
}

i32 SpawnChooser::Choose(const DynamicArray<SpawnTemplate> &templates)
{
    DynamicArray<f32> weights;
    for (const SpawnTemplate &each : templates)
    {
        weights.GrowAndAppend(mKind == ByWeight ? each.mWeight : 1);
    }
    return Choose(weights);
}

i32 SpawnChooser::ChooseByWeight(Span<const f32> weights) const
{
    f32 total = 0;
    for (const f32 weight : weights)
    {
        total += weight > 0 ? weight : 0;
    }
    f32 left = RandomUnitFloat() * total;
    i32 last = -1;
    for (u32 i = 0; i < weights.mCount; ++i)
    {
        if (weights[i] > 0)
        {
            last = static_cast<i32>(i);
            left -= weights[i];
            if (left < 0)
            {
                break;
            }
        }
    }
    return last;
}

i32 SpawnChooser::ChooseShuffled(Span<const f32> weights)
{
    while (mWasChosen.GetCount() < weights.mCount && mWasChosen.GrowAndAppend(false))
    {
    }
    for (u32 round = 0; round < 2 && mWasChosen.GetCount() >= weights.mCount; ++round)
    {
        DynamicArray<f32> rest;
        for (u32 i = 0; i < weights.mCount; ++i)
        {
            rest.GrowAndAppend(weights[i] > 0 && !mWasChosen[i] ? 1 : 0);
        }
        const i32 choice = ChooseByWeight(rest);
        if (choice >= 0)
        {
            mWasChosen[static_cast<u32>(choice)] = true;
            return choice;
        }
        for (bool &wasChosen : mWasChosen)
        {
            wasChosen = false;
        }
    }
    return -1;
}

i32 SpawnChooser::ChooseInTurn(Span<const f32> weights)
{
    for (u32 i = 0; i < weights.mCount; ++i)
    {
        const u32 index = mNext % weights.mCount;
        mNext = index + 1;
        if (weights[index] > 0)
        {
            return static_cast<i32>(index);
        }
    }
    return -1;
}
}
