#include "ai/perception/stimuli.h"

#include "ai/control/ai_system.h"
#include "ai/perception/perception_record.h"
#include "audio/sounds/play_sound.h"
#include "core/time/frame_timer.h"
#include "entity/core/base_entity.h"
#include "entity/core/entity_lists.h"

namespace Kovra
{
static constexpr f32 kLifetime = 0.5f; // seconds

static DynamicArray<StimulusRecord> sStimuli;
static u32 sNextShot = 1;

void PostWeaponStimulus(EntityId entity, const Vector3 &position, u32 kind, f32 value)
{
    if (kind == StimulusKind::kNone || gAlertTimer.mTime <= gAlertTimer.mThreshold)
    {
        return;
    }
    const BaseEntity *source = FindEntity(entity);
    sStimuli.GrowAndAppend({.mSource = entity,
                            .mSourceClass = source ? source->GetClassId() : 0u,
                            .mPosition = position,
                            .mValue = value,
                            .mKind = kind,
                            .mLife = kLifetime,
                            .mSerial = kind == StimulusKind::kCountedShot ? sNextShot++ : 0,
                            .mFiringEntity = entity});
}

static void HearSound(EntityId owner, const Vector3 *position, u32 kind, f32 radius)
{
    Vector3 place;
    const BaseEntity *source = position ? nullptr : FindEntity(owner);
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
