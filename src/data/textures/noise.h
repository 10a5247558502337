#pragma once

// Noise for computed textures and for land. The same arguments always give the same number. Thread-safe.

#include "core/maths/scalar.h"

namespace Kovra
{
/// 0 at `from`, 1 at `to`, smooth at both ends. Either may be the larger one.
constexpr f32 SmoothStep(f32 from, f32 to, f32 value)
{
    const f32 t = ClampToUnit((value - from) / (to - from));
    return t * t * (3 - 2 * t);
}

/// Returns a random number from 0 to 1, unrelated to its neighbours.
constexpr f32 Scatter(i32 x, i32 y, u32 seed = 0)
{
    u32 bits = u32(x) * 0x9e3779b1u + u32(y) * 0x85ebca77u + seed * 0xc2b2ae3du + 0x27d4eb2fu;
    bits = (bits ^ bits >> 15) * 0x2c1b3c6du;
    bits = (bits ^ bits >> 12) * 0x297a2d39u;
    return f32((bits ^ bits >> 15) >> 8) * 0x1p-24f;
}

/// Returns about -1 to 1, with this many waves from u = 0 to 1 and from v = 0 to 1, and repeats beyond. Each further
/// octave adds waves of half the length and less height.
f32 TilingNoise(const Vector2 &uv, i32 wavesU, i32 wavesV, u32 octaves, u32 seed);

/// For places in the world. waveLength: in the units of x and y.
f32 LandNoise(f32 x, f32 y, f32 waveLength, u32 octaves, u32 seed);

/// A place in a pattern of irregular cells, like cobbles.
struct NoiseCell
{
    f32 mRim;  // distance to the next cell, in cells
    f32 mKind; // 0 to 1, constant within the cell
    Vector2 mFromCentre;
};
NoiseCell FindNoiseCell(const Vector2 &uv, i32 cellsU, i32 cellsV, u32 seed);
}
