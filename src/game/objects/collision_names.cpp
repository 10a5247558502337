#include "game/objects/collision_names.h"

#include "game/objects/containers/container_client.h"
#include "game/objects/game_physical_object.h"
#include "game/objects/physical_object_client.h"

namespace Kovra
{
template <class Object>
static NameHash GetEffectName(const Object &object)
{
    return object.GetTypeKey() ? object.GetTypeKey() : object.GetSurfaceMaterial();
}

NameHash GetCollisionEffectName(EntityId entity)
{
    if (const GamePhysicalObject *object = FindGamePhysicalObject(entity))
    {
        return GetEffectName(*object);
    }
    // Pieces that have broken off have no entity half, nor has anything on a machine that has joined a game.
    if (const PhysicalObjectClient *object = FindPhysicalObjectClient(entity))
    {
        return GetEffectName(*object);
    }
    const ContainerClient *container = FindContainerClient(entity);
    return container ? container->GetSurface() : 0; // of its first part
}
}
