/*
 * Builds a shuffled table of cell numbers and a table of unit gradients, then computes noise from
 * both. Chained lookups pick a gradient for each corner around a point, its dot product with the
 * offset from that corner gives a value, and the values are blended. LatticePlace splits a
 * coordinate into cell, fraction and blend weight for every dimension. InitNoiseTables must run
 * first, since the noise functions read its tables without a check. NoiseRotate feeds a moving
 * phase through Noise1 to shake an orientation.
 */
#include "core/maths/noise.h"

#include "core/maths/random.h"

#include <algorithm>

namespace Kovra
{
static constexpr u32 kPeriod = 16;

namespace
{
/// A place between two points of the lattice.
struct LatticePlace
{
    explicit LatticePlace(f32 x)
    {
        // Beyond this there are no fractions left.
        const f32 place = x > -1e6f && x < 1e6f ? x : 0;
        const f32 cell = __builtin_floorf(place);
        // Floor and the unsigned conversion let negative coordinates wrap: -0.25 lies in cell -1,
        // which becomes 15, with a fraction of 0.75.
        mCell = u32(i32(cell)) % kPeriod;
        mPart = place - cell;
        // The weight has no slope at either end of the cell, so neighbouring cells join without a
        // kink.
        mWeight = (3 - 2 * mPart) * mPart * mPart;
    }

    u32 mCell;
    f32 mPart;
    f32 mWeight;
};
}

// Both go on from their beginning, so that sums of up to two numbers of the lattice need no remainder.
static u8 sPermutation[2 * kPeriod + 2];
static Vector3 sGradients[2 * kPeriod + 2];

void InitNoiseTables()
{
    RandomState random;
    for (u32 i = 0; i < kPeriod; ++i)
    {
        sPermutation[i] = u8(i);
        sGradients[i] = RandomUnitVector(random);
    }
    // Shuffles by swaps, so each number from 0 to 15 stays in the table exactly once.
    for (u32 i = kPeriod - 1; i > 0; --i)
    {
        std::swap(sPermutation[i], sPermutation[RandomIntInRange(random, 0, i32(i))]);
    }
    // sizeof counts entries here because each is one byte. The order must ascend: entry 32 copies
    // entry 16, which this loop has written before.
    for (u32 i = kPeriod; i < sizeof(sPermutation); ++i)
    {
        sPermutation[i] = sPermutation[i - kPeriod];
        sGradients[i] = sGradients[i - kPeriod];
    }
}

static f32 Lerp(f32 a, f32 b, f32 t)
{
    return a + (b - a) * t;
}

f32 Noise1(f32 x, f32 *outSlope)
{
    const LatticePlace place(x);
    const f32 t = place.mPart;
    const f32 a = sGradients[sPermutation[place.mCell]].x, b = sGradients[sPermutation[place.mCell + 1]].x;
    // The derivative of the returned value, multiplied out. It is a at t = 0 and b at t = 1, so
    // the slope is continuous between cells too.
    if (outSlope)
    {
        *outSlope = (1 - 9 * t * t + 8 * t * t * t) * a - (6 * t - 15 * t * t + 8 * t * t * t) * b;
    }
    return Lerp(a * t, b * (t - 1), place.mWeight);
}

f32 Noise2(f32 x, f32 y, Vector2 *outSlope)
{
    const LatticePlace u(x), v(y);
    Vector3 gradients[4];
    f32 values[4];
    for (u32 corner = 0; corner < 4; ++corner)
    {
        const u32 i = corner & 1, j = corner >> 1;
        // The largest index is 15 + 15 + 1 = 31, within the 34 entries.
        gradients[corner] = sGradients[sPermutation[sPermutation[u.mCell + i] + v.mCell + j]];
        values[corner] = gradients[corner].x * (u.mPart - f32(i)) + gradients[corner].y * (v.mPart - f32(j));
    }
    const f32 top = Lerp(values[0], values[1], u.mWeight), bottom = Lerp(values[2], values[3], u.mWeight);
    if (outSlope)
    {
        // By the product rule, the slope is the blended gradients plus a term for the changing
        // weights, whose derivative is 6t(1 - t).
        const f32 slopeU = 6 * u.mPart * (1 - u.mPart), slopeV = 6 * v.mPart * (1 - v.mPart);
        const auto blend = [&](f32 a, f32 b, f32 c, f32 d)
        { return Lerp(Lerp(a, b, u.mWeight), Lerp(c, d, u.mWeight), v.mWeight); };
        outSlope->x = blend(gradients[0].x, gradients[1].x, gradients[2].x, gradients[3].x) +
                      slopeU * Lerp(values[1] - values[0], values[3] - values[2], v.mWeight);
        outSlope->y = blend(gradients[0].y, gradients[1].y, gradients[2].y, gradients[3].y) + slopeV * (bottom - top);
    }
    return Lerp(top, bottom, v.mWeight);
}

f32 Noise3(const Vector3 &place)
{
    const LatticePlace x(place.x), y(place.y), z(place.z);
    f32 values[8];
    for (u32 corner = 0; corner < 8; ++corner)
    {
        const u32 i = corner & 1, j = corner >> 1 & 1, k = corner >> 2;
        const u32 column = sPermutation[sPermutation[x.mCell + i] + y.mCell + j];
        values[corner] = Dot3(sGradients[column + z.mCell + k], {x.mPart - f32(i), y.mPart - f32(j), z.mPart - f32(k)});
    }
    const f32 front = Lerp(Lerp(values[0], values[1], x.mWeight), Lerp(values[2], values[3], x.mWeight), y.mWeight);
    const f32 back = Lerp(Lerp(values[4], values[5], x.mWeight), Lerp(values[6], values[7], x.mWeight), y.mWeight);
    return Lerp(front, back, z.mWeight);
}

Vector3 VectorNoise(const Vector3 &place, f32 time)
{
    // No component depends on the coordinate along its own axis, so the field has no divergence:
    // it swirls without sources or sinks.
    return {Noise3({place.y, place.z, time}), Noise3({place.z, place.x, time}), Noise3({place.x, place.y, time})};
}

void NoiseRotate(const NoiseRotation &noise, f32 seconds, f32 strength, f32 &phase, Matrix3 &orientation)
{
    if (!noise.mIsOn)
    {
        return;
    }
    const f32 scale = std::max(std::min(noise.mStrengthScale * strength, 1.0f), noise.mLeastStrength);
    phase += noise.mFrequency * seconds * scale;
    // The offsets make the three axes read different cells of the same noise, so that they don't
    // move in step.
    const Vector3 angles = {Noise1(phase) * noise.mAngles.x * scale,
                            Noise1(phase + 4) * noise.mAngles.y * scale,
                            Noise1(phase + 12) * noise.mAngles.z * scale};
    orientation = orientation * MatrixFromEulerAngles(angles);
}
}
