#pragma once

// Noises that live for half a second, so that all characters within earshot can hear them: shots, steps, calls. Sounds
// post them by themselves if their events name a kind.

#include "core/containers/dynamic_array.h"
#include "core/maths/vector.h"

namespace Kovra
{
struct StimulusRecord
{
    EntityId mSource = kNoEntity; // who is to blame
    u32 mSourceClass = 0;
    Vector3 mPosition;
    f32 mValue = 0; // how strong, in the unit of its poster
    u32 mKind = 0;  // StimulusKind
    f32 mLife = 0;  // seconds left
    u32 mSerial = 0;
    EntityId mFiringEntity = kNoEntity; // the turret or grenade that he used, else himself
};

/// Lets characters hear sounds from now on. Start-up.
void StartStimuli();

void PostWeaponStimulus(EntityId entity, const Vector3 &position, u32 kind, f32 value);
/// Called each frame, in game time.
void UpdateStimuli(f32 step);
void ClearStimuli();

/// Returns all stimuli, oldest first.
const DynamicArray<StimulusRecord> &GetStimuli();
}
