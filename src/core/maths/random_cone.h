#pragma once

// Random directions around an axis, evenly spread over the cone. Any thread, as random.h says. The game doesn't use
// them: how shots spread is in game/weapons/.

#include "core/maths/vector.h"

namespace Kovra
{
/// Of unit length, and turned away from the axis by an angle from `inner` to `outer`, in radians. The axis itself when
/// the inner angle is the larger one.
Vector3 RandomDirectionInCone(const Vector3 &axis, f32 outer, f32 inner = 0);
/// The same with a random length.
Vector3 RandomScaledDirectionInCone(const Vector3 &axis, f32 outer, f32 inner, f32 longest, f32 shortest);
}
