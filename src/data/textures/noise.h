#pragma once

// Noise for computed textures and for land. The same arguments always give the same number, on any thread.

#include "core/maths/scalar.h"

namespace Kovra
{
/// 0 at `from`, 1 at `to`, gentle at both ends. Either may be the larger.
constexpr f32 SmoothStep(f32 from, f32 to, f32 value)
{
    const f32 t = ClampToUnit((value - from) / (to - from));
    return t * t * (3 - 2 * t);
}

/// 0 to 1, unrelated to that of any neighbour.
constexpr f32 Scatter(i32 x, i32 y, u32 seed = 0)
{
    u32 bits = u32(x) * 0x9e3779b1u + u32(y) * 0x85ebca77u + seed * 0xc2b2ae3du + 0x27d4eb2fu;
    bits = (bits ^ bits >> 15) * 0x2c1b3c6du;
    bits = (bits ^ bits >> 12) * 0x297a2d39u;
    return f32((bits ^ bits >> 15) >> 8) * 0x1p-24f;
}

/// About -1 to 1, with so many waves from u = 0 to 1 and from v = 0 to 1; beyond that it repeats. Each further octave
/// adds waves that are half as long, and lower.
f32 TilingNoise(const Vector2 &uv, i32 wavesU, i32 wavesV, u32 octaves, u32 seed);

/// The same with waves of a length, for places in the world.
f32 LandNoise(f32 x, f32 y, f32 waveLength, u32 octaves, u32 seed);

/// A place in a pattern of irregular cells, like cobbles.
struct NoiseCell
{
    f32 mRim;  // how far it is from the next cell, in cells
    f32 mKind; // 0 to 1, the same all over the cell
    Vector2 mFromCentre;
};
NoiseCell FindNoiseCell(const Vector2 &uv, i32 cellsU, i32 cellsV, u32 seed);
}
