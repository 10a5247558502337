#include "entity/core/entity_object.h"

#include "entity/core/property_names.h"
#include "entity/core/volume_base.h"
#include "entity/values/typed_value.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
/// The object's own blueprint answers before the one that the query names, when both are of the same category.
static bool GetAttributeProperty(const EntityObject &object, const TypedValue *query, TypedValue &outValue)
{
    AttributeEntryRefValue entry;
    if (!query || !query->GetAttributeEntryRefValue(entry) || !entry.mCategory || !entry.mName || !entry.mAttribute)
    {
        return false;
    }
    AttributeValue attribute;
    const bool isOwn = entry.mCategory == object.mBlueprintCategory &&
                       GetBlueprintAttribute(FindObjectBlueprint(object), entry.mAttribute, attribute);
    return (isOwn || GetBlueprintAttribute(FindBlueprint(entry.mCategory, entry.mName), entry.mAttribute, attribute)) &&
           ConvertBlueprintAttribute(attribute, outValue);
}

bool EntityObject::GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query)
{
    switch (key)
    {
    case BlueprintProperty:
        outValue.AssignAttributeRefValue({mBlueprintCategory, mBlueprintName});
        return true;
    case BlueprintAttributeProperty:
        return GetAttributeProperty(*this, query, outValue);
    case ActiveProperty:
        outValue.AssignBoolValue(IsActive());
        return true;
    case FrozenProperty:
        outValue.AssignBoolValue(IsFrozen());
        return true;
    case IdProperty:
        outValue.AssignEntityIdValue(GetId());
        return true;
    case ClassProperty:
        outValue.AssignIntValue(GetClassId());
        return true;
    case PositionProperty:
    {
        Vector3 position;
        const bool isSomewhere = GetPosition(position);
        outValue.AssignVector3Value(position);
        return isSomewhere;
    }
    default:
        return false;
    }
}

bool EntityObject::SetProperty(NameHash key, const TypedValue &value)
{
    AttributeRefValue blueprint;
    bool on;
    if (key == BlueprintProperty && value.GetAttributeRefValue(blueprint))
    {
        mBlueprintCategory = blueprint.mCategory;
        mBlueprintName = blueprint.mName;
    }
    else if (key == ActiveProperty && value.GetBoolValue(on))
    {
        SetEntityEnabled(on);
    }
    else if (key == FrozenProperty && value.GetBoolValue(on))
    {
        SetEntityFrozen(on);
    }
    else
    {
        return false;
    }
    return true;
}

const Blueprint *FindObjectBlueprint(const EntityObject &object)
{
    return FindBlueprint(object.mBlueprintCategory, object.mBlueprintName);
}

void ApplyObjectBlueprint(EntityObject &object)
{
    if (const Blueprint *blueprint = FindObjectBlueprint(object))
    {
        object.ApplyBlueprint(*blueprint);
    }
}
}
