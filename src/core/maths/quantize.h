#pragma once

#include "core/types.h"

namespace Kovra
{
/// A value as a code of 2 to 32 bits. The lowest and the highest code stand for exactly the ends of the range and what
/// lies beyond them; the others share the range in equal cells. Not a number gives 0.
constexpr u32 QuantizeValue(f32 value, f32 minimum, f32 maximum, u32 bits)
{
    const u32 highest = ~0u >> (32 - bits);
    if (!(value > minimum))
    {
        return 0;
    }
    if (value >= maximum)
    {
        return highest;
    }
    const f64 part = (f64(value) - minimum) / (f64(maximum) - minimum);
    return static_cast<u32>(part * (highest - 1)) + 1;
}
}
