#pragma once

// Boxes, turned or not, against each other, spheres and rays. Any thread.

#include "core/maths/bounds.h"

namespace Kovra
{
/// A box that may be turned: the box tests of all subsystems take it.
struct OrientedBox
{
    Vector3 mHalfExtents;
    Vector3 mCentre;
    AxisRows mAxes;
};

/// Converts the bounds of an object that stands at `position` with these axes.
OrientedBox MakeOrientedBox(const Bounds &bounds, const AxisRows &axes = {}, const Vector3 &position = {});

/// A cube around the origin.
inline OrientedBox MakeUniformOrientedBox(f32 halfSize)
{
    return {{halfSize, halfSize, halfSize}, {}, {}};
}

/// Returns the box around it along the world's axes.
Bounds GetOrientedBoxBounds(const OrientedBox &box);

/// Grows the bounds by a margin on all sides.
constexpr Bounds GrowBounds(const Bounds &b, f32 margin)
{
    return {{b.x.mMin - margin, b.x.mMax + margin},
            {b.y.mMin - margin, b.y.mMax + margin},
            {b.z.mMin - margin, b.z.mMax + margin}};
}

/// Boxes that touch intersect.
bool IntersectOrientedBoxes(const OrientedBox &a, const OrientedBox &b);

/// How far the centres of two things are apart.
struct CentreSeparation
{
    Vector3 mDirection; // unit vector from the first to the second; zero if they are at one place
    f32 mDistance = 0;
    f32 mReach = 0; // of both together, to compare the distance with
};

/// Returns whether they intersect; only then is `out` filled. A box reaches as far as its smallest half extent.
bool BoxesOverlapWithSeparation(const OrientedBox &a, const OrientedBox &b, CentreSeparation &out);

bool OverlapsOrientedBoxSphere(const OrientedBox &box, const Vector3 &centre, f32 radius);

/// Returns the vector from the point to the nearest one of the box. Zero inside.
Vector3 BoundsSeparation(const Bounds &bounds, const Vector3 &point);

/// Returns whether a box that has just moved by `motion` moved towards another one that it now overlaps. A box that
/// stands still counts as moving towards everything. `position`: that of the moved box's owner.
bool DoesBoxMoveInto(const OrientedBox &moved, const Vector3 &position, const Vector3 &motion,
                     const OrientedBox &other);

/// Distances in units of the ray's direction, which has no end.
struct RayBoxHit
{
    f32 mDistance = 0;
    Vector3 mPoint;
    Vector3 mNormal; // of the side that is crossed, against the ray
    bool mStartsInside = false;
};

/// Finds where a ray first meets the box. A ray that starts inside meets it at once, with the reversed direction as
/// normal.
bool IntersectRayBox(const Vector3 &origin, const Vector3 &direction, const Bounds &bounds, RayBoxHit &outHit);

/// Like IntersectRayBox, but a ray that starts inside meets the side through which it leaves.
bool IntersectRayWithBox(const Vector3 &origin, const Vector3 &direction, const Bounds &bounds, RayBoxHit &outHit);
bool IntersectRayOrientedBox(const Vector3 &origin, const Vector3 &direction, const OrientedBox &box,
                             RayBoxHit &outHit);

enum class SphereExit : u8
{
    No, // a ray that starts inside hits at once
    Yes // it hits where it leaves
};

/// outDistance: in units of the direction, which may have any length.
bool IntersectRaySphere(const Vector3 &origin, const Vector3 &direction, const Vector3 &centre, f32 radius,
                        f32 &outDistance, SphereExit exit = SphereExit::No);

/// For a search of the nearest hit: lowers `distance` to where the ray enters the sphere. Returns false if that isn't
/// nearer, and for a ray that starts inside.
bool RayHitsSphere(const Vector3 &origin, const Vector3 &direction, const Vector3 &centre, f32 radius, f32 &distance);
}
