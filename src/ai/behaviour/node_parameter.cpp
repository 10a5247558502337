#include "ai/behaviour/node_parameter.h"

#include "ai/control/ai_controller.h"
#include "core/streams/record_fields.h"
#include "entity/core/base_entity.h"
#include "entity/core/entity_lists.h"
#include "entity/values/variable_set.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
static TypedValue MakeDefaultValue(ParameterMode mode, const TypedValue &constant)
{
    switch (mode)
    {
    case ParameterMode::Variable:
        return MakeValue(&TypedValue::AssignVariableRefValue, VariableRefValue{});
    case ParameterMode::Attribute:
        return MakeValue(&TypedValue::AssignAttributeEntryRefValue, AttributeEntryRefValue{});
    case ParameterMode::Self:
        return MakeEntityRefValue(kNoEntity, 0);
    case ParameterMode::Constant:
        return constant;
    }
    return {};
}

NodeParameter::NodeParameter(ParameterMode mode, const TypedValue &value)
    : mMode(mode), mValue(MakeDefaultValue(mode, value))
{
}

void NodeParameter::SetParameterPathStep(u32 index, NameHash name)
{
    for (u32 i = index; i < kPathLength; ++i)
    {
        mPath[i] = i == index ? name : 0;
    }
}

// Records

/// Keeps the first three names.
static void TransferPath(RecordFields &fields, const NameHash (&path)[NodeParameter::kPathLength])
{
    const u32 count = fields.Count(NodeParameter::kPathLength, sizeof(NameHash));
    for (u32 i = 0; i < count; ++i)
    {
        i < NodeParameter::kPathLength ? fields(path[i]) : fields.Unused(sizeof(NameHash));
    }
}

/// Older versions number the modes differently.
static ParameterMode ConvertMode(u32 mode, u32 version)
{
    if (version < 2)
    {
        return ParameterMode(mode > 1 ? mode + 1 : mode);
    }
    if (version == 4 && (mode == 1 || mode == 2))
    {
        return ParameterMode(3 - mode);
    }
    return ParameterMode(mode);
}

void TransferFields(RecordFields &fields, const NodeParameter &parameter)
{
    const u32 version = fields.Version(7);
    fields(parameter.mMode);
    fields.Set(parameter.mMode, ConvertMode(u32(parameter.mMode), version));
    fields(parameter.mValue);
    if (version >= 3)
    {
        TransferPath(fields, parameter.mPath);
    }
    fields.If(version == 1 || version == 2, parameter.mPath[0]);
    if (version >= 7)
    {
        TransferPath(fields, parameter.mCategories);
    }
    EntityRefValue entity;
    if (version < 6 && parameter.mValue.GetEntityRefValue(entity))
    {
        fields.Set(parameter.mValue, MakeEntityRefValue(entity.mEntity, ConvertLegacyEntityType(entity.mClass)));
    }
}

// Values

/// Accepts references with and without a class.
static bool GetReferredId(const TypedValue &value, EntityId &outEntity)
{
    EntityRefValue reference;
    if (value.GetEntityRefValue(reference))
    {
        outEntity = reference.mEntity;
        return true;
    }
    return value.GetEntityIdValue(outEntity);
}

static EntityObject *FindReferredEntity(const TypedValue &value)
{
    EntityId entity;
    return GetReferredId(value, entity) ? FindEntity(entity) : nullptr;
}

/// Follows the path from an entity through its properties, `steps` of them at most.
static bool FollowPropertyPath(const NodeParameter &parameter, TypedValue &value,
                               u32 steps = NodeParameter::kPathLength)
{
    for (u32 i = 0; i < steps && parameter.mPath[i] != 0; ++i)
    {
        EntityObject *entity = FindReferredEntity(value);
        if (!entity || !entity->GetProperty(parameter.mPath[i], value))
        {
            return false;
        }
    }
    return true;
}

/// The acting entity's own blueprint takes precedence over the one referred to.
static bool FindAttribute(AiController &controller, const AttributeEntryRefValue &reference, AttributeValue &outValue)
{
    const BlueprintRef own = controller.GetHost().GetBlueprintRef();
    return (own.mCategory == reference.mCategory &&
            GetBlueprintAttribute(FindBlueprint(own.mCategory, own.mName), reference.mAttribute, outValue)) ||
           GetBlueprintAttribute(FindBlueprint(reference.mCategory, reference.mName), reference.mAttribute, outValue);
}

static bool ReadBlueprintAttribute(AiController &controller, const AttributeEntryRefValue &reference, TypedValue &out)
{
    AttributeValue attribute;
    return FindAttribute(controller, reference, attribute) && ConvertBlueprintAttribute(attribute, out);
}

