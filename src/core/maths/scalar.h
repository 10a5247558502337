#pragma once

#include "core/maths/vector.h"

namespace Kovra
{
inline constexpr f32 kDegree = kPi / 180; // in radians

/// NaN gives the least value.
constexpr f32 ClampValue(f32 value, f32 least, f32 largest)
{
    return value > least ? (value < largest ? value : largest) : least;
}

constexpr f32 ClampToUnit(f32 value)
{
    return ClampValue(value, 0, 1);
}

/// Clamps each component to -1 to 1.
constexpr Vector3 ClampUnitVector(const Vector3 &v)
{
    return {ClampValue(v.x, -1, 1), ClampValue(v.y, -1, 1), ClampValue(v.z, -1, 1)};
}

/// Returns exactly a for t <= 0 and exactly b for t >= 1.
constexpr f32 BlendValue(f32 a, f32 b, f32 t)
{
    return a == b || t <= 0 ? a : t >= 1 ? b : (1 - t) * a + t * b;
}

/// A range from start to end, either of which may be the larger, with the factor that maps it to 0 to 1.
struct ScaledRange
{
    f32 mStart = 0, mEnd = 1;
    f32 mInverseLength = 1; // 1 for a range without length
};

constexpr void RefreshRange(ScaledRange &range)
{
    range.mInverseLength = range.mStart == range.mEnd ? 1 : 1 / (range.mEnd - range.mStart);
}
constexpr void SetRangeStart(ScaledRange &range, f32 start)
{
    range.mStart = start;
    RefreshRange(range);
}
constexpr void SetRangeEnd(ScaledRange &range, f32 end)
{
    range.mEnd = end;
    RefreshRange(range);
}
}
