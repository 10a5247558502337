/*
 * Tests boxes against triangles and other boxes by separating axes: where the shadows on one axis
 * are apart, so are the shapes. A triangle is first brought into the box's own frame, and TestAxes
 * then hands the useful axes to the caller's test until one separates. The sweeps gather in
 * OverlapTime when the shadows meet, and FinishTouch takes the result only if it comes before the
 * touch already in out. So out must hold a valid fraction beforehand.
 */
#include "physics/collision/box_triangle.h"

#include "physics/collision/separating_axes.h"

namespace Kovra
{
namespace
{
constexpr u32 kTriangleAxes = 13;

/// A triangle as a box sees it that stands at the origin along the axes.
struct BoxView
{
    BoxView(const OrientedBox &box, const StaticTriangle &triangle) : mHalf(box.mHalfExtents)
    {
        for (u32 i = 0; i < 3; ++i)
        {
            mCorners[i] = ToLocal(box.mAxes, triangle.mCorners[i] - box.mCentre);
        }
        mNormal = Cross3(mCorners[1] - mCorners[0], mCorners[2] - mCorners[0]);
    }

    /// 0 is the triangle's normal, 1 to 3 are the box's axes, then each of them crosses each edge. False for an axis
    /// that says nothing.
    bool GetAxis(u32 index, Vector3 &outAxis) const
    {
        if (index < 4)
        {
            outAxis = mNormal;
            if (index)
            {
                outAxis = {};
                outAxis[index - 1] = 1;
            }
            return index || Dot3(mNormal, mNormal) > 0;
        }
        constexpr f32 kParallel = 1e-6f; // square of the sine
        // Index 8 gives corner 1 and the second case: the box's y axis crosses the edge from
        // corner 1 to corner 2.
        const u32 corner = (index - 4) % 3;
        const Vector3 edge = mCorners[(corner + 1) % 3] - mCorners[corner];
        switch ((index - 4) / 3)
        {
        case 0:
            outAxis = {0, -edge.z, edge.y};
            break;
        case 1:
            outAxis = {edge.z, 0, -edge.x};
            break;
        default:
            outAxis = {-edge.y, edge.x, 0};
        }
        // An edge along the box's axis leaves a cross product of almost nothing, whose direction
        // is mere rounding.
        return Dot3(outAxis, outAxis) > kParallel * Dot3(edge, edge);
    }

    AxisShadow ProjectBox(const Vector3 &axis) const
    {
        return {0,
                mHalf.x * __builtin_fabsf(axis.x) + mHalf.y * __builtin_fabsf(axis.y) +
                    mHalf.z * __builtin_fabsf(axis.z)};
    }