/// An attribute may name another blueprint, in which the path continues.
static bool ResolveAttributeRef(const NodeParameter &parameter, AiController &controller, TypedValue &out)
{
    AttributeEntryRefValue reference;
    if (!parameter.mValue.GetAttributeEntryRefValue(reference))
    {
        return false;
    }
    for (u32 depth = 0;; ++depth)
    {
        if (!ReadBlueprintAttribute(controller, reference, out))
        {
            return false;
        }
        AssetRefValue asset;
        if (depth == NodeParameter::kPathLength || parameter.mCategories[depth] == 0 || !out.GetAssetRefValue(asset))
        {
            return true;
        }
        reference = {parameter.mCategories[depth], asset.mName, parameter.mPath[depth]};
    }
}

static bool EvaluateVariable(const NodeParameter &parameter, BehaviourTask &task, TypedValue &out)
{
    VariableRefValue variable;
    if (!parameter.mValue.GetVariableRefValue(variable) || !GetTaskVariable(task, variable, out))
    {
        return false;
    }
    AttributeEntryRefValue reference;
    return out.GetAttributeEntryRefValue(reference) ? ReadBlueprintAttribute(task.GetController(), reference, out)
                                                    : FollowPropertyPath(parameter, out);
}

bool EvaluateParameter(const NodeParameter &parameter, BehaviourTask &task, TypedValue &outValue)
{
    switch (parameter.mMode)
    {
    case ParameterMode::Variable:
        return EvaluateVariable(parameter, task, outValue);
    case ParameterMode::Attribute:
        return ResolveAttributeRef(parameter, task.GetController(), outValue);
    case ParameterMode::Self:
    {
        EntityRefValue self;
        if (!parameter.mValue.GetEntityRefValue(self))
        {
            return false;
        }
        outValue = MakeEntityRefValue(task.GetController().GetHost().GetEntityId(), self.mClass);
        return FollowPropertyPath(parameter, outValue);
    }
    case ParameterMode::Constant:
        break;
    }
    outValue = parameter.mValue;
    return true;
}

bool AssignParameter(const NodeParameter &parameter, BehaviourTask &task, const TypedValue &value)
{
    u32 steps = 0;
    while (steps < NodeParameter::kPathLength && parameter.mPath[steps] != 0)
    {
        ++steps;
    }
    VariableRefValue variable;
    TypedValue owner;
    if (parameter.mMode == ParameterMode::Variable && parameter.mValue.GetVariableRefValue(variable))
    {
        if (steps == 0)
        {
            return SetTaskVariable(task, variable, value);
        }
        if (!GetTaskVariable(task, variable, owner))
        {
            return false;
        }
    }
    else if (parameter.mMode == ParameterMode::Self && steps > 0)
    {
        owner = MakeEntityRefValue(task.GetController().GetHost().GetEntityId(), 0);
    }
    else
    {
        return false;
    }
    EntityObject *entity = FollowPropertyPath(parameter, owner, steps - 1) ? FindReferredEntity(owner) : nullptr;
    return entity && entity->SetProperty(parameter.mPath[steps - 1], value);
}

bool EvaluateFloat(const NodeParameter &parameter, BehaviourTask &task, f32 &outValue)
{
    TypedValue value;
    return EvaluateParameter(parameter, task, value) && value.GetFloatValue(outValue);
}

bool EvaluateInt(const NodeParameter &parameter, BehaviourTask &task, i32 &outValue)
{
    TypedValue value;
    return EvaluateParameter(parameter, task, value) && value.GetIntValue(outValue);
}

bool EvaluateBool(const NodeParameter &parameter, BehaviourTask &task, bool &outValue)
{
    TypedValue value;
    return EvaluateParameter(parameter, task, value) && value.GetBoolValue(outValue);
}

bool EvaluateEnum(const NodeParameter &parameter, BehaviourTask &task, u32 &outValue)
{
    TypedValue value;
    EnumValue number;
    if (!EvaluateParameter(parameter, task, value) || !value.GetEnumValue(number))
    {
        return false;
    }
    outValue = number.mValue;
    return true;
}

bool EvaluateVector(const NodeParameter &parameter, BehaviourTask &task, Vector3 &outValue)
{
    TypedValue value;
    return EvaluateParameter(parameter, task, value) && value.GetVector3Value(outValue);
}

bool EvaluateEntity(const NodeParameter &parameter, BehaviourTask &task, EntityId &outEntity)
{
    TypedValue value;
    return EvaluateParameter(parameter, task, value) && GetReferredId(value, outEntity);
}

bool EvaluateAsset(const NodeParameter &parameter, BehaviourTask &task, NameHash &outName)
{
    TypedValue value;
    AssetRefValue asset;
    if (!EvaluateParameter(parameter, task, value) || !value.GetAssetRefValue(asset))
    {
        return false;
    }
    outName = asset.mName;
    return true;
}

bool EvaluatePosition(const NodeParameter &parameter, BehaviourTask &task, Vector3 &outPosition)
{
    TypedValue value;
    if (!EvaluateParameter(parameter, task, value))
    {
        return false;
    }
    const EntityObject *entity = FindReferredEntity(value);
    return value.GetVector3Value(outPosition) || (entity && entity->GetPosition(outPosition));
}
}
