#include "data/fort/land.h"

#include "data/fort/fort_plan.h"
#include "data/textures/noise.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
constexpr Vector3 kCentre = At(0, 2, 0);
constexpr f32 kTurf = -0.05f; // height at the fort and at the start point
constexpr f32 kValley = -46;  // how deep the ridge would fall off
constexpr f32 kLowest = -23;  // metres; at -25, characters have fallen out of the world
constexpr f32 kFoot = 8;      // metres above that, where slopes begin to level out

constexpr MistLayer kMists[] = {{-19, 1, 620}, {-13, 0.65f, 130}, {-9, 0.5f, 90}, {-5.5f, 0.3f, 75}};
}

static f32 GetMiddleOfPath(f32 z)
{
    return 11 * SmoothStep(-42, -50, z) - 13 * SmoothStep(-52, -80, z);
}

/// The path that leads to the bridge.
static f32 GetPath(f32 x, f32 z)
{
    return z < -38 ? SmoothStep(3.6f, 1.2f, std::fabs(x - GetMiddleOfPath(z)) + 0.8f * LandNoise(x, z, 2, 2, 10)) : 0;
}

static f32 GetHeight(f32 x, f32 z)
{
    // The fort and the start point stand on one ridge, which the ravine cuts in two.
    const f32 fromFort = std::hypot(std::max(std::fabs(x) - 19, 0.0f), std::max(std::fabs(z - 2) - 19, 0.0f));
    const f32 fromStart = std::hypot(std::max(std::fabs(x - 6) - 11, 0.0f), std::max(std::fabs(z + 45) - 4, 0.0f));
    const f32 fromHouse = std::hypot(std::max(std::fabs(x - 19.5f) - 6, 0.0f), std::max(std::fabs(z + 50) - 4, 0.0f));
    const f32 fromRidge = std::hypot(std::max(std::fabs(x) - 20, 0.0f), std::max(std::fabs(z + 25) - 46, 0.0f));
    const f32 wild = SmoothStep(0, 12, std::min({fromFort, fromStart, fromHouse}));
    f32 height = kTurf + kValley * SmoothStep(0, 95, fromRidge * (1 + 0.4f * LandNoise(x, z, 45, 2, 11)));
    height += wild * (1.7f * LandNoise(x, z, 13, 3, 12) - 0.8f);

    height = AddMountains(height, x, z, At(x, z, 0) - kCentre);
    if (const f32 under = kLowest + kFoot - height; under > 0)
    {
        height = kLowest + kFoot * std::exp(-under / kFoot);
    }

    const f32 bend = 7 * SmoothStep(8, 50, std::fabs(x)) * LandNoise(x, 0, 35, 1, 15);
    const f32 aside =
        std::fabs(z - kFortRavine.z + bend) + 1.5f * LandNoise(x, z, 7, 2, 16) * SmoothStep(2, 6, std::fabs(x));

    const f32 cut = SmoothStep(9.6f + 0.06f * std::fabs(x), 1.5f, aside) * SmoothStep(150, 70, std::fabs(x));
    height = BlendValue(height, std::min(height, kLowest), cut);
    const f32 ledges = 0.95f * std::sin(height + 0.12f * x + 3.5f * LandNoise(x, z, 9, 2, 17));
    return height + ledges * SmoothStep(0.02f, 0.15f, cut);
}

LandShape GetFortLand()
{
    return {.mCentre = kCentre,
            .mHalfWidth = 17.5f,
            .mGetHeight = GetHeight,
            .mGetPath = GetPath,
            .mMists = kMists,
            .mMeadow = {-23, 36, -56, -20},
            .mTufts = {-23, 37, -52.5f, -16.5f},
            .mTrees = GetFortTrees(),
            .mPieces = GetFortPieces(),
            .mClearing = kFortStart,
            .mCliffs = {21, 44}, // of the ravine
            .mSouthwards = 0.45f};
}

Vector3 FindRoad(f32 north)
{
    const f32 x = GetMiddleOfPath(north);
    return At(x, north, GetHeight(x, north));
}
}
