#pragma once

#include "core/maths/quaternion.h"

namespace Kovra
{
Vector3 ClosestPointOnSegmentClamped(const Vector3 &a, const Vector3 &b, const Vector3 &point);

/// A slice of a view frustum. Slopes: half the width and half the height at a distance of 1.
struct FrustumSlice
{
    f32 mNear = 0, mFar = 1;
    f32 mSlopeX = 1, mSlopeY = 1;
};

/// Returns the radius. The centre lies on the view's axis, z metres in front of the viewer.
f32 FrustumSliceBoundingSphere(const FrustumSlice &slice, Vector3 &outCentre);
f32 FrustumSliceBoundingSphere(const FrustumSlice &slice, const Matrix3 &orientation, const Vector3 &position,
                               Vector3 &outCentre);
f32 FrustumSliceBoundingSphere(const FrustumSlice &slice, const Quaternion &orientation, const Vector3 &position,
                               Vector3 &outCentre);

struct Rect
{
    Vector2 mMin, mMax{1, 1};
};

/// Maps the rectangle's smaller corner to (0, 0), the other one to (1, 1).
constexpr Vector2 ToRectCoordinates(const Rect &rect, const Vector2 &point)
{
    return {(point.x - rect.mMin.x) / (rect.mMax.x - rect.mMin.x),
            (point.y - rect.mMin.y) / (rect.mMax.y - rect.mMin.y)};
}
constexpr Rect ToRectCoordinates(const Rect &rect, const Rect &part)
{
    return {ToRectCoordinates(rect, part.mMin), ToRectCoordinates(rect, part.mMax)};
}
}
