#pragma once

// Shots, blasts and blows shake the picture and the pad. A blueprint of the category "Shakes" says how: three angles
// that swing, and the strengths of the pad's two motors, each for a time of its own.
//
//     StartCameraShakeAt(mBlastShake, position);             // whoever is near feels it
//     mShake = StartCameraShake(mEngineShake, GetId());      // goes with an entity; this one loops
//     StopCameraShake(mShake);
//
// Curves of the category, named by attributes, give the strength over the time of a part. Angles in radians.
//
// Main thread.

#include "core/maths/vector.h"
#include "core/text/name_hash.h"

namespace Kovra
{
// Those that the game itself starts. Explosions have one of their effect's name.
inline constexpr NameHash kBulletImpactShake = 0xB5115ADA; // before a bullet camera
inline constexpr NameHash kStealthKillShake = 0x4350FFF9;
inline constexpr NameHash kLieDownShake = HashName("LieDown"); // of who throws himself down

/// A running shake. Ids are never used twice.
using ShakeId = i32;
inline constexpr ShakeId kNoShake = -1;

// kNoShake: there is no such blueprint, or nobody is near enough to feel it.
/// kNoEntity: everywhere. The shake follows the entity, and stays where that was last.
ShakeId StartCameraShake(NameHash shake, EntityId source);
ShakeId StartCameraShakeAt(NameHash shake, const Vector3 &position);

/// Then it is kNoShake.
void StopCameraShake(ShakeId &shake);
void StopCameraShakesOfSource(EntityId source);
// Of angles and motors. Below 0: stays as it is.
void SetCameraShakeScale(ShakeId shake, f32 scale);
void SetCameraShakeScaleOfSource(EntityId source, f32 scale);
/// For as long as a film covers the picture.
void PauseCameraShakes(bool isPaused);
u32 CountCameraShakes();

/// A step of start-up: messages and console names.
void StartCameraShakes();
/// Before the data of a level go, and at the end of the program: all shakes end.
void ResetCameraShakes();

// Update tasks, one after the other, when the cameras stand.
void UpdateCameraShakeTimes();
void UpdateCameraShakes();
}
