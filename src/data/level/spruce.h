#pragma once

// The boughs of spruces, alike wherever they grow.

#include "data/textures/computed_texture.h"

namespace Kovra
{
/// A roof of two halves that hang from its stem.
struct Bough
{
    Vector3 mFoot;     // at the trunk
    Vector3 mWay;      // to the tip
    Vector3 mSides[2]; // from the stem to both edges
    Vector3 mNormal;
    f32 mShade = 1;
};

struct BoughCorner
{
    Vector3 mPlace;
    Vector3 mNormal;
    Vector2 mUv; // of its picture, whose lower edge is at the trunk
    f32 mShade = 1;
};

/// Of so many, from the top down. The tree is a metre high and stands at the origin.
Bough MakeBough(i32 bough, i32 boughs, f32 turn, u32 seed);

/// Two at the trunk, two at the tip. half: 0 or 1.
void GetBoughHalf(const Bough &bough, u32 half, BoughCorner (&outCorners)[4]);

/// The one whose copies make woods.
Bough MakeWoodBough(i32 bough);
inline constexpr i32 kWoodBoughs = 64;

/// That one from the side, 0.6 m wide: it stands for spruces that are far away.
Texel PaintSpruce(const Vector2 &uv);
}