    Vector3 mHalf;
    Vector3 mCorners[3];
    Vector3 mNormal;
};
}

/// Calls test(axis, index) for the axes that say something, from one on and round, until it gives false.
template <class Test>
static bool TestAxes(const BoxView &view, u32 first, Test &&test)
{
    Vector3 axis;
    // All 13 are tried, wherever it begins: from 11 it goes 11, 12, 0 and on to 10.
    for (u32 i = 0, index = first < kTriangleAxes ? first : 0; i < kTriangleAxes; ++i)
    {
        if (view.GetAxis(index, axis) && !test(axis, index))
        {
            return false;
        }
        index = index + 1 < kTriangleAxes ? index + 1 : 0;
    }
    return true;
}

bool BoxOverlapsTriangle(const OrientedBox &box, const StaticTriangle &triangle)
{
    const BoxView view(box, triangle);
    const auto overlaps = [&view](const Vector3 &axis, u32)
    {
        const AxisShadow shadow = ProjectTriangle(view.mCorners, axis);
        return __builtin_fabsf(shadow.mMiddle) <= shadow.mHalf + view.ProjectBox(axis).mHalf;
    };
    return Dot3(view.mNormal, view.mNormal) > 0 && TestAxes(view, 0, overlaps);
}

bool BoxTriangleContact(const OrientedBox &box, const StaticTriangle &triangle, BoxTriangleOverlap &out)
{
    const BoxView view(box, triangle);
    BoxTriangleOverlap least{{}, 1e30f};
    const auto findLeast = [&](const Vector3 &axis, u32)
    {
        const Vector3 unit = Normalised(axis);
        const AxisShadow shadow = ProjectTriangle(view.mCorners, unit);
        const f32 depth = shadow.mHalf + view.ProjectBox(unit).mHalf - __builtin_fabsf(shadow.mMiddle);
        // Several axes may be one and the same but for rounding. The first ones are the better ones.
        if (depth < 0.999f * least.mDepth - 1e-5f)
        {
            // The box stands at 0, so the normal points from the triangle's middle towards the
            // box. With a box half of 0.5, a flat shadow at 0.4 gives a depth of 0.1 and the axis
            // turned round.
            least = {shadow.mMiddle > 0 ? -unit : unit, depth};
        }
        return depth >= 0;
    };
    const f32 area = Length3(view.mNormal);
    // A normal that points behind the triangle would push the box through it, so there is no
    // contact; the small share allows for rounding.
    if (area == 0 || !TestAxes(view, 0, findLeast) || Dot3(least.mNormal, view.mNormal) < -1e-4f * area)
    {
        return false;
    }
    out = {ToWorld(box.mAxes, least.mNormal), least.mDepth};
    return true;
}

/// Ends an overlap of shadows: false when there is no touch before that in `out`.
static bool FinishTouch(const OverlapTime &time, const Vector3 &fallback, BoxTouch &out)
{
    const f32 fraction = time.mEnter > 0 ? time.mEnter : 0;
    if (fraction >= out.mFraction)
    {
        return false;
    }
    // In a deep overlap the axis that met last says little, so the fallback gives the normal.
    out = {fraction, Normalised(time.mEnter > -1e-4f ? time.mNormal : fallback)};
    return true;
}

bool SweepBoxAgainstTriangle(const OrientedBox &box, const Vector3 &motion, const StaticTriangle &triangle,
                             TriangleSides sides, u32 &axisHint, BoxTouch &out)
{
    const BoxView view(box, triangle);
    const Vector3 localMotion = ToLocal(box.mAxes, motion);
    // A box that moves along the plane or away is let through, and so is one that stands still.
    if (sides == TriangleSides::Front && !(Dot3(view.mNormal, localMotion) < 0))
    {
        return false;
    }
    OverlapTime time;
    const auto addAxis = [&](const Vector3 &axis, u32 index)
    {
        if (time.AddAxis(axis, view.ProjectBox(axis), ProjectTriangle(view.mCorners, axis), Dot3(axis, localMotion)))
        {
            return true;
        }
        // Kept for the caller: a next test that begins with this axis may end at once.
        axisHint = index;
        return false;
    };
    if (!TestAxes(view, axisHint, addAxis))
    {
        return false;
    }
    // The normal on the side of the plane where the box's centre is.
    const Vector3 outwards = Dot3(view.mNormal, view.mCorners[0]) > 0 ? -view.mNormal : view.mNormal;
    if (!FinishTouch(time, outwards, out))
    {
        return false;
    }
    out.mNormal = ToWorld(box.mAxes, out.mNormal);
    return true;
}

bool SweepBoxAgainstBox(const OrientedBox &moving, const OrientedBox &still, const Vector3 &motion, BoxTouch &out)
{
    OverlapTime time;
    const auto addAxis = [&](const Vector3 &axis)
    { return time.AddAxis(axis, ProjectBox(moving, axis), ProjectBox(still, axis), Dot3(axis, motion)); };
    for (u32 i = 0; i < 3; ++i)
    {
        if (!addAxis(still.mAxes.mAxes[i]) || !addAxis(moving.mAxes.mAxes[i]))
        {
            return false;
        }
    }
    for (u32 i = 0; i < 9; ++i)
    {
        constexpr f32 kParallel = 1e-6f; // square of the sine
        const Vector3 axis = Cross3(still.mAxes.mAxes[i / 3], moving.mAxes.mAxes[i % 3]);
        // Parallel edges give no axis of their own; the face axes above cover that case.
        if (Dot3(axis, axis) > kParallel && !addAxis(axis))
        {
            return false;
        }
    }
    // For a box that starts deep inside the other, the normal is turned against the motion.
    return FinishTouch(time, -motion, out);
}
}
