/*
 * Decides whether a box has room, asking the body grids first and the static world after them.
 * Both public tests share one walk over the quads whose tree boxes meet the box's bounds, and
 * differ in the surface flags that count.
 */
#include "physics/collision/clearance.h"

#include "physics/collision/triangle_cache.h"
#include "physics/physics_world.h"

#include <algorithm>

namespace Kovra
{
/// isBlocking: returns true if surfaces with these flags count.
template <class IsBlocking>
static bool MeetsStaticTriangles(const OrientedBox &box, IsBlocking &&isBlocking)
{
    bool isBlocked = false;
    const auto visit = [&](u32 quad)
    {
        const bool isTriangle = GetStaticWorld().mQuads[quad].IsTriangle();
        // The walk doesn't end at the first overlap; isBlocked only spares later quads the tests.
        // Quad 5 has triangles 10 and 11, the second only if it has four corners.
        isBlocked = isBlocked || (isBlocking(GetStaticQuadFlags(quad)) &&
                                  (BoxOverlapsTriangle(box, GetStaticTriangle(2 * quad)) ||
                                   (!isTriangle && BoxOverlapsTriangle(box, GetStaticTriangle(2 * quad + 1)))));
    };
    BoxWalkWorldTree(GetStaticWorld().mTree, GetOrientedBoxBounds(box), visit);
    return isBlocked;
}

bool IsOrientedBoxClear(const OrientedBox &box, const ClearanceFilter &filter)
{
    if (filter.mBodies && TestOrientedBoxAgainstGrids(box, filter.mBodies, filter.mIgnoredBody))
    {
        return false;
    }
    const auto isBlocking = [&filter](u16 flags)
    {
        return !(flags & TriangleCache::kDefaultExcludeMask) &&
               (filter.mSurfaces == ClearanceFilter::kAllSurfaces || flags & filter.mSurfaces);
    };
    return !filter.mSurfaces || !MeetsStaticTriangles(box, isBlocking);
}

bool IsBoxClearOfStaticTriangles(const Vector3 &position, const Bounds &bounds, f32 tolerance)
{
    constexpr u16 kExcludeMask = 2;
    OrientedBox box = MakeOrientedBox(bounds, {}, position);
    for (u32 axis = 0; axis < 3; ++axis)
    {
        // Shrinks the box about its centre. A half extent of 0.1 with a tolerance of 0.25 becomes
        // 0, not negative.
        box.mHalfExtents[axis] = std::max(box.mHalfExtents[axis] - tolerance, 0.0f);
    }
    return !MeetsStaticTriangles(box, [](u16 flags) { return !(flags & kExcludeMask); });
}
}
