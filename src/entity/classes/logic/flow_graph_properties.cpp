#include "entity/classes/logic/flow_graph_properties.h"

#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/classes/logic/flow_graph_operators.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/core/base_entity.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "entity/core/property_names.h"
#include "entity/values/variable_set.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
static bool IsEntitySource(u32 source)
{
    return source >= kFirstPlayer && source < 100'000;
}

/// Calls use(entity) for the source's entity, and if that returns false, for the character if it is a player.
template <class Use>
static bool UseSourceEntity(u32 source, Use &&use)
{
    const EntityId id = source == kFirstPlayerSource ? kFirstPlayer : source;
    EntityObject *entity = IsEntitySource(id) ? FindEntity(id) : nullptr;
    if (!entity || use(*entity))
    {
        return entity != nullptr;
    }
    entity = gLogicHooks.mFindCharacter ? FindEntity(gLogicHooks.mFindCharacter(id)) : nullptr;
    return entity && use(*entity);
}

static bool GetSystemProperty(NameHash property, TypedValue &outValue)
{
    constexpr NameHash kTime = 0x3AD9F98E, kFrameTime = 0xE6D744AE;
    switch (property)
    {
    case kTime:
        outValue.AssignFloatValue(gFrameTimer.mScaledTime);
        return true;
    case kFrameTime:
        outValue.AssignFloatValue(gFrameTimer.mScaledFrameTime);
        return true;
    default:
        return false;
    }
}

bool GetSourceProperty(u32 source, NameHash property, TypedValue &outValue)
{
    if (source == kSystemSource)
    {
        return GetSystemProperty(property, outValue);
    }
    return UseSourceEntity(source, [&](EntityObject &entity) { return entity.GetProperty(property, outValue); });
}

bool SetSourceProperty(u32 source, NameHash property, const TypedValue &value)
{
    return UseSourceEntity(source, [&](EntityObject &entity) { return entity.SetProperty(property, value); });
}

/// Ints take floats without their fraction; what doesn't fit becomes the nearest int.
static TypedValue ConvertToInt(const TypedValue &value)
{
    f32 number;
    if (!value.GetFloatValue(number))
    {
        return value;
    }
    if (!(number > -0x1p31f)) // not a number, too
    {
        return MakeIntValue(number == number ? -0x7FFFFFFF - 1 : 0);
    }
    return MakeIntValue(number < 0x1p31f ? static_cast<i32>(number) : 0x7FFFFFFF);
}

namespace
{
class VariableOperator : public FlowGraphOperator
{
public:
    bool Evaluate(TypedValue &outValue, const FlowGraphContext &context) const override
    {
        const VariableSet *set = context.mVariables.Lookup(mVariable.mSet);
        return set && set->ReadVariable(mVariable.mName, outValue);
    }

    bool AssignTo(const TypedValue &value, const FlowGraphContext &context) const override
    {
        VariableSet *set = context.mVariables.Lookup(mVariable.mSet);
        const TypedValue *variable = set ? set->FindVariable(mVariable.mName) : nullptr;
        return variable && set->WriteVariable(mVariable.mName,
                                              variable->TypeCode() == ValueKind::Int ? ConvertToInt(value) : value);
    }

    bool IsValid() const override { return mVariable.mName != 0; }

    void TransferFields(RecordFields &fields) const override
    {
        fields.Expect(0);
        fields.Expect(0);
        fields(mVariable.mSet, mVariable.mName);
    }

private:
    VariableRefValue mVariable;
};

/// A property of an entity, or of one that the first one names in a property, and so on.
class EntityPropertyOperator : public FlowGraphOperator
{
public:
    bool Evaluate(TypedValue &outValue, const FlowGraphContext &context) const override;
    bool AssignTo(const TypedValue &value, const FlowGraphContext &context) const override;
    bool IsValid() const override;
    void TransferFields(RecordFields &fields) const override;

private:
    static constexpr u32 kMostSteps = 3;

    /// Stored.
    enum class Start : u32
    {
        Variable,
        Entity,
        Owner,
        System,
        FirstPlayer,
    };

    /// An entity, or a source by its number.
    struct Holder
    {
        u32 mId = kNoEntity;
        bool mIsSource = false;

        bool GetProperty(NameHash property, TypedValue &outValue) const;
        bool SetProperty(NameHash property, const TypedValue &value) const;
    };

    Holder FindStart(const FlowGraphContext &context) const;
    u32 CountSteps() const { return mProperties[1] == 0 ? 1 : mProperties[2] == 0 ? 2 : 3; }
    bool Follow(Holder &holder, u32 steps) const;

    Start mStart = Start::Entity;
    EntityId mEntity = kNoEntity;
    VariableRefValue mVariable;
    NameHash mProperties[kMostSteps] = {};
    u32 mKinds[kMostSteps] = {}; // ValueKind
};

/// Asks the graph's owner for the attribute, then the blueprint.
class BlueprintAttributeOperator : public FlowGraphOperator
{
public:
    bool Evaluate(TypedValue &outValue, const FlowGraphContext &context) const override;

    bool IsValid() const override { return mAttribute.mCategory && mAttribute.mName && mAttribute.mAttribute; }

    void TransferFields(RecordFields &fields) const override
    {
        fields.Expect(0);
        fields(mAttribute.mCategory, mAttribute.mName, mAttribute.mAttribute);
        fields.Unused(4);
    }

private:
    AttributeEntryRefValue mAttribute;
};
}

