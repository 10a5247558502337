#include "game/objects/objects.h"

#include "entity/classes/logic/logic_hooks.h"
#include "entity/core/entity_lists.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/objects/anim_preview.h"
#include "game/objects/blasts.h"
#include "game/objects/containers/container_client.h"
#include "game/objects/containers/container_entity.h"
#include "game/objects/explosion.h"
#include "game/objects/host_records.h"
#include "game/objects/impacts.h"
#include "game/objects/lift.h"
#include "game/objects/physics_object.h"
#include "game/objects/volume_occupants.h"
#include "game/triggers/interaction_trigger.h"
#include "game/weapons/scope_glint.h"
#include "game/weapons/shot_trails.h"
#include "physics/collision/sweep.h"
#include "physics/physics.h"
#include "physics/physics_component.h"

namespace Kovra
{
static bool IsObjectOutOfPlay(const BaseEntity &entity)
{
    const PhysicalObject *object = FindPhysicalObject(entity.GetId());
    return object && object->HasStateFlag(PhysicalObject::Absent);
}

/// Moves a character or another object, on all machines.
static void PlaceObject(EntityId id, const Vector3 &position, const Matrix3 &rotation)
{
    if (GamePhysicalObject *object = FindGamePhysicalObject(id))
    {
        object->Teleport(position, QuaternionFromMatrix3(rotation));
    }
    else if (ContainerEntity *container = FindContainer(id))
    {
        container->SetContainerTransform(position, QuaternionFromMatrix3(rotation));
    }
}

/// Returns the kind of an object that characters can stand on, lie on or hide behind. People, weapons and shells are
/// none.
static ProbedObject FindProbedObject(EntityId owner)
{
    if (FindContainerClient(owner))
    {
        return {ProbedObject::Kind::WorldObject};
    }
    const PhysicalObjectClient *object = FindPhysicalObjectClient(owner);
    if (object && object->GetClassId() == Lift::kClass)
    {
        return {ProbedObject::Kind::WorldObject};
    }
    if (!object || object->GetClassId() != PhysicsObject::kClass)
    {
        return {};
    }
    const ProbePasses &passes = static_cast<const PhysicsObjectClient *>(object)->mProbePasses;
    return {ProbedObject::Kind::PhysicalObject,
            u16(passes.m400 * 0x400 | passes.m4000 * 0x4000 | passes.m2000 * 0x2000)};
}

void WakeMovedObjects()
{
    EntityId last = kNoEntity;
    for (const BodyId body : GetAwakeBodies())
    {
        const EntityId owner = FindBodyOwner(body);
        BaseEntity *entity = owner != last ? FindEntity(owner) : nullptr;
        last = owner;
        if (entity)
        {
            entity->Wake();
        }
    }
}

void StartPhysicalObjects()
{
    gLogicHooks.mIsObjectOutOfPlay = IsObjectOutOfPlay;
    gLogicHooks.mPlaceObject = PlaceObject;
    SetProbedObjectLookup(FindProbedObject);
    StartSkyObjects();
    StartVolumeOccupants();
    StartInteractionTriggers();
    StartImpacts();
    StartEffectEvents();
    StartShotTrails();
    StartScopeGlints();
    StartExplosions();
    StartBlasts();
    StartAnimPreviews();
}
}
