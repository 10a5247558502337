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
    // Broken-off pieces have no entity half, and neither has any object on a guest's machine.
    if (const PhysicalObjectClient *object = FindPhysicalObjectClient(entity))
    {
        return GetEffectName(*object);
    }
    const ContainerClient *container = FindContainerClient(entity);
    return container ? container->GetSurface() : 0; // the surface of its first part
}
}
