#pragma once

// Smooth pseudo-random values over time and space: gradient noise on a lattice that repeats every 16 units. Always
// gives the same values. Thread-safe once the tables are made.

#include "core/maths/matrix.h"

namespace Kovra
{
/// Start-up.
void InitNoiseTables();

// Return about -1 to 1, and 0 at integers. The slopes are optional.
f32 Noise1(f32 x, f32 *outSlope = nullptr);
f32 Noise2(f32 x, f32 y, Vector2 *outSlope = nullptr);
f32 Noise3(const Vector3 &place);

/// A direction that varies with position and time: turbulence.
Vector3 VectorNoise(const Vector3 &place, f32 time);

/// Settings of a shaking hand.
struct NoiseRotation
{
    f32 mFrequency = 1;
    Vector3 mAngles; // radians; pitch, yaw and roll
    f32 mStrengthScale = 1;
    f32 mLeastStrength = 0; // 0 to 1
    bool mIsOn = false;
};

/// Rotates an orientation slightly. `strength` is scaled, then limited to mLeastStrength to 1; a stronger shake is also
/// faster. seconds: time step. phase: position in the noise, kept by the caller.
void NoiseRotate(const NoiseRotation &noise, f32 seconds, f32 strength, f32 &phase, Matrix3 &orientation);
}
