/*
 * Tests rays against a shape as a sphere, a box or triangles, and derives a body's shape from the
 * same bounds. RayTest turns the ray into the shape's axes for boxes and triangles, lets one of
 * three tests look for a nearer hit, and turns the normal back. It works on its own RayHit, so a
 * miss leaves the caller's untouched.
 */
#include "physics/collision/collision_shape.h"

#include "physics/collision/collision_mesh.h"
#include "physics/collision/oriented_box.h"

namespace Kovra
{
static constexpr f32 kHalfRoot = 0.70710678f;

// Corners are numbered as in GetBoxCorner, and the two of an edge differ in a single bit. 0 and 1
// differ in bit 0, so their edge runs along z, on the low sides of x and y, and points outwards to
// -x and -y.
const BoxEdge kBoxEdges[12] = {
    {{0, 1}, {-kHalfRoot, -kHalfRoot, 0}},
    {{2, 3}, {-kHalfRoot, kHalfRoot, 0}},
    {{4, 5}, {kHalfRoot, -kHalfRoot, 0}},
    {{6, 7}, {kHalfRoot, kHalfRoot, 0}},
    {{0, 2}, {-kHalfRoot, 0, -kHalfRoot}},
    {{1, 3}, {-kHalfRoot, 0, kHalfRoot}},
    {{4, 6}, {kHalfRoot, 0, -kHalfRoot}},
    {{5, 7}, {kHalfRoot, 0, kHalfRoot}},
    {{0, 4}, {0, -kHalfRoot, -kHalfRoot}},
    {{1, 5}, {0, -kHalfRoot, kHalfRoot}},
    {{2, 6}, {0, kHalfRoot, -kHalfRoot}},
    {{3, 7}, {0, kHalfRoot, kHalfRoot}},
};

EntityCollisionShape::EntityCollisionShape(const Bounds &bounds) : mBounds(bounds)
{
    for (u32 axis = 0; axis < 3; ++axis)
    {
        if (mBounds[axis].mMin == mBounds[axis].mMax)
        {
            mBounds[axis].mMax += 0.001f;
        }
    }
    // Half the diagonal, so the sphere reaches the corners: half extents of 3, 4 and 12 give 13.
    // It comes after the thickening above to include it.
    mRadius = Length3(mBounds.GetHalfExtents());
}

EntityCollisionShape::EntityCollisionShape(const CollisionMesh &mesh) : EntityCollisionShape(mesh.mBounds)
{
    mSurfaceFlags = mesh.mDefaultFlags;
    mSurface = mesh.mDefaultSurface;
    mMesh = &mesh;
}

bool EntityCollisionShape::TestShapeSphere(const RayQuery &query, const Vector3 &centre, RayHit &hit) const
{
    f32 distance;
    if (!IntersectRaySphere(query.mStart, query.mDirection, centre, mRadius, distance) || distance >= hit.mDistance)
    {
        return false;
    }
    hit.mDistance = distance;
    hit.mNormal = Normalised(query.mStart + distance * query.mDirection - centre);
    hit.mStartsInside = distance == 0;
    return true;
}

bool EntityCollisionShape::TestShapeBox(const RayQuery &local, RayHit &hit) const
{
    RayBoxHit box;
    if (!IntersectRayBox(local.mStart, local.mDirection, mBounds, box) || box.mDistance >= hit.mDistance)
    {
        return false;
    }
    hit.mDistance = box.mDistance;
    hit.mNormal = Normalised(box.mNormal);
    hit.mStartsInside = box.mStartsInside;
    return true;
}

bool EntityCollisionShape::RayTest(const RayQuery &query, const Matrix3 &orientation, const Vector3 &position,
                                   RayHit &hit) const
{
    // Looks at the shape's own flags, before the detail matters; those of single quads are tested
    // in RayTestCollisionMesh.
    if (query.mExcludeMask & mSurfaceFlags)
    {
        return false;
    }
    const bool isSphere = query.mDetail == RayDetail::Spheres;
    const bool isMesh = mMesh && query.mDetail == RayDetail::Triangles;
    RayQuery local = query;
    if (!isSphere)
    {
        // Only the start is relative to the position; a direction is just turned. Turning keeps
        // lengths, so distances hold in both spaces.
        local.mStart = ToLocal(orientation, query.mStart - position);
        local.mDirection = ToLocal(orientation, query.mDirection);
    }
    RayHit found(hit.mDistance);
    found.mSurface = mSurface;
    found.mSurfaceFlags = mSurfaceFlags;
    // Without a mesh, a query for triangles falls back to the box.
    const bool isHit = isSphere ? TestShapeSphere(query, position + ToWorld(orientation, mBounds.GetCentre()), found)
                       : isMesh ? RayTestCollisionMesh(*mMesh, local, found)
                                : TestShapeBox(local, found);
    if (!isHit)
    {
        return false;
    }
    if (!isSphere)
    {
        found.mNormal = ToWorld(orientation, found.mNormal);
    }
    hit = found;
    return true;
}

// Bounds from 0 to 2 on an axis give a half extent of 1 and a centre of 1.
CollisionShape::CollisionShape(const EntityCollisionShape &source)
    : mHalfExtents(source.GetBounds().GetHalfExtents()), mCentre(source.GetBounds().GetCentre()),
      mMesh(source.GetMesh())
{
}
}
