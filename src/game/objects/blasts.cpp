#include "game/objects/blasts.h"

#include "entity/core/entity_lists.h"
#include "entity/core/volume_base.h"
#include "entity/messages/message_router.h"
#include "entity/messages/system_messages.h"
#include "game/objects/physical_object.h"
#include "physics/collision/object_tree.h"
#include "world/objects/timed_objects.h"

#include <algorithm>

namespace Kovra
{
/// Also of what has no entity half of its own kind here: everything that rays find.
static void CollectEntitiesNear(const Vector3 &place, f32 distance, DynamicArray<EntityId> &outEntities)
{
    const auto add = [&](EntityId id)
    {
        if (id != kNoEntity && std::find(outEntities.begin(), outEntities.end(), id) == outEntities.end())
        {
            outEntities.GrowAndAppend(id);
        }
    };
    for (const PhysicalObject *object : GetPhysicalObjects())
    {
        if (IsEntityLive(*object) && Length3(object->GetPosition() - place) <= distance)
        {
            add(object->GetId());
        }
    }
    const Bounds box{{place.x - distance, place.x + distance},
                     {place.y - distance, place.y + distance},
                     {place.z - distance, place.z + distance}};
    BoxWalkObjects(box, [&](const CollidableObject &object) { add(object.GetRayEntity()); });
}

void ApplyBlast(const Blast &blast)
{
    BlastDefinition definition;
    if (!ReadBlastDefinition(blast.mDefinition, definition))
    {
        return;
    }
    DynamicArray<EntityId> entities;
    CollectEntitiesNear(blast.mPosition, definition.mOuterDistance, entities);
    for (const EntityId id : entities)
    {
        if (id == blast.mSpared || (blast.mOnly != kNoEntity && id != blast.mOnly))
        {
            continue;
        }
        if (PhysicalObject *object = FindPhysicalObject(id))
        {
            object->ApplyBlastImpulse(blast.mPosition, {}, definition);
            continue;
        }
        const BlastPayload request{.mSource = blast.mSource, .mBlueprint = blast.mDefinition};
        EntityMessage *message = CreateEntityMessage(MessageId::BlastRequest, request);
        if (message)
        {
            message->mAddress = id;
            message->mSecondId = blast.mSource;
            PostEntityMessage(message);
        }
    }
}

static bool HandlePulse(const EntityMessage &message)
{
    if (const auto *pulse = message.GetPayload<VolumePulsePayload>())
    {
        ApplyBlast({pulse->mPosition, pulse->mBlueprint, message.mSecondId, pulse->mSpared, pulse->mOnly});
    }
    return true;
}

/// At an entity, which is hit too.
static bool HandleImpact(const EntityMessage &message)
{
    const auto *impact = message.GetPayload<EntityValuePayload>();
    BaseEntity *entity = impact ? FindEntity(impact->mEntity) : nullptr;
    Vector3 position;
    if (entity && GetEntityPosition(*entity, position))
    {
        ApplyBlast({.mPosition = position, .mDefinition = impact->mFirst, .mSource = impact->mEntity});
    }
    return true;
}

/// Only the host's own objects let things go off: another machine could hurt everybody with it.
template <EntityMessageHandler kHandler>
static bool OnlyFromHere(const EntityMessage &message)
{
    return message.mSenderMachine != 0 || kHandler(message);
}

void StartBlasts()
{
    SetGameMessageHandler(MessageId::VolumePulse, OnlyFromHere<HandlePulse>);
    SetGameMessageHandler(MessageId::Impact, OnlyFromHere<HandleImpact>);
}
}
