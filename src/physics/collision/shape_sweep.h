#pragma once

// A moving box, sphere or capsule against one object that stands still. Any thread.

#include "physics/collision/contacts.h"
#include "physics/collision/sweep.h"

namespace Kovra
{
/// Returns the bounds of a shape, which are tighter than its box's for a round one.
Bounds GetShapeBounds(const PlacedShape &shape);

/// Each test returns false unless the shape touches the object before hit.mDistance. Otherwise it replaces the hit by
/// one with the exact distance, without a skin, and the normal.
class ShapeSweep
{
public:
    /// direction: a unit vector. With TriangleSides::Front a shape may leave what it overlaps.
    ShapeSweep(const PlacedShape &shape, const Vector3 &direction, TriangleSides sides);

    /// Bounds of everything that it passes within this distance.
    Bounds GetBounds(f32 distance) const;

    /// Radius of a round shape, else 0. All of the shape is within this distance of a smaller box.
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

/// Slides a motion along the surfaces that it meets, one after the other.
class SlidePlanes
{
public:
    /// Returns the rest of the motion along the new surface, or along its crease with the one before. Zero in a corner.
    Vector3 Slide(const Vector3 &motion, const Vector3 &normal);

private:
    Vector3 mLast, mBeforeLast; // normals, or zero
};

/// Maximum number of slides of one motion. What is left of the motion then is lost.
inline constexpr u32 kMostSlides = 10;
/// Metres. Shorter motions aren't worth a sweep.
inline constexpr f32 kLeastMotion = 1e-5f;
}
