#pragma once

// Convex things against each other: whether, how deep and when they touch. One test does it all. It looks at the
// difference of the two, which is what you get by taking each point of one from each point of the other: the things
// overlap where that holds the origin. A line through the origin leaves the difference through a portal, a triangle of
// its outermost points, and the search closes in on that. Any thread.

#include "core/maths/bounds.h"
#include "physics/collision/collision_shape.h"

namespace Kovra
{
struct StaticTriangle;
struct OrientedBox;

/// What the tests see of a convex thing: a point, stick, plate or box about a centre, or the hull of some points, and
/// all that is within a radius of it.
struct SupportProxy
{
    Vector3 mStart;  // the centre at the beginning of the motion
    Vector3 mCentre; // and now
    Vector3 mHalfAxes[3];
    f32 mRadius = 0;
    Span<const Vector4> mPoints; // from the centre, by mPointAxes; they take the place of mHalfAxes
    AxisRows mPointAxes;

    Vector3 GetMotion() const { return mCentre - mStart; }
};

/// A box, sphere or capsule. A mesh counts as its box: see ProxyFromMesh.
SupportProxy ProxyFromShape(BodyShapeKind kind, const Vector3 &halfExtents, const AxisRows &axes, const Vector3 &start,
                            const Vector3 &centre);
SupportProxy ProxyFromBox(const OrientedBox &box);
/// The hull of a mesh whose own space begins at `start`, and now at `origin`.
SupportProxy ProxyFromMesh(const CollisionMesh &mesh, const AxisRows &axes, const Vector3 &start,
                           const Vector3 &origin);
SupportProxy ProxyFromTriangle(const StaticTriangle &triangle);

/// The point that lies furthest against a direction of any length.
Vector3 GetSupportPoint(const SupportProxy &proxy, const Vector3 &direction);

struct Penetration
{
    Vector3 mNormal; // from b towards a, of unit length
    f32 mDepth = 0;  // a would have to move so far along it
};

/// Whether two things overlap now, and the shortest way out that the test can find.
bool ComputePenetration(const SupportProxy &a, const SupportProxy &b, Penetration &out);

/// The same, beginning with a way out that is likely: the one of the last step.
bool ComputePenetration(const SupportProxy &a, const SupportProxy &b, const Vector3 &likelyNormal, Penetration &out);

/// Only whether they overlap now. Things that just touch don't.
bool ProxiesOverlap(const SupportProxy &a, const SupportProxy &b);

struct SweepContact
{
    f32 mFraction = 1; // of both motions, when they first touch
    Vector3 mNormal;   // from b towards a, of unit length
};

/// Whether two things touch on their way from start to centre. Overlapping ones do so at 0.
bool SweepProxies(const SupportProxy &a, const SupportProxy &b, SweepContact &out);
}
