#pragma once

// Paints for characters' clothes and things. All depend on the place in the bind pose.

#include "data/people/figure.h"

namespace Kovra
{
/// Returns noise from 0 to 1.
f32 SpaceNoise(const Vector3 &place, f32 wavesPerMetre, u32 seed = 0);

/// Converts a display colour 0xRRGGBB to linear.
Vector3 Rgb(u32 colour);

struct ClothLook
{
    u32 mColour = 0x808080;
    f32 mFolds = 1;   // depth of the folds; 1 for a coat
    f32 mHem = 0.02f; // metres from the end (v = 1) to its seam; 0: none
    f32 mSideHem = 0; // at both edges of a sheet
    f32 mTorn = 0;    // maximum length torn off its end, in metres
    f32 mHoles = 0;   // 0 to 1
    f32 mQuilt = 0;   // metres between its seams
    bool mFoldsRunDown = false;
    f32 mKnit = 0; // metres between two rows of a coarse weave
};
Painter Cloth(const ClothLook &look);

struct LeatherLook
{
    u32 mColour = 0x574130;
    f32 mSeam = 0.006f; // metres from both edges; 0: none
    f32 mWraps = 0;     // metres between the turns of a wrapping
};
Painter Leather(const LeatherLook &look);

struct MetalLook
{
    u32 mColour = 0x4a4e54;
    f32 mRust = 0;   // 0 to 1
    f32 mRivets = 0; // metres between rivets along both ends
};
Painter Metal(const MetalLook &look);

Painter Wood(u32 colour);

/// share: 0 gives a, 1 gives b.
Paint Blend(const Paint &a, const Paint &b, f32 share);
}
