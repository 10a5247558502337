#include "game/objects/collision_names.h"

#include "game/objects/game_physical_object.h"
#include "game/objects/physical_object_client.h"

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
    const NameHash name = effect ? effect : GetSurfaceMaterialName(entity);
    const PhysicalObjectClient *piece = name ? nullptr : FindPhysicalObjectClient(entity); // no host knows it
    return piece ? piece->GetTypeKey() : name;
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
