#include "data/sluice/land.h"

#include "data/level/shapes.h"
#include "data/sluice/sluice_plan.h"
#include "data/textures/noise.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
constexpr f32 kTurf = -0.15f, kPlain = -7; // heights at the walls, and of the plain around
constexpr f32 kWater = -1.2f, kBed = -3.6f;
constexpr f32 kDams = 18;      // metres from the middle to their outer sides
constexpr f32 kCanalEnd = 260; // where the woods hide it
constexpr MistLayer kMists[] = {{-5, 0.9f, 620}, {-3.2f, 0.5f, 190}, {-2, 0.28f, 110}};
}

f32 FindSluiceCanal(f32 z)
{
    return std::copysign(14 * SmoothStep(30, 160, std::fabs(z)), z);
}

static f32 GetCanalDistance(f32 x, f32 z)
{
    return std::fabs(x - FindSluiceCanal(z));
}

/// A path trodden by horses, on both banks.
static f32 GetTowpath(f32 x, f32 z)
{
    const f32 aside = std::fabs(GetCanalDistance(x, z) - 12.5f) + 0.8f * LandNoise(x, z, 3, 2, 10);
    return SmoothStep(1.5f, 0.6f, aside) * SmoothStep(kDams + 1, kDams + 5, std::fabs(z)) *
           SmoothStep(kCanalEnd, kCanalEnd - 40, std::fabs(z));
}

static f32 GetHeight(f32 x, f32 z)
{
    const f32 fromWalls = std::hypot(std::max(std::fabs(x) - 31, 0.0f), std::max(std::fabs(z) - 20, 0.0f));
    const f32 wild = SmoothStep(0, 14, fromWalls);
    f32 height = kTurf + (kPlain - kTurf) * SmoothStep(0, 90, fromWalls * (1 + 0.4f * LandNoise(x, z, 45, 2, 11)));
    height += wild * (1.5f * LandNoise(x, z, 13, 3, 12) - 0.6f);
    height = AddMountains(height, x, z, At(x, z, 0), GetSluiceLight());

    // The canal runs between dykes.
    const f32 along = std::fabs(z), aside = GetCanalDistance(x, z);
    const f32 isThere = SmoothStep(kDams - 2, kDams - 1, along) * SmoothStep(kCanalEnd + 30, kCanalEnd, along);
    const f32 dyke = kTurf - 0.35f + 0.2f * LandNoise(x, z, 6, 2, 15);
    height = BlendValue(height, std::max(height, dyke), isThere * SmoothStep(30, 15, aside));
    height = BlendValue(height, std::min(height, dyke), isThere * SmoothStep(17, 13.5f, aside));
    return BlendValue(height, kBed, isThere * SmoothStep(9.5f, 4.5f, aside + 0.5f * LandNoise(x, z, 5, 2, 16)));
}

LevelLight GetSluiceLight()
{
    return {.mSunHeading = 3.05f,
            .mSunHeight = 0.4f,
            .mSky = {0.045f, 0.105f, 0.21f},
            .mHaze = {0.13f, 0.2f, 0.29f},
            .mHorizon = {0.2f, 0.25f, 0.34f},
            .mSunGlow = {1.1f, 0.72f, 0.42f},
            .mSunDisc = {9, 6.6f, 4},
            .mMist = {2.1f, 2.2f, 2.3f},
            .mSunlitMist = {3.9f, 2.9f, 2},
            .mClouds = {1.7f, 1.6f, 1.65f},
            .mSunlitClouds = {5.2f, 3.6f, 2.5f},
            .mHazeStart = 10,
            .mHazeEnd = 800,
            .mHazeDensity = 0.85f,
            .mSunlight = {1.9f, 1.3f, 0.82f},
            .mAfterglow = {0.2f, 0.18f, 0.17f},
            .mSkyLight = {0.2f, 0.26f, 0.36f},
            .mGroundLight = {0.06f, 0.07f, 0.08f}};
}

LandShape GetSluiceLand()
{
    return {.mHalfWidth = 17.4f,
            .mGetHeight = GetHeight,
            .mGetPath = GetTowpath,
            .mMists = kMists,
            .mMeadow = {-46, 46, -38, 38},
            .mTufts = {-44, 44, -34, 34},
            .mTrees = GetSluiceTrees(),
            .mPieces = GetSluicePieces(),
            .mLight = GetSluiceLight()};
}

void AddCanalWater(WorldMesh &mesh)
{
    constexpr f32 kStep = 12, kHalfWidth = 9; // metres
    const WorldSurface surface = GetSurface(Stuff::OpenWater);
    const auto getCorner = [&](f32 side, f32 z) -> WorldCorner
    {
        const f32 x = FindSluiceCanal(z) + side * kHalfWidth;
        return {At(x, z, kWater), kWorldUp, Vector2{x, z} * (1 / surface.mTextureSize)};
    };
    for (const f32 way : {-1.0f, 1.0f})
    {
        for (f32 from = kDams - 0.5f; from < kCanalEnd; from += kStep)
        {
            const f32 south = std::min(way * from, way * (from + kStep));
            mesh.AddFace(
                {{getCorner(-1, south), getCorner(1, south), getCorner(1, south + kStep), getCorner(-1, south + kStep)},
                 surface});
        }
    }
}
}
