#pragma once

// Convex shapes against each other: whether, how deep and when they touch. One test does it all. It looks at the
// difference of the two, which is what you get by taking each point of one from each point of the other: the shapes
// overlap if it contains the origin. A line through the origin leaves the difference through a portal, a triangle of
// its outermost points, and the search closes in on that. Any thread.

#include "physics/collision/collision_shape.h"
#include "physics/collision/oriented_box.h"

namespace Kovra
{
struct StaticTriangle;

/// A convex shape as the tests see it: everything within a radius of its core.
struct SupportProxy
{
    enum class Core : u8
    {
        Box, // about the centre; a plate, stick or point where axes are zero
        Triangle,
    };

    Vector3 GetMotion() const { return mCentre - mStart; }

    Core mCore = Core::Box;
    f32 mRadius = 0;
    Vector3 mStart;   // the centre at the beginning of the motion
    Vector3 mCentre;  // and now
    Vector3 mArms[3]; // half the box's edges, or the triangle's corners as seen from the centre
};

/// A box, sphere or capsule; a mesh counts as its box.
SupportProxy ProxyFromShape(BodyShapeKind kind, const Vector3 &halfExtents, const AxisRows &axes, const Vector3 &start,
                            const Vector3 &centre);
SupportProxy ProxyFromBox(const OrientedBox &box);
SupportProxy ProxyFromTriangle(const StaticTriangle &triangle);

/// Returns the point that lies furthest against a direction, which may have any length.
Vector3 GetSupportPoint(const SupportProxy &proxy, const Vector3 &direction);

/// Returns whether the spheres around the two are less than a centimetre apart. The reach is the sum of their radii and
/// that centimetre.
bool ShapesWithinReach(const SupportProxy &a, const SupportProxy &b, CentreSeparation &out);

struct Penetration
{
    Vector3 mNormal; // unit vector from b towards a
    f32 mDepth = 0;  // distance that a would have to move along it
};

/// Returns whether two shapes overlap now, and the shortest way out that the test finds. likelyNormal: where to look
/// first, if the last step already knew; else zero.
bool ComputePenetration(const SupportProxy &a, const SupportProxy &b, Penetration &out,
                        const Vector3 &likelyNormal = {});

/// Returns only whether they overlap now. Shapes that just touch don't.
bool IntersectProxies(const SupportProxy &a, const SupportProxy &b);

struct SweepContact
{
    f32 mFraction = 1; // of both motions, when they first touch
    Vector3 mNormal;   // unit vector from b towards a
};

/// Returns whether two shapes touch on their way from start to centre. Overlapping ones touch at 0.
bool SweepProxies(const SupportProxy &a, const SupportProxy &b, SweepContact &out);
}
