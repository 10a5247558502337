#pragma once

#include "core/maths/matrix.h"

namespace Kovra
{
/// An axis-aligned box, in the order of data files: min x, max x, min y, max y, min z, max z. y.mMin is the top, y.mMax
/// the bottom. A new box is empty.
struct Bounds
{
    struct Range
    {
        f32 mMin = 1e30f, mMax = -1e30f;
    };
    Range x, y, z;

    const Range &operator[](u32 axis) const { return reinterpret_cast<const Range *>(this)[axis]; }
    Range &operator[](u32 axis) { return reinterpret_cast<Range *>(this)[axis]; }

    constexpr Vector3 GetCentre() const
    {
        return {(x.mMin + x.mMax) * 0.5f, (y.mMin + y.mMax) * 0.5f, (z.mMin + z.mMax) * 0.5f};
    }
    constexpr Vector3 GetHalfExtents() const
    {
        return {(x.mMax - x.mMin) * 0.5f, (y.mMax - y.mMin) * 0.5f, (z.mMax - z.mMin) * 0.5f};
    }

    /// Boxes that only touch count as overlapping.
    constexpr bool Overlaps(const Bounds &other) const
    {
        return x.mMin <= other.x.mMax && other.x.mMin <= x.mMax && y.mMin <= other.y.mMax && other.y.mMin <= y.mMax &&
               z.mMin <= other.z.mMax && other.z.mMin <= z.mMax;
    }

    constexpr void IncludePoint(const Vector3 &point)
    {
        IncludeRange(x, {point.x, point.x});
        IncludeRange(y, {point.y, point.y});
        IncludeRange(z, {point.z, point.z});
    }

    constexpr void IncludeBounds(const Bounds &other)
    {
        IncludeRange(x, other.x);
        IncludeRange(y, other.y);
        IncludeRange(z, other.z);
    }

private:
    static constexpr void IncludeRange(Range &range, const Range &other)
    {
        range.mMin = other.mMin < range.mMin ? other.mMin : range.mMin;
        range.mMax = other.mMax > range.mMax ? other.mMax : range.mMax;
    }
};

static_assert(sizeof(Bounds) == 24);

/// Returns the axis-aligned box around a rotated one. keepCentre: rotated about its own centre, else about the origin.
Bounds TransformBoxBounds(const Bounds &bounds, const Matrix3 &orientation, bool keepCentre);
}
