#include "ai/perception/stimuli.h"

#include "ai/control/ai_system.h"
#include "ai/perception/perception_record.h"
#include "audio/sounds/play_sound.h"
#include "core/time/frame_timer.h"
#include "entity/core/base_entity.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/client_object.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "game/objects/projectile.h"
#include "game/objects/turret.h"

namespace Kovra
{
static constexpr f32 kLifetime = 0.5f; // seconds

static DynamicArray<StimulusRecord> sStimuli;
static u32 sNextShot = 1;

/// Finds who is responsible for a turret or a thrown object. Returns false if nobody mans the turret.
static bool FindSource(EntityId entity, EntityId &outSource, u32 &outClass)
{
    const BaseEntity *firing = FindEntity(entity);
    outSource = entity;
    outClass = firing ? firing->GetClassId() : 0u;
    if (outClass == Turret::kClass)
    {
        outSource = static_cast<const Turret *>(firing)->GetOperator();
        const BaseEntity *gunner = FindEntity(outSource);
        outClass = gunner ? gunner->GetClassId() : 0u;
        return gunner != nullptr;
    }
    if (const GenericProjectile *thrown = GetProjectiles().FindClassInstance(entity))
    {
        outSource = thrown->GetOwnerId();
    }
    return true;
}

void PostWeaponStimulus(EntityId entity, const Vector3 &position, u32 kind, f32 value)
{
    EntityId source;
    u32 sourceClass;
    if (kind == StimulusKind::kNone || gAlertTimer.mTime <= gAlertTimer.mThreshold ||
        !FindSource(entity, source, sourceClass))
    {
        return;
    }
    sStimuli.GrowAndAppend({.mSource = source,
                            .mSourceClass = sourceClass,
                            .mPosition = position,
                            .mValue = value,
                            .mKind = kind,
                            .mLife = kLifetime,
                            .mSerial = kind == StimulusKind::kCountedShot ? sNextShot++ : 0,
                            .mFiringEntity = entity});
}

/// Also runs on guests. No characters listen there, but players see how loud they are.
static void HearSound(EntityId owner, const Vector3 *position, u32 kind, f32 radius)
{
    Vector3 place;
    const auto findSource = [owner]() -> const EntityObject *
    { return IsHost() ? static_cast<const EntityObject *>(FindEntity(owner)) : FindClientObject(owner); };
    const EntityObject *source = position ? nullptr : findSource();
    if (position || (source && source->GetPosition(place)))
    {
        PostWeaponStimulus(owner, position ? *position : place, kind, radius);
    }
}

void StartStimuli()
{
    SetSoundHearingHook(HearSound, true);
    gAiHooks.mUpdateStimuli = [] { UpdateStimuli(gFrameTimer.mScaledFrameTime); };
}

void UpdateStimuli(f32 step)
{
    for (u32 i = sStimuli.GetCount(); i > 0; --i)
    {
        sStimuli[i - 1].mLife -= step;
        if (sStimuli[i - 1].mLife < 0)
        {
            sStimuli.RemoveArrayElements(i - 1);
        }
    }
}

void ClearStimuli()
{
    sStimuli.TruncateArray(0);
}

const DynamicArray<StimulusRecord> &GetStimuli()
{
    return sStimuli;
}
}
