#include "game/objects/collision_names.h"

#include "game/objects/game_physical_object.h"

namespace Kovra
{
NameHash (*gFindCollisionName)(EntityId entity, CollisionName which) = nullptr;

NameHash GetCollisionEffectName(EntityId entity)
{
    if (const GamePhysicalObject *object = FindGamePhysicalObject(entity))
    {
        return object->GetTypeKey() ? object->GetTypeKey() : object->GetSurfaceMaterial();
    }
    const NameHash effect = gFindCollisionName ? gFindCollisionName(entity, CollisionName::Effect) : 0;
    return effect ? effect : GetSurfaceMaterialName(entity);
}

NameHash GetSurfaceMaterialName(EntityId entity)
{
    if (const GamePhysicalObject *object = FindGamePhysicalObject(entity))
    {
        return object->GetSurfaceMaterial();
    }
    return gFindCollisionName ? gFindCollisionName(entity, CollisionName::Material) : 0;
}
}
