#pragma once

#include "core/maths/bounds.h"
#include "core/maths/matrix.h"

namespace Kovra
{
/// What a mark is pressed through: its picture spans the first two axes, the third leads into the surface.
struct DecalBox
{
    Vector3 mCentre;
    Matrix3 mAxes;
    Vector3 mHalf;
};

Bounds GetBoxBounds(const DecalBox &box);

/// Of the part of a triangle that lies in the box.
struct DecalCorner
{
    f32 mShares[3]; // of the triangle's corners; they add up to 1
    f32 mU, mV;     // 0 to 1 over the picture
};

inline constexpr u32 kMaxDecalCorners = 9;

/// Returns the number of corners, which go round; 0 when nothing lies in the box.
u32 ClipToDecalBox(const DecalBox &box, const Vector3 (&triangle)[3], DecalCorner (&outCorners)[kMaxDecalCorners]);
}
