#pragma once

// What characters find around them.

#include "core/maths/bounds.h"

namespace Kovra
{
class CharacterLocomotion;

/// How fast a character can go in a direction: 0 not at all, 1 at a walk, or as asked. outSlide: along what is in the
/// way; unchanged when nothing is. May be null.
i32 RunAtWallTest(const CharacterLocomotion &loco, const Vector3 &direction, i32 askedClass, f32 distance,
                  Vector3 *outSlide);
bool CanSprintAhead(const CharacterLocomotion &loco);

/// The wall along the probe's direction at a height, within `reach`. False for none, and for a post.
bool FindWallAhead(const CharacterLocomotion &loco, f32 height, f32 reach, f32 &outDistance, Vector3 &outNormal);
/// How high above the character's feet something ends at a point, if that is between two heights; else kNothingHit.
f32 MeasureLedgeHeight(const CharacterLocomotion &loco, f32 top, f32 bottom, const Vector3 &point);
/// How far something must be shifted along `side` to fit at a point between what stands on both sides.
Vector3 FitBetweenSides(CharacterLocomotion &loco, const Vector3 &point, const Vector3 &side, f32 negativeExtent,
                        f32 positiveExtent);
/// A box by its name, as seen from a character. False without data.
bool ReadRangeRecord(NameHash name, Bounds &outBox);

/// What is in the way can be vaulted, or climbed on to. Sets the action.
void ProbeVaultOrMantle(CharacterLocomotion &loco);
/// He can pull himself up to what ends over his head. Sets the action.
void ProbeClimb(CharacterLocomotion &loco);
/// The boards of a vehicle: he gets on it, or off. Sets the action.
void ProbeVehicle(CharacterLocomotion &loco);
/// Something low stands where he looks: he could see and shoot over it.
bool ProbeLedgeAhead(CharacterLocomotion &loco);
}
