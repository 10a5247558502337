#pragma once

// Four floats in one register: + - * / and comparisons work on each of them. A comparison returns a mask.

#include "core/types.h"

namespace Kovra
{
using Float4 = f32 __attribute__((vector_size(16)));
using Mask4 = i32 __attribute__((vector_size(16)));

inline Float4 Splat4(f32 value)
{
    return Float4{value, value, value, value};
}

/// The address must be 16-byte aligned.
inline Float4 Load4(const f32 *values)
{
    return *reinterpret_cast<const Float4 *>(values);
}

// If either isn't a number, the result is b.
#ifdef __SSE2__
inline Float4 Min4(Float4 a, Float4 b)
{
    return __builtin_ia32_minps(a, b);
}
inline Float4 Max4(Float4 a, Float4 b)
{
    return __builtin_ia32_maxps(a, b);
}
/// Bit i is the comparison of element i.
inline u32 GetMaskBits(Mask4 mask)
{
    return u32(__builtin_ia32_movmskps(Float4(mask)));
}
#else
inline Float4 Min4(Float4 a, Float4 b)
{
    return a < b ? a : b;
}
inline Float4 Max4(Float4 a, Float4 b)
{
    return a > b ? a : b;
}
inline u32 GetMaskBits(Mask4 mask)
{
    return (mask[0] & 1) | (mask[1] & 2) | (mask[2] & 4) | (mask[3] & 8);
}
#endif
}
