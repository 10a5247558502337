#include "data/column/valley.h"

#include "data/fort/land.h"
#include "data/level/level_kit.h"
#include "data/textures/noise.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
/// Levelled ground. Beyond its margin the land is unchanged.
struct Floor
{
    f32 mWest, mEast, mSouth, mNorth;
    f32 mHeight;
    f32 mMargin; // metres; small margins make cliffs
};

constexpr Floor kFloors[] = {
    {7.4f, 19, 404.8f, 419.4f, 0.12f, 3}, // the mill's yard
    {-46, -30, 631, 653, 5.42f, 2.2f},    // the sawmill's yard
    {-33, -27, 636, 646, 5.42f, 4},       // in front of its door
    {26, 46, 846, 874, 9.6f, 1.5f},       // the quarry
    {18, 28, 838, 858, 9.6f, 6},          // the quarry's entrance
    {50, 64, 842, 870, 15, 2.5f},         // the quarry's ledge
};
constexpr f32 kRampWest = 36, kRampEast = 50, kRampSouth = 839.5f, kRampNorth = 846; // from the quarry up to the ledge

constexpr Clearing kClearings[] = {{16, 392, 36}, {-30, 640, 30}, {28, 856, 32}, {40, 846, 24}, {60, 866, 13}};
}

/// The fort's evening, with rising mist. The sunset must not glow in it, because it already covers nearby trees: they
/// would all turn orange.
static constexpr LevelLight kLight = {
    .mHazeStart = 3, .mHazeEnd = 280, .mHazeDensity = 0.97f, .mHazeLight = 0.75f, .mAfterglow = {0.44f, 0.22f, 0.14f}};

f32 FindRoadMiddle(f32 north)
{
    const f32 bends = SmoothStep(0, 200, north) * SmoothStep(1200, 1000, north);
    const f32 valley = 38 * std::sin(north / 120) + 17 * std::sin(north / 53 + 1) * bends;
    if (north < 1190)
    {
        return valley;
    }
    const f32 fort = kFortInValley.x + FindRoad(north - kFortInValley.z).x;
    return BlendValue(valley, fort, SmoothStep(1190, 1214, north));
}

static f32 GetRoadHeight(f32 z)
{
    return 5 * SmoothStep(360, 0, z) + 9 * SmoothStep(410, 850, z) + 33 * SmoothStep(840, 1250, z) +
           0.6f * LandNoise(0, z, 60, 2, 40);
}

f32 GetDistanceToRoad(f32 x, f32 z)
{
    return std::fabs(x - FindRoadMiddle(z));
}

f32 FindBrook(f32 x)
{
    const f32 aside = std::fabs(x - FindRoadMiddle(kFordNorth));
    return kFordNorth + 16 * LandNoise(x, 0, 70, 2, 41) * SmoothStep(4, 30, aside) - 0.12f * aside;
}

f32 GetWaterHeight()
{
    return GetRoadHeight(kFordNorth) - 1.35f;
}

/// Returns metres beyond the foot of the rock around the valley; negative inside.
static f32 GetDistanceBeyondRim(f32 x, f32 z)
{
    constexpr f32 kHalfWidth = 78, kSouthEnd = -66;
    return std::max(GetDistanceToRoad(x, z) - kHalfWidth, kSouthEnd - z) + 7 * LandNoise(x, z, 80, 1, 48);
}

bool IsWithinRim(f32 x, f32 z)
{
    return GetDistanceBeyondRim(x, z) < 0;
}

/// Returns the height of that rock, which nobody can climb. In the north the fort's ravine takes its place.
static f32 GetRimHeight(f32 x, f32 z)
{
    return (18 + 4 * LandNoise(x, z, 25, 2, 49)) * SmoothStep(0, 4, GetDistanceBeyondRim(x, z)) *
           SmoothStep(1300, 1275, z);
}

/// Returns the height of the natural land: the valley with its slopes and mountains.
static f32 GetWildHeight(f32 x, f32 z)
{
    const f32 road = FindRoadMiddle(z), away = std::fabs(x - road), east = x > road ? 1 : -1;
    const f32 brookside = SmoothStep(5, 85, std::fabs(z - FindBrook(x)));
    f32 height = GetRoadHeight(z) + SmoothStep(2.5f, 12, away) * (0.35f + 1.1f * LandNoise(x, z, 14, 3, 42));
    height += SmoothStep(14, 150, away * (1.25f + 0.45f * east * LandNoise(0, z, 260, 1, 43))) *
              (34 + 14 * LandNoise(x, z, 110, 3, 44)) * (0.12f + 0.88f * brookside);
    height -=
        5.5f * SmoothStep(30, 9, std::hypot(x - 2, 0.45f * (z - 1008))); // so that lorries can see the fort's lamp
    if (away > 150)
    {
        const Vector3 way = {x - FindRoadMiddle(600), 0, z - 600};
        const f32 crest = 1 - std::fabs(LandNoise(x, z, 520, 5, 13));
        const f32 gap = SmoothStep(0.7f, 1, Dot3(Normalised(way), GetSunset(kLight)));
        height += SmoothStep(150, 1000, away) * 150 * crest * crest * (1 - 0.8f * gap) *
                  BlendValue(brookside, 1, SmoothStep(200, 500, away));
    }
    return height;
}

