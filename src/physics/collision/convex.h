#pragma once

// Convex things against each other: whether, how deep and when they touch. One test does it all. It looks at the
// difference of the two, which is what you get by taking each point of one from each point of the other: the things
// overlap where that holds the origin. A line through the origin leaves the difference through a portal, a triangle of
// its outermost points, and the search closes in on that. Any thread.

#include "physics/collision/collision_shape.h"
#include "physics/collision/oriented_box.h"

namespace Kovra
{
struct StaticTriangle;

/// What the tests see of a convex thing. All that is within the radius of its core belongs to it.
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

/// The point that lies furthest against a direction of any length.
Vector3 GetSupportPoint(const SupportProxy &proxy, const Vector3 &direction);

/// Whether the spheres around the two are less than a centimetre apart. The reach is their radii and that centimetre.
bool ShapesWithinReach(const SupportProxy &a, const SupportProxy &b, CentreSeparation &out);

struct Penetration
{
    Vector3 mNormal; // from b towards a, of unit length
    f32 mDepth = 0;  // a would have to move so far along it
};

/// Whether two things overlap now, and the shortest way out that the test finds. likelyNormal: where to look first, if
/// the last step already knew; else zero.
bool ComputePenetration(const SupportProxy &a, const SupportProxy &b, Penetration &out,
                        const Vector3 &likelyNormal = {});

/// Only whether they overlap now. Things that just touch don't.
bool IntersectProxies(const SupportProxy &a, const SupportProxy &b);

struct SweepContact
{
    f32 mFraction = 1; // of both motions, when they first touch
    Vector3 mNormal;   // from b towards a, of unit length
};

/// Whether two things touch on their way from start to centre. Overlapping ones do so at 0.
bool SweepProxies(const SupportProxy &a, const SupportProxy &b, SweepContact &out);
}
