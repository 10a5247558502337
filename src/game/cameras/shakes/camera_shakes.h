#pragma once

// Shots, blasts and blows shake the picture and the pad. A blueprint of the category "Shakes" says how: three angles
// that swing, and the strengths of the pad's two motors, each for a time of its own.
//
//     StartCameraShakeAt(mBlastShake, position);             // felt by players nearby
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
// Shakes that the game code itself starts. Explosions have one with their effect's name.
inline constexpr NameHash kBulletImpactShake = 0xB5115ADA; // before a bullet camera
inline constexpr NameHash kStealthKillShake = 0x4350FFF9;
inline constexpr NameHash kLieDownShake = HashName("LieDown"); // of a player who dives to the ground

/// A running shake. Ids are never used twice.
using ShakeId = i32;
inline constexpr ShakeId kNoShake = -1;

// Return kNoShake if there is no such blueprint, or if nobody is near enough to feel it.
/// The shake follows the source, and stays where that was last. kNoEntity: it is felt everywhere.
ShakeId StartCameraShake(NameHash shake, EntityId source);
ShakeId StartCameraShakeAt(NameHash shake, const Vector3 &position);

/// Sets the id to kNoShake.
void StopCameraShake(ShakeId &shake);
void StopCameraShakesOfSource(EntityId source);
/// Pauses all shakes for as long as a film covers the picture.
void PauseCameraShakes(bool isPaused);
u32 CountCameraShakes();

/// A step of start-up: messages and console names.
void StartCameraShakes();
/// Ends all shakes. Call it before a level's data is released, and at the end of the program.
void ResetCameraShakes();

// Update tasks, one after the other, once the cameras have been placed.
void UpdateCameraShakeTimes();
void UpdateCameraShakes();
}
