#pragma once

// Soft shapes for the menus' pictures.

#include "core/maths/scalar.h"

#include <cmath>

namespace Kovra
{
/// 0 at `from`, 1 at `to`, and level at both. Either may be the larger.
inline f32 Ease(f32 from, f32 to, f32 value)
{
    const f32 t = ClampToUnit((value - from) / (to - from));
    return t * t * (3 - 2 * t);
}

/// From 0 to 1, and always the same for a point.
inline f32 GetGridNoise(i32 x, i32 y)
{
    u32 bits = static_cast<u32>(x) * 0x9E3779B1u ^ static_cast<u32>(y) * 0x85EBCA77u;
    bits = (bits ^ bits >> 15) * 0x2C1B3C6Du;
    bits = (bits ^ bits >> 12) * 0x297A2D39u;
    return static_cast<f32>(bits >> 8) * 0x1p-24f;
}

/// From 0 to 1, with bumps that are 1 wide. Each further octave adds some of half the size.
inline f32 GetCloudNoise(f32 x, f32 y, u32 octaves)
{
    f32 sum = 0;
    f32 total = 0;
    for (f32 weight = 1; octaves > 0; --octaves, weight /= 2)
    {
        const i32 column = static_cast<i32>(std::floor(x));
        const i32 row = static_cast<i32>(std::floor(y));
        const f32 across = Ease(0, 1, x - static_cast<f32>(column));
        const f32 upper = BlendValue(GetGridNoise(column, row), GetGridNoise(column + 1, row), across);
        const f32 lower = BlendValue(GetGridNoise(column, row + 1), GetGridNoise(column + 1, row + 1), across);
        sum += weight * BlendValue(upper, lower, Ease(0, 1, y - static_cast<f32>(row)));
        total += weight;
        x = x * 2.03f + 7;
        y = y * 2.03f + 3;
    }
    return sum / total;
}
}
