#pragma once

#include "core/maths/bounds.h"
#include "core/maths/quaternion.h"

namespace Kovra
{
/// A box rotated about its own centre.
struct ZoneShape
{
    Bounds mBox;
    Quaternion mRotation;

    /// The axis-aligned bounds.
    Bounds GetBounds() const;
};

/// The surface counts as inside.
bool ShapeContainsPoint(const ZoneShape &shape, const Vector3 &point);

/// Transforms the point into the space of an object that is rotated about `centre`.
Vector3 UndoZoneRotation(const Vector3 &point, const Vector3 &centre, const Quaternion &rotation);

/// A region around any centre: a box with a square base, clipped by a sphere whose radius is its longer half size.
struct ZoneRegion
{
    bool mSphereOnly = false;
    f32 mHalfWidth = 0;
    f32 mHalfHeight = 0;
    bool mOriented = false;
    Vector3 mAxis; // direction of its height, if oriented
};

bool PointInRegion(const Vector3 &point, const Vector3 &centre, const ZoneRegion &region);
}
