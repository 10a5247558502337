#include "data/column/valley.h"

#include "data/level/shapes.h"
#include "data/textures/noise.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static bool IsInClearing(f32 x, f32 z, f32 margin)
{
    const Span<const Clearing> clearings = GetClearings();
    return std::any_of(clearings.begin(),
                       clearings.end(),
                       [&](const Clearing &clearing)
                       { return std::hypot(x - clearing.x, z - clearing.z) < clearing.mRadius + margin; });
}

static f32 GetSlope(f32 x, f32 z)
{
    return std::hypot(GetValleyHeight(x + 1, z) - GetValleyHeight(x - 1, z),
                      GetValleyHeight(x, z + 1) - GetValleyHeight(x, z - 1)) /
           2;
}

/// To be touched; the picture of it is a copy.
static void AddTrunk(WorldMesh &mesh, const Spruce &tree)
{
    constexpr i32 kSides = 5;
    WorldSurface bark = GetSurface(Stuff::Bark);
    bark.mIsSeen = false;
    const f32 girth = 0.025f * tree.mHeight;
    const auto getPlace = [&](i32 side, f32 height)
    { return tree.mFoot + GetLevelDirection(2 * kPi * static_cast<f32>(side) / kSides) * girth + kWorldUp * height; };
    for (i32 side = 0; side < kSides; ++side)
    {
        AddFacing(mesh,
                  {getPlace(side, -0.5f), getPlace(side + 1, -0.5f), getPlace(side + 1, 5), getPlace(side, 5)},
                  GetLevelDirection(2 * kPi * (static_cast<f32>(side) + 0.5f) / kSides),
                  bark);
    }
}

/// Farther from the road they stand farther apart, as one sees them from the side.
static void AddWoods(WorldMesh &mesh, std::vector<Spruce> &trees)
{
    constexpr f32 kSouth = -190, kNorth = 1330, kFarthest = 420, kTouched = 45; // metres
    constexpr i32 kTries = 26000;
    for (i32 tree = 0; tree < kTries; ++tree)
    {
        const f32 z = BlendValue(kSouth, kNorth, Scatter(tree, 0, 50)), share = Scatter(tree, 1, 50);
        const f32 away = 8.5f + (kFarthest - 8.5f) * std::pow(share, 1.4f);
        const f32 x = FindRoadMiddle(z) + (tree % 2 ? away : -away);
        const bool isAtFort = std::hypot(x - kFortInValley.x, z - kFortInValley.z + 20) < 62;
        const bool isAtBay = away < 13.5f && std::any_of(std::begin(kBays),
                                                         std::end(kBays),
                                                         [&](const Bay &bay) {
                                                             return bay.mSide * (x - FindRoadMiddle(z)) > 0 &&
                                                                    z > bay.mNorth - 62 && z < bay.mNorth + 34;
                                                         });
        if (isAtFort || isAtBay || IsInClearing(x, z, 0) || std::fabs(z - FindBrook(x)) < 9 ||
            LandNoise(x, z, 60, 2, 21) < 0.55f * Scatter(tree, 2, 50) - 0.32f || GetSlope(x, z) > 0.9f)
        {
            continue;
        }
        const Spruce spruce = {OnValleyGround(x, z), 6 + 13 * Scatter(tree, 3, 50), static_cast<f32>(tree)};
        trees.push_back(spruce);
        if (away < kTouched)
        {
            AddTrunk(mesh, spruce);
        }
    }
}

static void AddGrass(std::vector<Tuft> &tufts)
{
    constexpr i32 kTries = 24000;
    const LandShape land = GetValleyLand();
    for (i32 tuft = 0; tuft < kTries; ++tuft)
    {
        const f32 z = BlendValue(kRoadStart - 20, kRoadEnd + 30, Scatter(tuft, 0, 51));
        const f32 away = 2.6f + 17 * Scatter(tuft, 1, 51) * Scatter(tuft, 2, 51);
        const f32 x = FindRoadMiddle(z) + (tuft % 2 ? away : -away);
        const f32 height = GetValleyHeight(x, z);
        const bool isWet = std::fabs(z - kFordNorth) < 60 && height < GetWaterHeight() + 0.1f;
        if (!isWet && land.mGetPath(x, z) < 0.4f && LandNoise(x, z, 2.5f, 2, 31) > -0.1f && GetSlope(x, z) < 0.4f)
        {
            tufts.push_back({At(x, z, height - 0.03f), 0.25f + 0.4f * Scatter(tuft, 3, 51), static_cast<f32>(tuft)});
        }
    }
}

/// Bare where people walk, and in the brook.
static f32 GetBareGround(f32 x, f32 z)
{
    const bool isWet = std::fabs(z - kFordNorth) < 60 && GetValleyHeight(x, z) < GetWaterHeight() + 0.1f;
    static const LandShape sLand = GetValleyLand();
    return isWet ? 1 : ClampToUnit(2 * sLand.mGetPath(x, z));
}

static void AddMeadows(WorldMesh &mesh, GroundCover &cover)
{
    constexpr f32 kPart = 8, kBeside = 28; // metres
    std::vector<PlanBox> parts;
    for (f32 z = kRoadStart - 20; z < kRoadEnd + 30; z += kPart)
    {
        const f32 west = std::floor((FindRoadMiddle(z + kPart / 2) - kBeside) / kPart) * kPart;
        parts.push_back({west, west + 2 * kBeside, z, z + kPart, 0, 0});
    }
    LandShape land = GetValleyLand();
    land.mGetPath = GetBareGround;
    AddMeadow(mesh, land, {parts.data(), static_cast<u32>(parts.size())}, cover);
}

void GrowValley(WorldMesh &mesh, std::vector<Tuft> &tufts, std::vector<Spruce> &trees, GroundCover &cover)
{
    AddWoods(mesh, trees);
    AddGrass(tufts);
    AddMeadows(mesh, cover);
}
}
