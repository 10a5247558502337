#pragma once

// Probes of a character's surroundings.

#include "core/maths/bounds.h"

namespace Kovra
{
class CharacterLocomotion;

/// Returns how fast a character can go in a direction: 0 not at all, 1 at a walk, or as asked. outSlide: direction
/// along the obstacle, unchanged if there is none. May be null.
i32 RunAtWallTest(const CharacterLocomotion &loco, const Vector3 &direction, i32 askedClass, f32 distance,
                  Vector3 *outSlide);
bool CanSprintAhead(const CharacterLocomotion &loco);

/// Finds the wall along the probe's direction at a height, within `reach`. Returns false if there is none, or only a
/// post.
bool FindWallAhead(const CharacterLocomotion &loco, f32 height, f32 reach, f32 &outDistance, Vector3 &outNormal);
/// Returns how high above the character's feet something ends at a point, if that is between two heights; else
/// kNothingHit.
f32 MeasureLedgeHeight(const CharacterLocomotion &loco, f32 top, f32 bottom, const Vector3 &point);
/// Returns how far something must be shifted along `side` to fit at a point between the obstacles on both sides.
Vector3 FitBetweenSides(CharacterLocomotion &loco, const Vector3 &point, const Vector3 &side, f32 negativeExtent,
                        f32 positiveExtent);
/// Reads a box by its name, as seen from a character. Returns false without data.
bool ReadRangeRecord(NameHash name, Bounds &outBox);

/// Sets the action if the obstacle ahead can be vaulted, or climbed on to.
void ProbeVaultOrMantle(CharacterLocomotion &loco);
/// Sets the action if he can pull himself up to an edge over his head.
void ProbeClimb(CharacterLocomotion &loco);
/// Sets the action if he can climb over the boards of a vehicle, to get on it or off.
void ProbeVehicle(CharacterLocomotion &loco);
/// Returns true if something low stands where he looks, so that he could see and shoot over it.
bool ProbeLedgeAhead(CharacterLocomotion &loco);
}
