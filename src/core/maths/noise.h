#pragma once

// Smooth random values over time and space: gradient noise on a lattice that repeats after 16 units. Always the same
// ones. Any thread, once the tables are made.

#include "core/maths/matrix.h"

namespace Kovra
{
/// Start-up.
void InitNoiseTables();

// About -1 to 1, and 0 at whole numbers. The slopes are optional.
f32 Noise1(f32 x, f32 *outSlope = nullptr);
f32 Noise2(f32 x, f32 y, Vector2 *outSlope = nullptr);
f32 Noise3(const Vector3 &place);

/// A direction that changes with place and time: turbulence.
Vector3 VectorNoise(const Vector3 &place, f32 time);

/// A hand that shakes.
struct NoiseRotation
{
    f32 mFrequency = 1;
    Vector3 mAngles; // radians; pitch, yaw and roll
    f32 mStrengthScale = 1;
    f32 mLeastStrength = 0; // 0 to 1
    bool mIsOn = false;
};

/// Turns an orientation a little. `strength` is held to 0 to 1 after its scale; a stronger hand also shakes faster.
/// phase: where it is in its shaking, kept by the caller, goes on by so many seconds.
void NoiseRotate(const NoiseRotation &noise, f32 seconds, f32 strength, f32 &phase, Matrix3 &orientation);
}
