#pragma once

#include "core/maths/quaternion.h"

namespace Kovra
{
/// The foot of the perpendicular from a point. False when it lies outside a to b.
bool ProjectPointOnSegment(const Vector3 &point, const Vector3 &a, const Vector3 &b, Vector3 &outFoot);

Vector3 ClosestPointOnSegmentClamped(const Vector3 &a, const Vector3 &b, const Vector3 &point);

/// Turns a vector so that its component of largest magnitude is positive; equal ones count from the last. True when it
/// was turned round.
bool FlipToLargestPositive(const Vector3 &v, Vector3 &out);

/// The slope at t of a t^3 + b t^2 + c t + d.
constexpr Vector3 CubicTangent(const Vector3 &a, const Vector3 &b, const Vector3 &c, f32 t)
{
    return 3 * t * t * a + 2 * t * b + c;
}

/// A part of a view between two distances. Slopes: half the width and half the height at a distance of 1.
struct FrustumSlice
{
    f32 mNear = 0, mFar = 1;
    f32 mSlopeX = 1, mSlopeY = 1;
};

/// Returns the radius. The centre lies on the view's axis, z metres in front.
f32 FrustumSliceBoundingSphere(const FrustumSlice &slice, Vector3 &outCentre);
f32 FrustumSliceBoundingSphere(const FrustumSlice &slice, const Matrix3 &orientation, const Vector3 &position,
                               Vector3 &outCentre);
f32 FrustumSliceBoundingSphere(const FrustumSlice &slice, const Quaternion &orientation, const Vector3 &position,
                               Vector3 &outCentre);

/// A light that shines along its forward axis into a rectangular cone.
struct LightCone
{
    Vector3 mPosition;
    Matrix3 mOrientation;
    f32 mRange = 1;
    f32 mAngle = 1;  // from top to bottom, radians
    f32 mAspect = 1; // width / height
};

/// 1 along the middle up to half the range, 0 at the rim and at the end of the range, less outside. Behind the light 0.
f32 ConeFalloff(const LightCone &light, const Vector3 &point);

struct Rect
{
    Vector2 mMin, mMax{1, 1};
};

/// (0, 0) at the rectangle's least corner, (1, 1) at the other.
constexpr Vector2 ToRectCoordinates(const Rect &rect, const Vector2 &point)
{
    return {(point.x - rect.mMin.x) / (rect.mMax.x - rect.mMin.x),
            (point.y - rect.mMin.y) / (rect.mMax.y - rect.mMin.y)};
}
constexpr Rect ToRectCoordinates(const Rect &rect, const Rect &part)
{
    return {ToRectCoordinates(rect, part.mMin), ToRectCoordinates(rect, part.mMax)};
}

/// A part of a picture whose sides are 1 long.
struct UnitRect
{
    f32 mLeft = 0, mTop = 0, mWidth = 1, mHeight = 1;
};

/// Cuts off what would lie beyond the picture's right and lower side.
constexpr void SetUnitRect(UnitRect &rect, f32 left, f32 top, f32 width, f32 height)
{
    rect.mLeft = left < 1 ? left : 1;
    rect.mTop = top < 1 ? top : 1;
    rect.mWidth = width < 1 - rect.mLeft ? width : 1 - rect.mLeft;
    rect.mHeight = height < 1 - rect.mTop ? height : 1 - rect.mTop;
}
}
