/*
 * Draws a direction from the calling thread's generator by tilting the axis towards a
 * perpendicular vector that is turned about it by a random angle.
 */
#include "core/maths/random_cone.h"

#include "core/maths/random.h"
#include "core/maths/scalar.h"

#include <cmath>

namespace Kovra
{
/// Returns a unit vector. Leaves out the smallest component of the direction, so that the others aren't near zero.
static Vector3 FindPerpendicular(const Vector3 &v)
{
    const f32 x = std::fabs(v.x), y = std::fabs(v.y), z = std::fabs(v.z);
    return Normalised(x <= y && x <= z ? Vector3{0, -v.z, v.y}
                      : y <= z         ? Vector3{v.z, 0, -v.x}
                                       : Vector3{-v.y, v.x, 0});
}

Vector3 RandomDirectionInCone(const Vector3 &axis, f32 outer, f32 inner)
{
    const Vector3 ahead = Normalised(axis);
    if (inner > outer)
    {
        return ahead;
    }
    const Vector3 aside = FindPerpendicular(ahead);
    const f32 turn = RandomFloatInRange(0, 2 * kPi);
    // An even cosine spreads directions evenly over the sphere's surface, while an even angle
    // would crowd them near the axis. The clamp keeps the square root below from a negative
    // number.
    const f32 along = ClampValue(RandomFloatInRange(std::cos(outer), std::cos(inner)), -1, 1);
    const Vector3 away = aside * std::cos(turn) + Cross3(ahead, aside) * std::sin(turn);
    return ahead * along + away * std::sqrt(1 - along * along);
}

Vector3 RandomScaledDirectionInCone(const Vector3 &axis, f32 outer, f32 inner, f32 longest, f32 shortest)
{
    // The length is drawn before the direction; swapping them would change the results for a given
    // seed.
    const f32 length = RandomFloatInRange(shortest, longest);
    return RandomDirectionInCone(axis, outer, inner) * length;
}
}
