/*
 * Finds the box around a rotated one from its centre and half extents, without turning eight
 * corners.
 */
#include "core/maths/bounds.h"

#include <cmath>

namespace Kovra
{
Bounds TransformBoxBounds(const Bounds &bounds, const Matrix3 &orientation, bool keepCentre)
{
    const Vector3 half = bounds.GetHalfExtents();
    const Vector3 centre = keepCentre ? bounds.GetCentre() : ToWorld(orientation, bounds.GetCentre());
    Bounds out;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        const f32(&row)[3] = orientation.m[axis];
        // Absolute values give the farthest corner: half extents of 1, turned by 45 degrees, reach
        // 0.71 + 0.71 = 1.41.
        const f32 reach = std::fabs(row[0]) * half.x + std::fabs(row[1]) * half.y + std::fabs(row[2]) * half.z;
        out[axis] = {centre[axis] - reach, centre[axis] + reach};
    }
    return out;
}
}
