#pragma once

// A moving box, sphere or capsule against one thing that stands still. Any thread.

#include "physics/collision/contacts.h"
#include "physics/collision/sweep.h"

namespace Kovra
{
/// Tighter than its box's for a round one.
Bounds GetShapeBounds(const PlacedShape &shape);

/// Each test gives false unless the shape touches the thing before hit.mDistance. Else it replaces the hit by one with
/// the exact distance, without a skin, and the normal.
class ShapeSweep
{
public:
    /// direction: of unit length. With TriangleSides::Front a shape may leave what it overlaps.
    ShapeSweep(const PlacedShape &shape, const Vector3 &direction, TriangleSides sides);

    /// Around all that it passes on a way of this length.
    Bounds GetBounds(f32 distance) const;

    /// All of the shape is within this distance of a smaller box: the radius of a round one, else 0.
    f32 GetRadius() const { return mEnds.mRadius; }

    /// Round shapes touch only the front.
    bool TouchTriangle(const CachedTriangle &triangle, SweepHit &hit) const;
    /// A triangle whose edges and corners are all outer ones.
    bool TouchLoneTriangle(const StaticTriangle &triangle, SweepHit &hit) const;
    bool TouchShape(const PlacedShape &other, SweepHit &hit) const;

private:
    bool TouchWithShaft(const Vector3 &from, const Vector3 &to, f32 radius, SweepHit &hit) const;
    bool TouchEdgesWithShaft(const CachedTriangle &triangle, SweepHit &hit) const;
    bool TouchRoundShape(const PlacedShape &other, SweepHit &hit) const;
    bool TouchBoxSides(const OrientedBox &box, SweepHit &hit) const;

    PlacedShape mShape;
    SphereSet mEnds; // of a round shape
    Bounds mBounds;  // at the start
    Vector3 mDirection;
    TriangleSides mSides;
};

/// What is left of a motion that slides along the surfaces it meets, one after the other.
class SlidePlanes
{
public:
    /// Along the new surface, or along its crease with the one before. Zero in a corner.
    Vector3 Slide(const Vector3 &motion, const Vector3 &normal);

private:
    Vector3 mLast, mBeforeLast; // normals, or zero
};

/// Slides of one motion. What is left of it then is lost.
inline constexpr u32 kMostSlides = 10;
/// Metres. Shorter motions aren't worth a sweep.
inline constexpr f32 kLeastMotion = 1e-5f;
}
