/*
 * Finds the nearest point on a segment and encloses frustum slices in spheres. The sphere is
 * worked out in view space. The overloads with an orientation only move its centre into the world.
 */
#include "core/maths/geometry.h"

#include "core/maths/scalar.h"

#include <cmath>

namespace Kovra
{
Vector3 ClosestPointOnSegmentClamped(const Vector3 &a, const Vector3 &b, const Vector3 &point)
{
    const Vector3 along = b - a;
    const f32 square = Dot3(along, along);
    // A segment of no length would divide by 0, so it gives a.
    return square > 0 ? a + ClampToUnit(Dot3(point - a, along) / square) * along : a;
}

f32 FrustumSliceBoundingSphere(const FrustumSlice &slice, Vector3 &outCentre)
{
    const f32 length = slice.mFar - slice.mNear;
    const f32 slopes = slice.mSlopeX * slice.mSlopeX + slice.mSlopeY * slice.mSlopeY;
    const f32 nearCorner = slopes * slice.mNear * slice.mNear; // squares of the corners' distances from the axis
    const f32 farCorner = slopes * slice.mFar * slice.mFar;
    // The centre is as far from the near corners as from the far ones, but never beyond the far plane.
    const f32 balanced = slice.mNear + (farCorner + length * length - nearCorner) / (2 * length);
    // Near 0, far 2 and slopes 0.5 give centre 1.5 and radius 1.5. With far 1 and slopes 1, 1.5 is
    // limited to 1 and the far corners alone set the radius.
    outCentre = {0, 0, balanced < slice.mFar ? balanced : slice.mFar};
    const f32 depth = slice.mFar - outCentre.z;
    return std::sqrt(farCorner + depth * depth);
}

f32 FrustumSliceBoundingSphere(const FrustumSlice &slice, const Matrix3 &orientation, const Vector3 &position,
                               Vector3 &outCentre)
{
    // This writes outCentre before position is read, so they mustn't be the same object.
    const f32 radius = FrustumSliceBoundingSphere(slice, outCentre);
    outCentre = position + ToWorld(orientation, outCentre);
    return radius;
}

f32 FrustumSliceBoundingSphere(const FrustumSlice &slice, const Quaternion &orientation, const Vector3 &position,
                               Vector3 &outCentre)
{
    return FrustumSliceBoundingSphere(slice, MatrixFromQuaternion(orientation), position, outCentre);
}
}
