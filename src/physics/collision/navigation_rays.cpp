/*
 * Finds the part of a ray that lies inside a closed cylinder, and boxes and orders such cylinders
 * for a tree. The ray test starts with the whole ray and cuts it down twice, to what lies between
 * the ends and then to what lies within the side. Whatever is left is the hit.
 */
#include "physics/collision/navigation_rays.h"

#include "core/containers/dynamic_array.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
Bounds GetCylinderBounds(const NodeCylinder &cylinder)
{
    Bounds bounds;
    bounds.IncludePoint(cylinder.mBase);
    bounds.IncludePoint(cylinder.mBase + cylinder.mAxis * cylinder.mLength);
    for (u32 axis = 0; axis < 3; ++axis)
    {
        const f32 along = cylinder.mAxis[axis];
        // An end disc reaches radius * sqrt(1 - along * along) along a world axis: for mAxis (0,
        // 1, 0) that is the radius in x and z, and 0 in y. Rounding can bring `along` above 1,
        // hence the max.
        const f32 reach = cylinder.mRadius * std::sqrt(std::max(1 - along * along, 0.0f));
        bounds[axis].mMin -= reach;
        bounds[axis].mMax += reach;
    }
    return bounds;
}

// Keeps what of a span lies where |place + t * change| <= half.
static void ClipToSlab(f32 place, f32 change, f32 half, CylinderHit &span)
{
    if (change == 0)
    {
        span.mExit = std::fabs(place) <= half ? span.mExit : -1;
        return;
    }
    // With place 3, change -1 and half 1, a is 4 and b is 2, so the span shrinks to 2..4.
    const f32 a = (-half - place) / change, b = (half - place) / change;
    span.mEnter = std::max(span.mEnter, std::min(a, b));
    span.mExit = std::min(span.mExit, std::max(a, b));
}

bool RayTestCylinder(const Vector3 &origin, const Vector3 &direction, const NodeCylinder &cylinder, CylinderHit &outHit)
{
    outHit = {0, 1e30f};
    const Vector3 start = origin - cylinder.mBase;
    const f32 height = Dot3(start, cylinder.mAxis), climb = Dot3(direction, cylinder.mAxis);
    ClipToSlab(height - cylinder.mLength / 2, climb, cylinder.mLength / 2, outHit);

    // The side works alike, seen along the axis: the ray is inside for equal distances before and after the point where
    // it comes nearest to the axis.
    const Vector3 aside = start - height * cylinder.mAxis, drift = direction - climb * cylinder.mAxis;
    const f32 speed = Length3(drift);
    if (speed > 0)
    {
        // A length across the axis, not a multiple of the direction: at t, the ray is t * speed -
        // nearest away from that point.
        const f32 nearest = -Dot3(aside, drift) / speed;
        const Vector3 gap = aside + drift * (nearest / speed);
        const f32 square = cylinder.mRadius * cylinder.mRadius - Dot3(gap, gap);
        if (square < 0)
        {
            outHit.mExit = -1;
        }
        else
        {
            ClipToSlab(-nearest, speed, std::sqrt(square), outHit);
        }
    }
    else if (Dot3(aside, aside) > cylinder.mRadius * cylinder.mRadius)
    {
        outHit.mExit = -1;
    }
    if (outHit.mEnter <= outHit.mExit)
    {
        return true;
    }
    outHit = {0, 0};
    return false;
}

bool BuildNavigationTree(WorldTree &tree, Span<const Bounds> nodes, u32 *outPlaces)
{
    DynamicArray<u32> order;
    if (!order.ReserveArray(nodes.mCount) || !BuildWorldTree(tree, nodes, order.GetData()))
    {
        return false;
    }
    for (u32 place = 0; place < nodes.mCount; ++place)
    {
        // Inverts the order: {2, 0, 1} gives the places {1, 2, 0}.
        outPlaces[order.GetData()[place]] = place;
    }
    return true;
}
}
