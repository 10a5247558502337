#include "data/column/valley.h"

#include "data/column/column_plan.h"
#include "data/column/dead.h"
#include "data/fort/fort_plan.h"
#include "data/level/forest_floor.h"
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

/// Adds an invisible trunk for collisions. The visible tree is drawn separately.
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

/// Returns the greatest height of a tree there. From the quarry and its ledge, players must see the fort's lamp over
/// the woods.
static f32 GetMostHeight(f32 x, f32 z)
{
    constexpr f32 kBelowRay = 1.5f, kLampsWidth = 4; // metres
    const struct
    {
        Vector3 mEye;
        f32 mHalfWidth; // of the area where players may stand
    } views[] = {{OnValleyGround(57, 862) + kWorldUp * 1.5f, 9}, {OnValleyGround(8, 835) + kWorldUp * 2, 8}};
    const Vector3 lamp = kFortInValley + kFortLamp;
    f32 most = 100;
    for (const auto &view : views)
    {
        const Vector3 way = lamp - view.mEye;
        const f32 share = (z - view.mEye.z) / way.z;
        const Vector3 ray = view.mEye + way * share;
        if (share > 0 && share < 1 && std::fabs(x - ray.x) < BlendValue(view.mHalfWidth, kLampsWidth, share))
        {
            most = std::min(most, -ray.y - kBelowRay - GetValleyHeight(x, z));
        }
    }
    return most;
}

/// Trees are sparser far from the road, where they are seen from the side.
static void AddWoods(WorldMesh &mesh, std::vector<Spruce> &trees)
{
    constexpr f32 kSouth = -190, kNorth = 1330, kFarthest = 420, kLeast = 3.5f; // metres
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
        const f32 height = std::min(6 + 13 * Scatter(tree, 3, 50), GetMostHeight(x, z));
        if (height < kLeast)
        {
            continue;
        }
        const Spruce spruce = {OnValleyGround(x, z), height, static_cast<f32>(tree)};
        trees.push_back(spruce);
        if (IsWithinRim(x, z))
        {
            AddTrunk(mesh, spruce);
        }
    }
}

static bool IsBesideBuilding(const Vector3 &place, const std::vector<Piece> &pieces)
{
    constexpr f32 kBeside = 3; // metres
    return std::ranges::any_of(pieces,
                               [&](const Piece &piece)
                               {
                                   const PlanBox &box = piece.mBox;
                                   return place.x > box.mWest - kBeside && place.x < box.mEast + kBeside &&
                                          place.z > box.mSouth - kBeside && place.z < box.mNorth + kBeside;
                               });
}

/// Boulders, stumps and fallen trunks along the road, for looks and for cover.
static void AddForestFloor(WorldMesh &mesh)
{
    constexpr i32 kTries = 520;
    const std::vector<Piece> pieces = GetColumnPieces();
    for (i32 thing = 0; thing < kTries; ++thing)
    {
        const auto roll = [thing](i32 number) { return Scatter(thing, number, 55); };
        const f32 north = BlendValue(-40, 1190, roll(0)), away = 7.5f + 17 * roll(1), kind = roll(2);
        const Vector3 foot = FindPlaceByRoad(north, thing % 2 ? away : -away);
        const bool isAtBay = std::any_of(std::begin(kBays),
                                         std::end(kBays),
                                         [&](const Bay &bay)
                                         { return north > bay.mNorth - 62 && north < bay.mNorth + 34 && away < 15; });
        if (isAtBay || IsInClearing(foot.x, foot.z, 3) || std::fabs(foot.z - FindBrook(foot.x)) < 10 ||
            GetSlope(foot.x, foot.z) > 0.6f || IsWhereDeadCome(foot) || IsBesideBuilding(foot, pieces))
        {
            continue;
        }
        if (kind < 0.45f)
        {
            // Boulders lie in groups.
            const f32 size = 0.8f + 2 * roll(3) * roll(3);
            AddBoulder(mesh, foot, size, thing);
            for (i32 more = 0; more < 3 && roll(4) < 0.6f; ++more)
            {
                const Vector3 beside =
                    GetLevelDirection(2 * kPi * roll(5 + more)) * (0.8f * size + 0.5f * roll(8 + more));
                AddBoulder(mesh,
                           OnValleyGround(foot.x + beside.x, foot.z + beside.z),
                           size * (0.25f + 0.3f * roll(11 + more)),
                           thing + kTries * (more + 1));
            }
        }
        else if (kind < 0.75f)
        {
            AddStump(mesh, foot, 0.18f + 0.16f * roll(3), thing);
        }
        else
        {
            const f32 length = 4 + 4 * roll(3), radius = 0.16f + 0.14f * roll(4);
            const Vector3 half = GetLevelDirection(2 * kPi * roll(5)) * (length / 2);
            const auto getEnd = [&](f32 side)
            { return OnValleyGround(foot.x + side * half.x, foot.z + side * half.z) + kWorldUp * (0.7f * radius); };
            AddLog(mesh, {getEnd(-1), getEnd(1), radius, 1});
        }
    }
}

/// Rocks that have come down on the road behind the column.
static void AddRockfall(WorldMesh &mesh)
{
    for (i32 rock = 0; rock < 26; ++rock)
    {
        const f32 north = -60 + 12 * Scatter(rock, 0, 56) * Scatter(rock, 1, 56);
        AddBoulder(mesh, FindPlaceByRoad(north, 20 * Scatter(rock, 2, 56) - 10), 1.2f + 3 * Scatter(rock, 3, 56), rock);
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

/// Returns 1 where the ground is bare: where people walk, and in the brook.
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
    AddForestFloor(mesh);
    AddRockfall(mesh);
    // In the sawmill's yard.
    constexpr Log kLogs[] = {{At(-31.25f, 631.3f, 5.75f), At(-31.25f, 637.7f, 5.7f), 0.38f},
                             {At(-30.5f, 637.4f, 5.75f), At(-30.5f, 631, 5.7f), 0.36f},
                             {At(-30.9f, 631.2f, 6.35f), At(-30.85f, 637.5f, 6.3f), 0.34f},
                             {At(-30.85f, 646.4f, 5.75f), At(-30.85f, 653, 5.7f), 0.38f},
                             {At(-30.05f, 652.4f, 5.75f), At(-30.05f, 646, 5.7f), 0.38f}};
    for (const Log &log : kLogs)
    {
        AddLog(mesh, log);
    }
    AddGrass(tufts);
    AddMeadows(mesh, cover);
}
}
