#pragma once

// What characters find around them.

#include "core/maths/vector.h"

namespace Kovra
{
class CharacterLocomotion;

/// How fast a character can go in a direction: 0 not at all, 1 at a walk, or as asked. outSlide: along what is in the
/// way; unchanged when nothing is. May be null.
i32 RunAtWallTest(const CharacterLocomotion &loco, const Vector3 &direction, i32 askedClass, f32 distance,
                  Vector3 *outSlide);
bool CanSprintAhead(const CharacterLocomotion &loco);

/// Room and ground for the whole body.
bool ProbeLieDown(CharacterLocomotion &loco);
}
