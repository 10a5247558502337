/*
 * Tests points against rotated boxes by turning the point back into the box's own space, where an
 * axis-aligned test is enough.
 */
#include "audio/space/zone_shape.h"

#include <algorithm>

namespace Kovra
{
Bounds ZoneShape::GetBounds() const
{
    return mRotation.w == 1 ? mBox : TransformBoxBounds(mBox, MatrixFromQuaternion(mRotation), true);
}

Vector3 UndoZoneRotation(const Vector3 &point, const Vector3 &centre, const Quaternion &rotation)
{
    // The conjugate undoes a rotation only if the quaternion has length 1. For such a one, w == 1
    // means no rotation.
    return rotation.w == 1 ? point : centre + RotateVector3ByQuaternion(ConjugateQuaternion(rotation), point - centre);
}

bool ShapeContainsPoint(const ZoneShape &shape, const Vector3 &point)
{
    const Vector3 local = UndoZoneRotation(point, shape.mBox.GetCentre(), shape.mRotation);
    return shape.mBox.Overlaps({{local.x, local.x}, {local.y, local.y}, {local.z, local.z}});
}

bool PointInRegion(const Vector3 &point, const Vector3 &centre, const ZoneRegion &region)
{
    const Vector3 offset = point - centre;
    const f32 width = region.mHalfWidth, height = region.mHalfHeight;
    const f32 radius = std::max(width, height);
    // With half sizes of 2 and 5 the radius is 5, which cuts off the box corner (2, 5, 2) at a
    // distance of 5.7.
    if (Dot3(offset, offset) > radius * radius)
    {
        return false;
    }
    const Quaternion rotation = region.mOriented ? QuaternionFromMatrix3(BasisFromAxis(region.mAxis)) : Quaternion();
    return region.mSphereOnly ||
           ShapeContainsPoint({{{-width, width}, {-height, height}, {-width, width}}, rotation}, offset);
}
}
