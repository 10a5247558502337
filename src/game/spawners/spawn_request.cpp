#include "game/spawners/spawn_request.h"

#include "core/maths/random.h"
#include "core/streams/primitives.h"
#include "entity/core/entity_record.h"
#include "entity/messages/message_ids.h"
#include "entity/values/typed_value.h"

namespace Kovra
{
static constexpr u32 kGameVersion = 1002;

static void ReadPlainTemplate(Stream &stream, SpawnTemplate &result)
{
    const u32 version = ReadStreamU32(stream);
    result.mBlueprintName = ReadStreamU32(stream);
    result.mBlueprintCategory = ReadStreamU32(stream);
    result.mWeight = ReadStreamF32(stream);
    result.mVariant = version > 0 ? ReadStreamU32(stream) : 0;
}

void SpawnTemplate::Read(Stream &stream)
{
    *this = {};
    const u32 version = stream.PeekWord();
    if (version < kFirstGameVersion)
    {
        ReadPlainTemplate(stream, *this);
        return;
    }
    ReadStreamU32(stream);
    if (version > kGameVersion)
    {
        stream.Fail("a template of a spawner is of a newer version");
        return;
    }
    ReadPlainTemplate(stream, *this);
    TypedValue value;
    ReadTypedValue(stream, value);
    EnumValue stance;
    mStance = value.GetEnumValue(stance) ? stance.mValue : 0;
    mSeesPlayersOnly = version < 1001 || ReadStreamBool(stream);
    mIsDownAndOut = version >= 1002 && ReadStreamBool(stream);
}

void SpawnTemplate::Write(Stream &stream) const
{
    WriteStreamU32(stream, kGameVersion);
    WriteStreamU32(stream, 1);
    WriteStreamU32(stream, mBlueprintName);
    WriteStreamU32(stream, mBlueprintCategory);
    WriteStreamF32(stream, mWeight);
    WriteStreamU32(stream, mVariant);
    TypedValue stance;
    stance.AssignEnumValue({mStance, kStanceType});
    WriteTypedValue(stream, stance);
    WriteStreamU8(stream, mSeesPlayersOnly);
    WriteStreamU8(stream, mIsDownAndOut);
}

void ReadSpawnTemplates(Stream &stream, u32 count, DynamicArray<SpawnTemplate> &templates)
{
    for (u32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        SpawnTemplate next;
        next.Read(stream);
        templates.GrowAndAppend(next);
    }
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
        const u32 index = mNext < weights.mCount ? mNext : 0;
        mNext = index + 1;
        if (weights[index] > 0)
        {
            return static_cast<i32>(index);
        }
    }
    return -1;
}
}
