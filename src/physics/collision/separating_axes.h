#pragma once

// Two convex shapes are apart if there is an axis on which their projections are. For boxes and triangles a few axes
// are enough: those perpendicular to a side of one of them, and those perpendicular to an edge of each. Axes may have
// any length: depths and speeds are in units of it.

#include "physics/collision/oriented_box.h"

namespace Kovra
{
/// The interval that a shape covers on an axis.
struct AxisShadow
{
    f32 mMiddle;
    f32 mHalf;
};

inline AxisShadow ProjectBox(const OrientedBox &box, const Vector3 &axis)
{
    const Vector3 local = ToLocal(box.mAxes, axis);
    return {Dot3(box.mCentre, axis),
            box.mHalfExtents.x * __builtin_fabsf(local.x) + box.mHalfExtents.y * __builtin_fabsf(local.y) +
                box.mHalfExtents.z * __builtin_fabsf(local.z)};
}

inline AxisShadow ProjectTriangle(const Vector3 (&corners)[3], const Vector3 &axis)
{
    const f32 a = Dot3(corners[0], axis), b = Dot3(corners[1], axis), c = Dot3(corners[2], axis);
    const f32 least = a < b ? (a < c ? a : c) : (b < c ? b : c);
    const f32 most = a > b ? (a > c ? a : c) : (b > c ? b : c);
    return {(least + most) * 0.5f, (most - least) * 0.5f};
}

/// When projections overlap while one shape moves, in units of the motion. Between the two times they overlap on all
/// axes at once.
struct OverlapTime
{
    f32 mEnter = -1e30f;
    f32 mLeave = 1e30f;
    Vector3 mNormal; // the axis that was entered last, against the motion

    /// Returns false if the projections don't overlap within the motion while those on the earlier axes do.
    bool AddAxis(const Vector3 &axis, const AxisShadow &moving, const AxisShadow &still, f32 speed)
    {
        const f32 gap = still.mMiddle - moving.mMiddle, reach = moving.mHalf + still.mHalf;
        if (speed == 0)
        {
            return __builtin_fabsf(gap) <= reach;
        }
        const f32 side = speed > 0 ? reach : -reach;
        const f32 enter = (gap - side) / speed, leave = (gap + side) / speed;
        if (enter > mEnter)
        {
            mEnter = enter;
            mNormal = speed > 0 ? -axis : axis;
        }
        mLeave = leave < mLeave ? leave : mLeave;
        return mEnter <= mLeave && mEnter < 1 && mLeave > 0;
    }
};
}
