#include "entity/core/entity_object.h"

namespace Kovra
{
// Not built yet: they wait for typed values and blueprints.
bool EntityObject::GetProperty(NameHash, TypedValue &, const TypedValue *)
{
    return false;
}

bool EntityObject::SetProperty(NameHash, const TypedValue &)
{
    return false;
}

const Blueprint *FindObjectBlueprint(const EntityObject &)
{
    return nullptr;
}

void ApplyObjectBlueprint(EntityObject &object)
{
    if (const Blueprint *blueprint = FindObjectBlueprint(object))
    {
        object.ApplyBlueprint(*blueprint);
    }
}
}
