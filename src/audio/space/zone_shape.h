#pragma once

#include "core/maths/bounds.h"
#include "core/maths/quaternion.h"

namespace Kovra
{
/// A box that is turned about its own centre.
struct ZoneShape
{
    Bounds mBox;
    Quaternion mRotation;

    /// Along the world's axes.
    Bounds GetBounds() const;
};

/// Its surface counts as inside.
bool ShapeContainsPoint(const ZoneShape &shape, const Vector3 &point);

/// The point as something sees it that is turned about `centre`.
Vector3 UndoZoneRotation(const Vector3 &point, const Vector3 &centre, const Quaternion &rotation);

/// Around a place that isn't known beforehand: a box with a square floor, cut off by the sphere of its longer half.
struct ZoneRegion
{
    bool mSphereOnly = false;
    f32 mHalfWidth = 0;
    f32 mHalfHeight = 0;
    bool mOriented = false;
    Vector3 mAxis; // then its height runs along this
};

bool PointInRegion(const Vector3 &point, const Vector3 &centre, const ZoneRegion &region);
}
