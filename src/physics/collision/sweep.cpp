/*
 * Finds the first triangle that a moving sphere, capsule or box touches, in the static world or in
 * a cache of triangles. Capsules move as a row of spheres, and each sphere is tried against the
 * inside of a triangle before its edges. A running distance links all tests: it is the limit on
 * entry, a touch must come before it, and each touch lowers it for the tests that follow. The
 * sweeps through the world walk the tree with a moving box and share VisitTrianglesOnWay.
 */
#include "physics/collision/sweep.h"

#include "physics/collision/segments.h"
#include "physics/collision/triangle_cache.h"

#include <algorithm>

namespace Kovra
{
namespace
{
// mDistance is also an input: set it to the farthest distance that counts before the first test.
struct SphereTouch
{
    f32 mDistance;
    Vector3 mNormal;
    i32 mEdge; // of the triangle; -1 when the touch isn't on an outer edge
};

struct SphereSweep
{
    /// Whether one of the spheres touches the triangle before touch.mDistance.
    bool TouchTriangle(const CachedTriangle &triangle, SphereTouch &touch) const;

    // Only a reference, so the set must outlive the sweep.
    const SphereSet &mSpheres;
    Vector3 mDirection; // of unit length
};
}

SphereSet SphereSetFromShape(BodyShapeKind kind, const OrientedBox &shape)
{
    const Vector3 &half = shape.mHalfExtents;
    // Any shape but a capsule becomes one sphere with the largest half extent as its radius.
    if (kind != BodyShapeKind::Capsule)
    {
        return {1, std::max({half.x, half.y, half.z}), {shape.mCentre}};
    }
    const CapsuleSize capsule = GetCapsuleSize(half);
    const Vector3 end = capsule.mHalfLength * shape.mAxes.mAxes[capsule.mAxis];
    const f32 length = half[capsule.mAxis] / capsule.mRadius;
    SphereSet spheres{
        length < SphereSet::kMost - 1 ? std::max(u32(length) + 1, 2u) : SphereSet::kMost, capsule.mRadius, {}};
    for (u32 i = 0; i < spheres.mCount; ++i)
    {
        // Runs from one end to the other: with five spheres the factors are 1, 0.5, 0, -0.5 and
        // -1.
        spheres.mCentres[i] = shape.mCentre + (1 - 2 * f32(i) / f32(spheres.mCount - 1)) * end;
    }
    return spheres;
}

// The point must be on the inner side of all three edges; on an edge counts as inside. Its height
// above the plane makes no difference, because only the part of the product along the normal is
// used.
static bool IsInside(const CachedTriangle &triangle, const Vector3 &point)
{
    for (u32 i = 0; i < 3; ++i)
    {
        const Vector3 &from = triangle.mCorners[i], along = triangle.mCorners[(i + 1) % 3] - from;
        if (Dot3(Cross3(along, point - from), triangle.mNormal) < 0)
        {
            return false;
        }
    }
    return true;
}

/// Returns the edges that the sphere may touch first, bit i for the one from corner i. Returns 0 if it passes the
/// triangle. reachSquared: squared radius of the largest circle that the sphere cuts out of the triangle's plane.
static u32 FindEdgesInReach(const CachedTriangle &triangle, const Vector3 &centre, const Vector3 &motion,
                            f32 reachSquared)
{
    u32 edges = 0;
    bool staysBeside = false;
    for (u32 i = 0; i < 3; ++i)
    {
        // Points away from the triangle, in its plane, and is as long as the edge if the normal
        // has unit length. The distances below carry this length as a factor.
        const Vector3 &from = triangle.mCorners[i],
                      outwards = Cross3(triangle.mCorners[(i + 1) % 3] - from, triangle.mNormal);
        const f32 start = Dot3(centre - from, outwards), end = start + Dot3(motion, outwards);
        const f32 nearest = std::max(std::min(start, end), 0.0f);
        // Both sides contain the squared length of outwards, which saves a root: with a length of
        // 2 and a circle of radius 3, nearest must exceed 6. A sphere that stays this far outside
        // one edge misses the whole triangle.
        staysBeside |= nearest * nearest > reachSquared * Dot3(outwards, outwards);
        constexpr f32 kRounding = 1e-4f; // IsInside may have just denied what this would grant
        // A centre that stays on the inner side of an edge meets the inside or another edge first.
        edges |= u32(std::max(start, end) > -kRounding) << i;
    }
    return staysBeside ? 0 : edges;
}

/// Returns true if the sphere touches the triangle before touch.mDistance. If it overlaps the triangle already and
/// moves further in, it touches it at 0.
static bool SweepSphereAgainstTriangle(const Vector3 &centre, f32 radius, const Vector3 &direction,
                                       const CachedTriangle &triangle, SphereTouch &touch)
{
    const f32 speed = Dot3(direction, triangle.mNormal);
    const f32 height = Dot3(centre - triangle.mCorners[0], triangle.mNormal);
    // Only motion against the normal counts, so triangles are never touched from behind, and the
    // division below has no speed near 0. At a height of -radius or less the sphere is wholly
    // behind the plane.
    if (speed > -1e-5f || height <= -radius)
    {
        return false;
    }
    // With radius 0.5, height 2 and speed -0.5 the sphere reaches the plane after 3. If it cuts
    // the plane already, the quotient is negative and becomes 0.
    const f32 toPlane = std::max((radius - height) / speed, 0.0f);
    if (toPlane >= touch.mDistance) // nothing of the triangle is nearer
    {
        return false;
    }
    // Subtracting the smaller of height and radius puts the point into the plane in both cases,
    // whether the sphere has yet to arrive or overlaps it at the start. A touch inside is the
    // earliest there can be, so the edges are not needed then.
    if (height > 0 && IsInside(triangle, centre + toPlane * direction - std::min(height, radius) * triangle.mNormal))
    {
        touch = {toPlane, triangle.mNormal, -1};
        return true;
    }

    // The least height of the centre on its way, which gives the largest circle: radius 5 and
    // height 3 leave 25 - 9 = 16, a circle of radius 4.
    const f32 lowest = std::max(height + speed * touch.mDistance, 0.0f);
    const u32 edges =
        height > 0 ? FindEdgesInReach(triangle, centre, touch.mDistance * direction, radius * radius - lowest * lowest)
                   : 7;
    bool isTouched = false;
    for (u32 i = 0; i < 3; ++i)
    {
        if (!(edges >> i & 1))
        {
            continue;
        }
        const bool isOuterEdge = triangle.mOutline >> i & 1;
        const Vector3 &from = triangle.mCorners[i], &to = triangle.mCorners[(i + 1) % 3];
        // Taken anew for each edge, since a touch on the previous one has shortened the way. A
        // fraction of 1 or more is therefore no nearer than what is known.
        const Vector3 motion = touch.mDistance * direction;
        f32 fraction;
        Vector3 point;
        // With its centre at or behind the plane, a sphere would catch on edges in the middle of a
        // surface, so only outer ones count.
        if ((height <= 0 && !isOuterEdge) ||
            !SweepSphereAgainstSegment(centre, radius, motion, from, to, fraction, point) || fraction >= 1)
        {
            continue;
        }
        // Where the surface goes on, the touch is as flat as the surface.
        const bool isCorner = point == from || point == to;
        const u32 corner = point == from ? i : (i + 1) % 3;
        const bool isRound = isCorner ? triangle.mOutline >> (4 + corner) & 1 : isOuterEdge;
        // The edge is only reported for a touch between the ends of an outer edge.
        // SweepSpheresAgainstCache then looks for the other triangles there.
        touch = {fraction * touch.mDistance,
                 isRound ? Normalised(centre + fraction * motion - point) : triangle.mNormal,
                 isRound && !isCorner ? i32(i) : -1};
        isTouched = true;
    }
    return isTouched;
}

bool SphereSweep::TouchTriangle(const CachedTriangle &triangle, SphereTouch &touch) const
{
    bool isTouched = false;
    for (u32 i = 0; i < mSpheres.mCount; ++i)
    {
        // All spheres are tried even after a touch, because a later one may touch sooner.
        isTouched |= SweepSphereAgainstTriangle(mSpheres.mCentres[i], mSpheres.mRadius, mDirection, triangle, touch);
    }
    return isTouched;
}

bool SweepSpheresAgainstTriangle(const SphereSet &spheres, const Vector3 &direction, const CachedTriangle &triangle,
                                 SweepHit &hit)
{
    SphereTouch touch{hit.mDistance, {}, -1};
    if (!SphereSweep{spheres, direction}.TouchTriangle(triangle, touch))
    {
        return false;
    }
    // Triangle and flags are not passed on, so they get their default values.
    hit = {touch.mDistance, touch.mNormal};
    return true;
}

static bool HasCorner(const CachedTriangle &triangle, u32 vertex)
{
    return triangle.mVertices[0] == vertex || triangle.mVertices[1] == vertex || triangle.mVertices[2] == vertex;
}

// Returns how far the spheres can go: the full distance without a touch, otherwise kSweepSkin less
// than the nearest touch, but not below 0. The first entry of touches is the triangle that was
// hit.
f32 SweepSpheresAgainstCache(const SphereSet &spheres, const Vector3 &direction, f32 distance,
                             const TriangleCache &cache, Span<TriangleTouch> touches, u32 &outCount)
{
    const SphereSweep sweep{spheres, direction};
    SphereTouch touch{distance, {}, -1};
    const CachedTriangle *touched = nullptr;
    for (const CachedTriangle &triangle : cache.mTriangles)
    {
        // Each success is nearer than the one before, so the last one is the nearest.
        touched = sweep.TouchTriangle(triangle, touch) ? &triangle : touched;
    }
    outCount = 0;
    if (!touched)
    {
        return distance;
    }
    const auto addTouch = [&](const CachedTriangle &triangle)
    {
        if (outCount < touches.mCount)
        {
            // All entries share the normal of the one touch; they differ in triangle and flags.
            // What doesn't fit into the list is left out.
            touches[outCount++] = {touch.mNormal, triangle.mTriangle, GetStaticQuadFlags(triangle.mTriangle / 2)};
        }
    };
    addTouch(*touched);
    for (const CachedTriangle &triangle : cache.mTriangles)
    {
        // An outer edge can belong to several triangles, such as a floor and the wall below it.
        // Those with both ends of the edge are touched as well.
        if (touch.mEdge >= 0 && &triangle != touched && HasCorner(triangle, touched->mVertices[touch.mEdge]) &&
            HasCorner(triangle, touched->mVertices[(touch.mEdge + 1) % 3]))
        {
            addTouch(triangle);
        }
    }
    return std::max(touch.mDistance - kSweepSkin, 0.0f);
}

/// Calls visit(triangle) for the triangles of the static world that a moving box may meet before `limit`, which visit
/// may lower. Distances in units of the direction.
template <class Visit>
static void VisitTrianglesOnWay(const Bounds &box, const Vector3 &direction, u32 excludeMask, const f32 &limit,
                                Visit &&visit)
{
    const StaticWorld &world = GetStaticWorld();
    const auto visitQuad = [&](u32 quad)
    {
        if (GetStaticQuadFlags(quad) & excludeMask)
        {
            return;
        }
        visit(2 * quad);
        if (!world.mQuads[quad].IsTriangle())
        {
            visit(2 * quad + 1);
        }
    };
    RayWalkWorldTree(world.mTree, SweepSetup4(box.GetCentre(), box.GetHalfExtents(), direction), limit, visitQuad);
}

static bool EnterHit(SweepHit &hit, f32 distance, const Vector3 &normal, u32 triangle)
{
    hit = {distance, normal, triangle, GetStaticQuadFlags(triangle / 2)};
    return true;
}

static bool SweepSpheresThroughWorld(const SweepQuery &query, const OrientedBox &shape, u32 excludeMask, SweepHit &hit)
{
    const SphereSet spheres = SphereSetFromShape(query.mShapeKind, shape);
    // Only the direction of mDelta is used. How far to look must be in hit.mDistance on entry.
    const SphereSweep sweep{spheres, Normalised(query.mDelta)};
    Bounds box;
    for (u32 i = 0; i < spheres.mCount; ++i)
    {
        const Vector3 reach{spheres.mRadius, spheres.mRadius, spheres.mRadius};
        box.IncludePoint(spheres.mCentres[i] - reach);
        box.IncludePoint(spheres.mCentres[i] + reach);
    }
    bool isTouched = false;
    const auto visit = [&](u32 number)
    {
        SphereTouch touch{hit.mDistance, {}, -1};
        const StaticTriangle corners = GetStaticTriangle(number);
        const Vector3 normal =
            Cross3(corners.mCorners[1] - corners.mCorners[0], corners.mCorners[2] - corners.mCorners[0]);
        // The sign is enough here, so the normal is not normalised. Triangles that face away would
        // be refused later anyway, and this spares making a CachedTriangle for them.
        if (Dot3(normal, sweep.mDirection) < 0 && sweep.TouchTriangle(MakeCachedTriangle(number), touch))
        {
            isTouched = EnterHit(hit, touch.mDistance, touch.mNormal, number);
        }
    };
    VisitTrianglesOnWay(box, sweep.mDirection, excludeMask, hit.mDistance, visit);
    return isTouched;
}

static bool SweepBoxThroughWorld(const SweepQuery &query, const OrientedBox &shape, u32 excludeMask, SweepHit &hit)
{
    const TriangleSides sides = query.mFlags & SweepFrontFaces ? TriangleSides::Front : TriangleSides::Both;
    const Vector3 direction = Normalised(query.mDelta);
    bool isTouched = false;
    const auto visit = [&](u32 number)
    {
        u32 axisHint = 0;
        BoxTouch touch;
        // Each sweep covers just the distance that is left, so the fraction is a part of that:
        // 0.25 of 4 enters a hit at 1, and the next triangle is tried over a length of 1.
        if (SweepBoxAgainstTriangle(
                shape, hit.mDistance * direction, GetStaticTriangle(number), sides, axisHint, touch))
        {
            isTouched = EnterHit(hit, touch.mFraction * hit.mDistance, touch.mNormal, number);
        }
    };
    VisitTrianglesOnWay(GetOrientedBoxBounds(shape), direction, excludeMask, hit.mDistance, visit);
    return isTouched;
}

bool SweepStaticWorld(const SweepQuery &query, SweepHit &hit)
{
    OrientedBox shape = query.mShape;
    // The query gives the shape relative to its start.
    shape.mCentre += query.mStart;
    // The default exclusions are added to those of the query unless it asks for all surfaces.
    const u32 excludeMask =
        query.mExcludeMask | (query.mFlags & SweepAllSurfaces ? 0 : TriangleCache::kDefaultExcludeMask);
    // Every other kind of shape is swept as its box.
    const bool isRound = query.mShapeKind == BodyShapeKind::Sphere || query.mShapeKind == BodyShapeKind::Capsule;
    return isRound ? SweepSpheresThroughWorld(query, shape, excludeMask, hit)
                   : SweepBoxThroughWorld(query, shape, excludeMask, hit);
}
}