static f32 CutBrook(f32 height, f32 x, f32 z)
{
    const f32 away = GetDistanceToRoad(x, z), beside = SmoothStep(2.6f, 9, away);
    const f32 fromMiddle = std::fabs(z - FindBrook(x)) + 0.6f * LandNoise(x, z, 5, 2, 45);
    const f32 bed = GetWaterHeight() - BlendValue(0.28f, 0.8f, beside);
    return BlendValue(height,
                      std::min(height, bed),
                      SmoothStep(BlendValue(19, 7.5f, beside), 2.4f, fromMiddle) * SmoothStep(190, 130, away));
}

/// Blends into the fort's land. The road keeps its own height there.
static f32 JoinFort(f32 height, f32 x, f32 z)
{
    const f32 share = SmoothStep(1090, 1210, z);
    if (share == 0)
    {
        return height;
    }
    static const LandShape sFort = GetFortLand();
    const f32 fort = kFortInValley.y * -1 + sFort.mGetHeight(x - kFortInValley.x, z - kFortInValley.z);
    const f32 bed = SmoothStep(60, 5, GetDistanceToRoad(x, z)) * SmoothStep(1090, 1120, z) * SmoothStep(1246, 1234, z);
    return BlendValue(BlendValue(height, fort, share), GetRoadHeight(z), bed);
}

/// Returns how far the lanes reach into a bay: 1 where lorries park, less where they turn in and out.
static f32 GetBayShare(const Bay &bay, f32 z)
{
    const f32 last = bay.mNorth - 2 * kLorrySpacing;
    return bay.mSide == 0 ? 0
                          : SmoothStep(last - kBayTurn - 6, last - 4, z) *
                                SmoothStep(bay.mNorth + kBayTurn + 2, bay.mNorth + 4, z);
}

/// Returns metres to the nearest lane on which lorries drive, on the road and in the bays.
static f32 GetDistanceToLanes(f32 x, f32 z)
{
    const f32 aside = x - FindRoadMiddle(z);
    f32 away = std::fabs(aside);
    for (const Bay &bay : kBays)
    {
        const f32 share = GetBayShare(bay, z);
        if (share > 0 && aside * bay.mSide > 0)
        {
            away = std::max(away - kBayAside * share, 0.0f);
        }
    }
    return away;
}

static f32 LevelFloors(f32 height, f32 x, f32 z)
{
    const f32 fromLanes = GetDistanceToLanes(x, z);
    if (fromLanes < GetDistanceToRoad(x, z))
    {
        height = BlendValue(height, GetRoadHeight(z), SmoothStep(6, 2.5f, fromLanes));
    }
    for (const Floor &floor : kFloors)
    {
        const f32 away = std::hypot(std::max({floor.mWest - x, x - floor.mEast, 0.0f}),
                                    std::max({floor.mSouth - z, z - floor.mNorth, 0.0f}));
        height = BlendValue(height, floor.mHeight, SmoothStep(floor.mMargin, 0, away));
    }
    const f32 fromRamp = std::max({kRampSouth - z, z - kRampNorth, x - kRampEast, kRampWest - x, 0.0f});
    const f32 ramp = BlendValue(9.6f, 15, ClampToUnit((x - kRampWest) / (kRampEast - kRampWest)));
    return BlendValue(height, ramp, SmoothStep(1.2f, 0, fromRamp));
}

f32 GetValleyHeight(f32 x, f32 z)
{
    f32 height = GetWildHeight(x, z);
    if (std::fabs(z - kFordNorth) < 60)
    {
        height = CutBrook(height, x, z);
    }
    return LevelFloors(JoinFort(height, x, z), x, z) + GetRimHeight(x, z);
}

Vector3 OnValleyGround(f32 x, f32 z)
{
    return At(x, z, GetValleyHeight(x, z));
}

Vector3 FindPlaceByRoad(f32 north, f32 aside)
{
    const Vector3 ahead = GetRoadHeading(north);
    return OnValleyGround(FindRoadMiddle(north) + ahead.z * aside, north - ahead.x * aside);
}

Vector3 GetRoadHeading(f32 north)
{
    return Normalised({FindRoadMiddle(north + 1) - FindRoadMiddle(north - 1), 0, 2});
}

Span<const Clearing> GetClearings()
{
    return kClearings;
}

/// Returns how much bare earth shows: on the road, and where lorries park.
static f32 GetPath(f32 x, f32 z)
{
    if (z > 1240)
    {
        static const LandShape sFort = GetFortLand();
        return sFort.mGetPath(x - kFortInValley.x, z - kFortInValley.z);
    }
    f32 away = GetDistanceToLanes(x, z);
    for (const Floor &floor : kFloors)
    {
        // Trodden by people who work there.
        away = std::min(away,
                        1.5f + std::hypot(std::max({floor.mWest - x, x - floor.mEast, 0.0f}),
                                          std::max({floor.mSouth - z, z - floor.mNorth, 0.0f})));
    }
    // Some grass grows between the wheel tracks.
    const f32 middle = SmoothStep(1.15f, 0.25f, GetDistanceToRoad(x, z) + 0.5f * LandNoise(x, z, 3, 2, 47));
    return away > 8 ? 0 : SmoothStep(3.7f, 2.1f, away + 0.8f * LandNoise(x, z, 2.2f, 2, 46)) * (1 - 0.6f * middle);
}

LandShape GetValleyLand()
{
    return {.mCentre = At(0, 600, 8), .mGetHeight = GetValleyHeight, .mGetPath = GetPath, .mLight = kLight};
}
}
