#include "game/objects/blasts.h"

#include "entity/core/entity_lists.h"
#include "entity/core/volume_base.h"
#include "entity/messages/system_messages.h"
#include "game/objects/containers/container_entity.h"
#include "game/objects/explosion.h"
#include "world/blast_definition.h"
#include "world/timed_objects.h"

namespace Kovra
{
void ApplyBlast(const Blast &blast)
{
    BlastDefinition definition;
    if (!ReadBlastDefinition(blast.mDefinition, definition))
    {
        return;
    }
    if (blast.mOnly != kNoEntity)
    {
        if (PhysicalObject *object = FindPhysicalObject(blast.mOnly))
        {
            object->ApplyBlastImpulse(blast.mPosition, {}, definition);
        }
        else if (ContainerEntity *container = FindContainer(blast.mOnly))
        {
            container->ApplyRadiusDamage(blast.mPosition, definition);
        }
        return;
    }
    ApplyExplosion({.mDamageType = definition.mDamageType,
                    .mSource = blast.mSource,
                    .mDamage = definition.mInnerDamage,
                    .mImpulse = definition.mInnerImpulse,
                    .mIgnored = blast.mSpared,
                    .mInnerRadius = definition.mInnerDistance,
                    .mOuterRadius = definition.mOuterDistance,
                    .mPosition = blast.mPosition});
}

static bool HandlePulse(const EntityMessage &message)
{
    if (const auto *pulse = message.GetPayload<VolumePulsePayload>())
    {
        ApplyBlast({pulse->mPosition, pulse->mBlueprint, message.mSecondId, pulse->mSpared, pulse->mOnly});
    }
    return true;
}

/// Sets off a blast at an entity, which is hit too.
static bool HandleImpact(const EntityMessage &message)
{
    const auto *impact = message.GetPayload<ImpactPayload>();
    BaseEntity *entity = impact ? FindEntity(impact->mEntity) : nullptr;
    Vector3 position;
    if (entity && GetEntityPosition(*entity, position))
    {
        ApplyBlast({.mPosition = position, .mDefinition = impact->mDefinition, .mSource = impact->mEntity});
    }
    return true;
}

void StartBlasts()
{
    SetGameMessageHandler(MessageId::VolumePulse, HandlePulse);
    SetGameMessageHandler(MessageId::Impact, HandleImpact);
}
}
