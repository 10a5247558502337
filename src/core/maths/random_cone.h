#pragma once

// Random directions around an axis, evenly distributed over the cone. Thread-safe, like random.h. Unused by the game:
// the spread of shots is in game/weapons/.

#include "core/maths/vector.h"

namespace Kovra
{
/// Returns a unit vector at an angle of `inner` to `outer` to the axis, in radians. Returns the axis itself if the
/// inner angle is the larger one.
Vector3 RandomDirectionInCone(const Vector3 &axis, f32 outer, f32 inner = 0);
/// Gives the direction a random length from `shortest` to `longest`.
Vector3 RandomScaledDirectionInCone(const Vector3 &axis, f32 outer, f32 inner, f32 longest, f32 shortest);
}
