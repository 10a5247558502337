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

static void TransferFields(RecordFields &fields, const DamageRange &damage)
{
    fields(damage.mMin, damage.mMax);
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

void GroupResponse::TransferFields(RecordFields &fields) const
{
    if (fields.IsReading())
    {
        fields.Edit(*this).Clear();
    }
    fields.If(fields.Version(2) == 2, mDelay);
    TransferObjects(fields, ResponseDefinitionRegistry, mChildren);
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

void DamagePartResponse::TransferFields(RecordFields &fields) const
{
    fields.Expect(1);
    fields(mKept, mDamage);
}

void DamagePartResponse::Run(const RuleContext &context, RuleObject &object) const
{
    object.DamagePart(context.mPart, DrawDamage(mDamage));
}

void DamageWholePartResponse::TransferFields(RecordFields &fields) const
{
    fields.Expect(1);
    fields(mDamage);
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

void DamageSubPartsResponse::TransferFields(RecordFields &fields) const
{
    if (fields.Version(2) == 1)
    {
        fields.Elements(1, mTemplates);
    }
    else
    {
        fields.Expect(1);
        fields(mTemplates);
    }
    fields(mDamage);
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

void PartEventResponse::TransferFields(RecordFields &fields) const
{
    fields.Expect(1);
    fields(mEvent);
}

void PartEventResponse::Run(const RuleContext &, RuleObject &object) const
{
    object.FireRuleEvent(mEvent);
}

void PartPiecesResponse::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Version(2);
    fields(mPieces);
    if (version == 2)
    {
        fields.Set(mIsOn, fields.Value(u32(mIsOn)) & 1);
    }
}

void PartPiecesResponse::Run(const RuleContext &context, RuleObject &object) const
{
    object.SwitchPieces(context.mPart, mPieces, mIsOn);
}

void PartEffectResponse::TransferFields(RecordFields &fields) const
{
    fields.Expect(1);
    fields(mAttachment, mEffect, mIsUpright);
}

void PartEffectResponse::Run(const RuleContext &context, RuleObject &object) const
{
    object.ShowPartEffect(context.mPart, mAttachment, mEffect, mIsUpright);
}
}
