#pragma once
#include "core/maths/scalar.h"
#include <cmath>
namespace Kovra
{
inline f32 Ease(f32 from, f32 to, f32 value)
{
    const f32 t = ClampToUnit((value - from) / (to - from));
    return t * t * (3 - 2 * t);
}
inline f32 GetGridNoise(i32 x, i32 y)
{
    u32 h = u32(x) * 0x9E3779B1u ^ u32(y) * 0x85EBCA77u;
    h = (h ^ h >> 15) * 0x2C1B3C6Du;
    h = (h ^ h >> 12) * 0x297A2D39u;
    return f32(h >> 8) * 0x1p-24f;
}
inline f32 GetCloudNoise(f32 x, f32 y, u32 octaves)
{
    f32 sum = 0, total = 0, w = 1;
    for (u32 o = 0; o < octaves; ++o, x = x * 2.03f + 7, y = y * 2.03f + 3, w *= 0.5f)
    {
        const f32 fx = std::floor(x), fy = std::floor(y);
        const i32 ix = i32(fx), iy = i32(fy);
        const f32 a = Ease(0, 1, x - fx), b = Ease(0, 1, y - fy);
        sum += w * BlendValue(BlendValue(GetGridNoise(ix, iy), GetGridNoise(ix + 1, iy), a),
                              BlendValue(GetGridNoise(ix, iy + 1), GetGridNoise(ix + 1, iy + 1), a),
                              b);
        total += w;
    }
    return sum / total;
}
}
