#pragma once

#include "core/types.h"

namespace Kovra
{
/// 16-bit floats, as used in vertex data: 3 decimal digits, up to 65504.
using Half = u16;

constexpr f32 HalfToFloat(Half half)
{
    const u32 sign = u32(half & 0x8000) << 16;
    const u32 rest = half & 0x7fff;
    if (rest >= 0x7c00) // infinite or NaN
    {
        return __builtin_bit_cast(f32, sign | 0x7f800000 | (rest & 0x3ff) << 13);
    }
    // With its exponent unchanged, the number is too small by the difference of the two biases, 2^112.
    const f32 value = __builtin_bit_cast(f32, rest << 13) * 0x1p112f;
    return sign ? -value : value;
}

/// Rounds to nearest, ties to even. Numbers that are too large become infinite.
constexpr Half FloatToHalf(f32 value)
{
    const u32 bits = __builtin_bit_cast(u32, value);
    const u32 sign = bits >> 16 & 0x8000;
    const u32 rest = bits & 0x7fffffff;
    if (rest > 0x7f800000)
    {
        return Half(sign | 0x7e00);
    }
    if (rest >= 0x477ff000)
    {
        return Half(sign | 0x7c00);
    }
    if (rest < 0x38800000) // below the smallest normal number: the sum rounds at the right digit
    {
        const f32 sum = __builtin_bit_cast(f32, rest) + 0.5f;
        return Half(sign | (__builtin_bit_cast(u32, sum) - 0x3f000000));
    }
    return Half(sign | (rest - 0x38000000 + 0xfff + (rest >> 13 & 1)) >> 13);
}
}
