/*
 * Collects the points where a body touches the static world into manifolds by normal, and finds
 * contacts between edges. A manifold keeps the furthest plane that its points ask for; a point
 * that no manifold takes starts another. FindEdgeContacts crosses the box's edges with the cached
 * edges of the world near it, and yields points, normals and depths in the form that manifolds
 * take.
 */
#include "physics/collision/contact_manifold.h"

#include "physics/collision/collision_shape.h"
#include "physics/collision/quad_ray.h"
#include "physics/collision/segments.h"
#include "physics/collision/triangle_cache.h"

namespace Kovra
{
static f32 GetSquaredDistance(const Vector3 &a, const Vector3 &b)
{
    return Dot3(a - b, a - b);
}

bool ContactManifold::AddManifoldPoint(const Vector3 &bodyPosition, const Vector3 &point, const Vector3 &normal,
                                       f32 depth)
{
    // The square of 0.001: points within a millimetre count as one.
    constexpr f32 kSame = 1e-6f; // squares
    if (mCount == 0)
    {
        // The first point decides the normal, so it passes the comparison below.
        mNormal = normal;
    }
    if (mCount == kMostPoints || GetSquaredDistance(normal, mNormal) >= kSame)
    {
        return false;
    }
    // With an upward normal, a centre at height 1 and a depth of 0.1, the plane lies at 1.1; a
    // depth of 0.05 later doesn't lower it. This comes before the search for duplicates, so that a
    // repeated point can still deepen the manifold.
    const f32 offset = Dot3(normal, bodyPosition) + depth;
    mPlaneOffset = offset > mPlaneOffset ? offset : mPlaneOffset;
    for (u32 i = 0; i < mCount; ++i)
    {
        if (GetSquaredDistance(point, mPoints[i]) < kSame)
        {
            return true;
        }
    }
    mPoints[mCount++] = point;
    return true;
}

bool AddContactToManifolds(DynamicArray<ContactManifold> &manifolds, const Vector3 &bodyPosition, const Vector3 &point,
                           const Vector3 &normal, f32 depth)
{
    for (ContactManifold &manifold : manifolds)
    {
        if (manifold.AddManifoldPoint(bodyPosition, point, normal, depth))
        {
            return true;
        }
    }
    // Room is made first, since the new manifold is indexed right after. Being empty, it accepts
    // the point.
    return manifolds.GrowArray() && manifolds.AppendToArray({}) &&
           manifolds[manifolds.GetCount() - 1].AddManifoldPoint(bodyPosition, point, normal, depth);
}

/// The edge of the world passes between the box's edge and its middle.
static bool FindEdgeContact(const OrientedBox &box, const Vector3 (&edge)[2], const Vector3 &outwards,
                            const CachedEdge &worldEdge, ContactPoint &out)
{
    const Vector3 along = worldEdge.mEnds[1] - worldEdge.mEnds[0];
    bool isFront;
    // The world's edge serves as a ray with its full length as direction, so a result above 1 lies
    // beyond its end.
    if (TriangleRayTest(worldEdge.mEnds[0], along, edge[0], edge[1], box.mCentre, isFront) > 1)
    {
        return false;
    }
    const SegmentMeeting meeting = ClosestPointsOfSegments(edge, worldEdge.mEnds);
    // At 0 or 1 the nearest point is an end of an edge: a corner, not a crossing.
    if (meeting.mOnA <= 0 || meeting.mOnA >= 1 || meeting.mOnB <= 0 || meeting.mOnB >= 1)
    {
        return false;
    }
    out.mPoint = LerpVector3(edge[0], edge[1], meeting.mOnA);
    out.mNormal = Normalised(Cross3(along, edge[1] - edge[0]));
    // The sign of the cross product depends on which way the edges run, so the normal is turned
    // against the outward direction, towards the body.
    out.mNormal = Dot3(out.mNormal, outwards) > 0 ? -out.mNormal : out.mNormal;
    // With an upward normal, a world edge at height 1 and a box edge at 0.9 give a depth of 0.1.
    out.mDepth = Dot3(worldEdge.mEnds[0] + meeting.mOnB * along - out.mPoint, out.mNormal);
    return out.mDepth > 0;
}

u32 FindEdgeContacts(const OrientedBox &box, const TriangleCache &cache, Span<ContactPoint> contacts)
{
    u32 count = 0;
    const Bounds bounds = GetOrientedBoxBounds(box);
    for (const CachedEdge &worldEdge : cache.mEdges)
    {
        // Spares edges out of reach the twelve tests below.
        if (!SegmentOverlapsBounds(worldEdge.mEnds[0], worldEdge.mEnds[1], bounds))
        {
            continue;
        }
        for (const BoxEdge &boxEdge : kBoxEdges)
        {
            Vector3 edge[2];
            for (u32 i = 0; i < 2; ++i)
            {
                const Vector3 corner = GetBoxCorner(box.mHalfExtents, boxEdge.mCorners[i]);
                edge[i] = box.mCentre + ToWorld(box.mAxes, corner);
            }
            const Vector3 outwards = ToWorld(box.mAxes, boxEdge.mOutwards);
            // A failed attempt may already have written to this slot; count stays, so the next one
            // writes there again.
            if (count < contacts.mCount && FindEdgeContact(box, edge, outwards, worldEdge, contacts[count]))
            {
                ++count;
            }
        }
    }
    return count;
}
}
