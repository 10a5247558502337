#pragma once

#include "core/types.h"

namespace Kovra
{
/// Encodes a value in 2 to 32 bits. The lowest and the highest code stand for exactly the ends of the range and
/// everything beyond; the others divide the range into equal cells. NaN gives 0.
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
