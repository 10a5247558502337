#pragma once

#include "core/maths/bounds.h"
#include "core/maths/matrix.h"

namespace Kovra
{
/// Box through which a decal is projected. The picture spans the first two axes, the third points into the surface.
struct DecalBox
{
    Vector3 mCentre;
    Matrix3 mAxes;
    Vector3 mHalf;
};

Bounds GetBoxBounds(const DecalBox &box);

/// A corner of the part of a triangle that lies in the box.
struct DecalCorner
{
    f32 mShares[3]; // weights of the triangle's corners; their sum is 1
    f32 mU, mV;     // 0 to 1 over the picture
};

inline constexpr u32 kMaxDecalCorners = 9;

/// Returns the number of corners, in order around the polygon; 0 if the triangle is outside the box.
u32 ClipToDecalBox(const DecalBox &box, const Vector3 (&triangle)[3], DecalCorner (&outCorners)[kMaxDecalCorners]);
}
