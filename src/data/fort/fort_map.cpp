// The fort as players see it on their map: cut at the height of a man's chest.

#include "data/fort/fort_map.h"

#include "core/maths/scalar.h"
#include "core/text/name_hash.h"
#include "data/data_set.h"
#include "data/fonts/painting.h"
#include "data/fort/fort_plan.h"
#include "data/textures/noise.h"
#include "resources/chunks/chunk_file_writer.h"

#include <cmath>
#include <vector>

namespace Kovra
{
static constexpr f32 kLeft = -50.4f, kRight = 50.4f, kBottom = -53, kTop = 31; // 6 : 5

namespace
{
enum class Spot : u8
{
    Land,
    Floor,
    Wall,
    Stairs,
    Bridge,
};
}

static bool IsUnder(const Piece &piece, f32 x, f32 z)
{
    const PlanBox &box = piece.mBox;
    if (x < box.mWest || x > box.mEast || z < box.mSouth || z > box.mNorth)
    {
        return false;
    }
    const f32 across = (x - (box.mWest + box.mEast) / 2) / ((box.mEast - box.mWest) / 2);
    const f32 along = (z - (box.mSouth + box.mNorth) / 2) / ((box.mNorth - box.mSouth) / 2);
    return piece.mShape != Shape::Turret || across * across + along * along <= 1;
}

/// Later pieces count where they overlap.
static Spot FindSpot(f32 x, f32 z)
{
    constexpr f32 kCut = 1;
    Spot spot = Spot::Land;
    for (const Piece &piece : GetFortPieces())
    {
        const PlanBox &box = piece.mBox;
        const bool isCut = box.mBottom < kCut && box.mTop > kCut;
        if (!IsUnder(piece, x, z))
        {
            continue;
        }
        switch (piece.mShape)
        {
        case Shape::Block:
        case Shape::Turret:
        case Shape::Ruin:
        case Shape::Well:
            spot = isCut ? Spot::Wall : box.mTop >= -0.1f && box.mTop < kCut ? Spot::Floor : spot;
            break;
        case Shape::Hollow:
        case Shape::Arch:
        {
            const bool isTower = box.mTop - box.mBottom > 10; // its room begins at the wall walk
            spot = isCut || isTower ? Spot::Floor : spot;
            break;
        }
        case Shape::Stairs:
        case Shape::Flight:
            spot = isCut ? Spot::Stairs : spot;
            break;
        case Shape::Bridge:
        case Shape::BridgeSpan:
            spot = Spot::Bridge;
            break;
        default:
            break;
        }
    }
    return spot;
}

static Vector4 GetPaint(Spot spot, f32 x, f32 z)
{
    const auto isStripe = [](f32 place) { return place - std::floor(place) < 0.4f; };
    switch (spot)
    {
    case Spot::Wall:
        return MakePaint(0xC9C3B4);
    case Spot::Floor:
        return MakePaint(0x4A5166);
    case Spot::Stairs:
        return MakePaint(isStripe(z * 1.2f) ? 0x8E8A82 : 0x5B6072);
    case Spot::Bridge:
        return MakePaint(isStripe(z) ? 0x9A7B52 : 0x7B6242);
    default:
        break;
    }
    for (const PlanTree &tree : GetFortTrees())
    {
        if (std::hypot(x - tree.x, z - tree.z) < tree.mHeight * 0.16f)
        {
            return MakePaint(0x2F4038);
        }
    }
    // The ravine lies between the fort and the road.
    const f32 edge = std::fabs(z + 30) - 8.5f + 0.8f * std::sin(x * 0.35f);
    const f32 depth = SmoothStep(1.5f, -2, edge);
    return MakePaint(0x20283A) * (1 - depth) + MakePaint(0x0A0D15) * depth;
}

void AddFortMap(DataSet &data)
{
    constexpr u32 kWidth = 1024, kHeight = 853;
    Painting painting(kWidth, kHeight);
    painting.Cover(
        [](f32 u, f32 v)
        {
            const f32 x = kLeft + (kRight - kLeft) * u;
            const f32 z = kTop + (kBottom - kTop) * v;
            Vector4 paint = GetPaint(FindSpot(x, z), x, z);
            const f32 edge = std::fmin(std::fmin(u, 1 - u) * kWidth, std::fmin(v, 1 - v) * kHeight);
            paint.w = std::fmax(SmoothStep(0, 70, edge), 0.0001f);
            return paint;
        });
    painting.Write(data.File(kFortFile), "\\hud\\LevelMaps\\Fort_LVL01");
    std::vector<BlueprintAttributeData> attributes = {BlueprintAttributeData::Float("Left", kLeft),
                                                      BlueprintAttributeData::Float("Top", kTop),
                                                      BlueprintAttributeData::Float("Right", kRight),
                                                      BlueprintAttributeData::Float("Bottom", kBottom)};
    constexpr struct
    {
        const char *mText, *mName, *mX, *mZ; // attributes
        f32 mEast, mNorth;
    } kNames[] = {{"Map.Road", "Name0", "Name0X", "Name0Z", 4, -47},
                  {"Map.Bridge", "Name1", "Name1X", "Name1Z", 0, -30},
                  {"Map.Gate", "Name2", "Name2X", "Name2Z", 0, -18.5f},
                  {"Map.Yard", "Name3", "Name3X", "Name3Z", 4, -9.5f},
                  {"Map.Hall", "Name4", "Name4X", "Name4Z", -3, 12.5f},
                  {"Map.Cellar", "Name5", "Name5X", "Name5Z", -9.5f, 9},
                  {"Map.Tower", "Name6", "Name6X", "Name6Z", 15, 15.5f}};
    for (const auto &name : kNames)
    {
        attributes.push_back(BlueprintAttributeData::Hash(name.mName, HashName(name.mText)));
        attributes.push_back(BlueprintAttributeData::Float(name.mX, name.mEast));
        attributes.push_back(BlueprintAttributeData::Float(name.mZ, name.mNorth));
    }
    const BlueprintAttributeData wind[] = {BlueprintAttributeData::Float("East", 1.1f),
                                           BlueprintAttributeData::Float("North", 0.5f)};
    data.AddBlueprint("Wind", {HashName("Level"), 0, wind});
    data.AddBlueprint("LevelMaps",
                      {HashName("Fort_LVL01"), 0, {attributes.data(), static_cast<u32>(attributes.size())}});
}
}
