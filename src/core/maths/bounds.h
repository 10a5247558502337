#pragma once

#include "core/maths/matrix.h"

namespace Kovra
{
/// A box along the world's axes, in the order of data files: min x, max x, min y, max y, min z, max z.
/// y.mMin is the top, y.mMax the bottom. A new one is empty.
struct Bounds
{
    struct Range
    {
        f32 mMin = 1e30f, mMax = -1e30f;
    };
    Range x, y, z;

    const Range &operator[](u32 axis) const { return (&x)[axis]; }
    Range &operator[](u32 axis) { return (&x)[axis]; }

    Vector3 GetCentre() const { return {(x.mMin + x.mMax) * 0.5f, (y.mMin + y.mMax) * 0.5f, (z.mMin + z.mMax) * 0.5f}; }
    Vector3 GetHalfExtents() const
    {
        return {(x.mMax - x.mMin) * 0.5f, (y.mMax - y.mMin) * 0.5f, (z.mMax - z.mMin) * 0.5f};
    }
    bool Overlaps(const Bounds &other) const;
    void IncludePoint(const Vector3 &point);
    void IncludeBounds(const Bounds &other);
};

static_assert(sizeof(Bounds) == 24);

/// The box around a turned box. keepCentre: turned about its own centre, else about the origin.
Bounds TransformBoxBounds(const Bounds &bounds, const Matrix3 &orientation, bool keepCentre);
}
