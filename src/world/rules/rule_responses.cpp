#include "world/rules/rule_responses.h"

#include "core/maths/random.h"
#include "core/type_registry/typed_object.h"
#include "world/rules/delayed_responses.h"

namespace Kovra
{
static constexpr TypeFactory<ResponseDefinition> kResponses[] = {
    MakeTypeFactory<ResponseDefinition, GroupResponse>(GroupResponse::kType),
    MakeTypeFactory<ResponseDefinition, DamagePartResponse>(DamagePartResponse::kType),
    MakeTypeFactory<ResponseDefinition, DamageWholePartResponse>(DamageWholePartResponse::kType),
    MakeTypeFactory<ResponseDefinition, PartEffectResponse>(PartEffectResponse::kType),
    MakeTypeFactory<ResponseDefinition, PartEventResponse>(PartEventResponse::kType),
    MakeTypeFactory<ResponseDefinition, PartPiecesResponse>(PartPiecesResponse::kType),
    MakeTypeFactory<ResponseDefinition, DamageSubPartsResponse>(DamageSubPartsResponse::kType),
};
constexpr TypeRegistry<ResponseDefinition> ResponseDefinitionRegistry(kResponses);

static DamageRange ReadDamage(Stream &stream)
{
    const f32 least = ReadStreamF32(stream);
    return {least, ReadStreamF32(stream)};
}

static void WriteDamage(Stream &stream, const DamageRange &damage)
{
    WriteStreamF32(stream, damage.mMin);
    WriteStreamF32(stream, damage.mMax);
}

static f32 DrawDamage(const DamageRange &damage)
{
    return RandomFloatInRange(damage.mMin, damage.mMax);
}

// Groups

GroupResponse::GroupResponse(const GroupResponse &other) : ResponseDefinition(other), mDelay(other.mDelay)
{
    for (const ResponseDefinition *child : other.mChildren)
    {
        if (ResponseDefinition *copy = ResponseDefinitionRegistry.CloneRegisteredObject(*child))
        {
            Add(copy);
        }
    }
}

GroupResponse::~GroupResponse()
{
    Clear();
}

void GroupResponse::Clear()
{
    for (const ResponseDefinition *child : mChildren)
    {
        delete child;
    }
    mChildren.ClearBuffer();
}

void GroupResponse::Add(ResponseDefinition *response)
{
    if (!mChildren.GrowAndAppend(response))
    {
        delete response;
    }
}

bool GroupResponse::Read(Stream &stream)
{
    Clear();
    const u32 version = ReadStreamU32(stream);
    mDelay = version == 2 ? ReadStreamF32(stream) : 0;
    return (version == 1 || version == 2) && ReadRegisteredObjectArray(ResponseDefinitionRegistry, stream, mChildren);
}

bool GroupResponse::Write(Stream &stream) const
{
    WriteStreamU32(stream, 2);
    WriteStreamF32(stream, mDelay);
    return WriteRegisteredObjectArray(stream, mChildren);
}

bool GroupResponse::Applies(RuleSide side) const
{
    for (const ResponseDefinition *child : mChildren)
    {
        if (child->Applies(side))
        {
            return true;
        }
    }
    return false;
}

void GroupResponse::Run(const RuleContext &context, RuleObject &object) const
{
    if (mDelay > 0)
    {
        QueueDelayedResponse(mDelay, *this, context);
        return;
    }
    RunNow(context, object);
}

void GroupResponse::RunNow(const RuleContext &context, RuleObject &object) const
{
    for (const ResponseDefinition *child : mChildren)
    {
        if (child->Applies(context.mSide))
        {
            child->Run(context, object);
        }
    }
}

// Damage

bool DamagePartResponse::Read(Stream &stream)
{
    const bool isKnown = ReadStreamU32(stream) == 1;
    mKept = ReadStreamU32(stream);
    mDamage = ReadDamage(stream);
    return isKnown && !stream.HasFailed();
}

bool DamagePartResponse::Write(Stream &stream) const
{
    WriteStreamU32(stream, 1);
    WriteStreamU32(stream, mKept);
    WriteDamage(stream, mDamage);
    return true;
}

void DamagePartResponse::Run(const RuleContext &context, RuleObject &object) const
{
    object.DamagePart(context.mPart, DrawDamage(mDamage));
}

bool DamageWholePartResponse::Read(Stream &stream)
{
    const bool isKnown = ReadStreamU32(stream) == 1;
    mDamage = ReadDamage(stream);
    return isKnown && !stream.HasFailed();
}

bool DamageWholePartResponse::Write(Stream &stream) const
{
    WriteStreamU32(stream, 1);
    WriteDamage(stream, mDamage);
    return true;
}

void DamageWholePartResponse::Run(const RuleContext &context, RuleObject &object) const
{
    if (context.mPart != kNoPart)
    {
        object.DamagePart(context.mPart >> 8, DrawDamage(mDamage));
    }
}

DamageSubPartsResponse::DamageSubPartsResponse(const DamageSubPartsResponse &other)
    : EntityResponse(other), mDamage(other.mDamage)
{
    (void)mTemplates.CopyArray(other.mTemplates); // without memory it hurts nothing
}

bool DamageSubPartsResponse::Read(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    mTemplates.TruncateArray(0);
    const bool isRead = version == 1   ? mTemplates.GrowAndAppend(ReadStreamU32(stream))
                        : version == 2 ? ReadWordArray(stream, mTemplates)
                                       : false;
    if (!isRead)
    {
        return false;
    }
    mDamage = ReadDamage(stream);
    return !stream.HasFailed();
}

bool DamageSubPartsResponse::Write(Stream &stream) const
{
    WriteStreamU32(stream, 2);
    WriteWordArray(stream, mTemplates);
    WriteDamage(stream, mDamage);
    return true;
}

void DamageSubPartsResponse::Run(const RuleContext &context, RuleObject &object) const
{
    for (const u32 id : mTemplates)
    {
        const PartPath part = object.FindPartWithin(context.mPart, id);
        if (part != kNoPart)
        {
            object.DamagePart(part, DrawDamage(mDamage));
        }
    }
}

// Others

bool PartEventResponse::Read(Stream &stream)
{
    const bool isKnown = ReadStreamU32(stream) == 1;
    mEvent = ReadStreamU32(stream);
    return isKnown && !stream.HasFailed();
}

bool PartEventResponse::Write(Stream &stream) const
{
    WriteStreamU32(stream, 1);
    WriteStreamU32(stream, mEvent);
    return true;
}

void PartEventResponse::Run(const RuleContext &, RuleObject &object) const
{
    object.FireRuleEvent(mEvent);
}

bool PartPiecesResponse::Read(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    if (version != 1 && version != 2)
    {
        return false;
    }
    mPieces = ReadStateWords(stream);
    mIsOn = version == 1 ? mIsOn : (ReadStreamU32(stream) & 1) != 0;
    return !stream.HasFailed();
}

bool PartPiecesResponse::Write(Stream &stream) const
{
    WriteStreamU32(stream, 2);
    WriteStateWords(stream, mPieces);
    WriteStreamU32(stream, mIsOn);
    return true;
}

void PartPiecesResponse::Run(const RuleContext &context, RuleObject &object) const
{
    object.SwitchPieces(context.mPart, mPieces, mIsOn);
}

bool PartEffectResponse::Read(Stream &stream)
{
    const bool isKnown = ReadStreamU32(stream) == 1;
    mAttachment = ReadStreamU32(stream);
    mEffect = ReadStreamU32(stream);
    mIsDownward = ReadStreamBool(stream);
    return isKnown && !stream.HasFailed();
}

bool PartEffectResponse::Write(Stream &stream) const
{
    WriteStreamU32(stream, 1);
    WriteStreamU32(stream, mAttachment);
    WriteStreamU32(stream, mEffect);
    WriteStreamBool(stream, mIsDownward);
    return true;
}

void PartEffectResponse::Run(const RuleContext &context, RuleObject &object) const
{
    object.ShowPartEffect(context.mPart, mAttachment, mEffect, mIsDownward);
}
}