bool EntityPropertyOperator::Holder::GetProperty(NameHash property, TypedValue &outValue) const
{
    if (mIsSource)
    {
        return GetSourceProperty(mId, property, outValue);
    }
    EntityObject *entity = FindEntity(mId);
    return entity && entity->GetProperty(property, outValue);
}

bool EntityPropertyOperator::Holder::SetProperty(NameHash property, const TypedValue &value) const
{
    if (mIsSource)
    {
        return SetSourceProperty(mId, property, value);
    }
    EntityObject *entity = FindEntity(mId);
    return entity && entity->SetProperty(property, value);
}

EntityPropertyOperator::Holder EntityPropertyOperator::FindStart(const FlowGraphContext &context) const
{
    switch (mStart)
    {
    case Start::Variable:
    {
        const VariableSet *set = context.mVariables.Lookup(mVariable.mSet);
        const TypedValue *variable = set ? set->FindVariable(mVariable.mName) : nullptr;
        EntityRefValue entity;
        return {variable && variable->GetEntityRefValue(entity) ? entity.mEntity : kNoEntity, false};
    }
    case Start::Entity:
        return {mEntity, mEntity == kSystemSource || IsEntitySource(mEntity)};
    case Start::Owner:
        return {context.mOwner, false};
    case Start::System:
        return {kSystemSource, true};
    case Start::FirstPlayer:
        return {kFirstPlayerSource, true};
    }
    return {};
}

/// Goes to the holder of the property after so many steps.
bool EntityPropertyOperator::Follow(Holder &holder, u32 steps) const
{
    for (u32 i = 0; i < steps; ++i)
    {
        TypedValue value;
        EntityRefValue entity;
        if (!holder.GetProperty(mProperties[i], value) || !value.GetEntityRefValue(entity))
        {
            return false;
        }
        holder = {entity.mEntity, false};
    }
    return true;
}

bool EntityPropertyOperator::Evaluate(TypedValue &outValue, const FlowGraphContext &context) const
{
    Holder holder = FindStart(context);
    const u32 last = CountSteps() - 1;
    TypedValue value;
    if (!Follow(holder, last) || !holder.GetProperty(mProperties[last], value))
    {
        return false;
    }
    outValue = std::move(value);
    return true;
}

bool EntityPropertyOperator::AssignTo(const TypedValue &value, const FlowGraphContext &context) const
{
    Holder holder = FindStart(context);
    const u32 last = CountSteps() - 1;
    const bool isInt = mKinds[0] == static_cast<u32>(ValueKind::Int);
    return Follow(holder, last) && holder.SetProperty(mProperties[last], isInt ? ConvertToInt(value) : value);
}

bool EntityPropertyOperator::IsValid() const
{
    switch (mStart)
    {
    case Start::Variable:
        return mVariable.mSet != 0 && mVariable.mName != 0;
    case Start::Entity:
        return mEntity != kNoEntity;
    case Start::Owner:
    case Start::System:
    case Start::FirstPlayer:
        return true;
    }
    return false;
}

void EntityPropertyOperator::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Version(2);
    const u32 steps = version == 0 ? 1 : fields.Value(kMostSteps);
    if (steps > kMostSteps)
    {
        return fields.Fail("a property of an expression has too many steps");
    }
    fields(mStart);
    for (u32 i = 0; i < steps; ++i)
    {
        fields(mProperties[i]);
    }
    fields(mEntity);
    fields.If(fields.Value(0u) == 0, mVariable.mSet, mVariable.mName);
    for (u32 i = 0; i < steps; ++i)
    {
        fields(mKinds[i]);
    }
    fields.UnusedTexts(steps);
    fields.Unused(version == 2 ? 2 : 0);
}

bool BlueprintAttributeOperator::Evaluate(TypedValue &outValue, const FlowGraphContext &context) const
{
    if (EntityObject *owner = FindEntity(context.mOwner))
    {
        TypedValue query;
        query.AssignAttributeEntryRefValue(mAttribute);
        return owner->GetProperty(BlueprintAttributeProperty, outValue, &query);
    }
    AttributeValue attribute;
    const Blueprint *blueprint = FindBlueprint(mAttribute.mCategory, mAttribute.mName);
    return blueprint && GetBlueprintAttribute(blueprint, mAttribute.mAttribute, attribute) &&
           ConvertBlueprintAttribute(attribute, outValue);
}

void EvaluateForEntity(EntityObject &entity, Span<const u8> expression)
{
    MemoryStream stream(expression);
    OperatorSlot slot;
    ReadRecord(stream, slot);
    if (stream.HasFailed())
    {
        return;
    }
    TypedValue graph, result;
    FlowGraphContext context = {entity.GetId()};
    if (entity.GetProperty(kGraphProperty, graph))
    {
        graph.GetDelegateValue(context.mVariables);
    }
    slot.Evaluate(result, context);
}

FlowGraphOperator *CreateVariableOperator()
{
    return CreateOperator<VariableOperator>();
}

FlowGraphOperator *CreateEntityPropertyOperator()
{
    return CreateOperator<EntityPropertyOperator>();
}

FlowGraphOperator *CreateBlueprintAttributeOperator()
{
    return CreateOperator<BlueprintAttributeOperator>();
}
}
