#pragma once

// The boughs of spruces, shared by all places where they grow.

#include "data/textures/computed_texture.h"

namespace Kovra
{
/// A bough: two halves that hang from its stem like a roof.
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
    Vector2 mUv; // lower edge at the trunk
    f32 mShade = 1;
};

/// bough: its number, counted from the top, of `boughs`. The tree is one metre high and stands at the origin.
Bough MakeBough(i32 bough, i32 boughs, f32 turn, u32 seed);

/// Returns two corners at the trunk and two at the tip. half: 0 or 1.
void GetBoughHalf(const Bough &bough, u32 half, BoughCorner (&outCorners)[4]);

/// Returns a bough of the tree whose instances form the woods.
Bough MakeWoodBough(i32 bough);
inline constexpr i32 kWoodBoughs = 64;

/// Paints that tree from the side, 0.6 m wide. Distant spruces use the picture.
Texel PaintSpruce(const Vector2 &uv);
}
