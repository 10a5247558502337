/*
 * Paints a level from above, cut one metre over its zero height, and stores the picture together
 * with a blueprint of its borders and place names. AddLevelMap visits each pixel and turns it into
 * a place in metres; GetPaint then asks FindSpot which building part lies there. Built parts take
 * precedence over trees, and trees over open land. The painters for land and special floors are
 * supplied by the map itself.
 */
#include "data/level/level_map.h"

#include "core/text/name_hash.h"
#include "data/data_set.h"
#include "data/fonts/painting.h"
#include "data/textures/noise.h"
#include "resources/chunks/chunk_file_writer.h"

#include <cmath>
#include <string>
#include <vector>

namespace Kovra
{
namespace
{
enum class Spot : u8
{
    Land,
    Floor,
    Wall,
    Stairs,
    Bridge,
    Pit, // open to the yard
};
}

// A turret covers just the ellipse inside its box; the other shapes cover the full box. The box
// needs a width and a length, as both are divisors here.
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

/// Where pieces overlap, the later one applies.
static Spot FindSpot(const LevelMap &map, f32 x, f32 z)
{
    constexpr f32 kCut = 1;
    Spot spot = Spot::Land;
    for (const Piece &piece : map.mPieces)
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
            // A box from 0 to 3 crosses the cut and is a wall; one from -0.3 to 0 ends below it
            // and is floor; one from 3 to 4 hangs above and leaves what earlier pieces set.
            spot = isCut ? Spot::Wall : box.mTop >= -0.1f && box.mTop < kCut ? Spot::Floor : spot;
            break;
        case Shape::Hollow:
        case Shape::Arch:
        {
            const bool isTower = box.mTop - box.mBottom > 10; // its room starts at the wall walk
            const bool isPit = box.mTop == 0 && box.mBottom < -2;
            spot = isCut || isTower ? Spot::Floor : isPit ? Spot::Pit : spot;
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

static Vector4 GetPaint(const LevelMap &map, f32 x, f32 z)
{
    // std::floor keeps the stripes even south of zero: -0.3 gives 0.7, not -0.3. With z * 1.2 a
    // stair stripe repeats after 0.83 m.
    const auto isStripe = [](f32 place) { return place - std::floor(place) < 0.4f; };
    switch (FindSpot(map, x, z))
    {
    case Spot::Wall:
        return MakePaint(0xC9C3B4);
    case Spot::Floor:
        return map.mPaintFloor ? map.mPaintFloor(x, z) : MakePaint(0x4A5166);
    case Spot::Stairs:
        return MakePaint(isStripe(z * 1.2f) ? 0x8E8A82 : 0x5B6072);
    case Spot::Bridge:
        return MakePaint(isStripe(z) ? 0x9A7B52 : 0x7B6242);
    case Spot::Pit:
        return MakePaint(0x2A3040);
    default:
        break;
    }
    for (const PlanTree &tree : map.mTrees)
    {
        // A tree 10 m high gets a round spot of 1.6 m radius.
        if (std::hypot(x - tree.x, z - tree.z) < tree.mHeight * 0.16f)
        {
            return MakePaint(0x2F4038);
        }
    }
    return map.mPaintLand(x, z);
}

void AddLevelMap(DataSet &data, ChunkFileWriter &file, const LevelMap &map)
{
    constexpr u32 kWidth = 1024, kHeight = 853;
    Painting painting(kWidth, kHeight);
    painting.Cover(
        [&map](f32 u, f32 v)
        {
            const f32 x = map.mLeft + (map.mRight - map.mLeft) * u;
            const f32 z = map.mTop + (map.mBottom - map.mTop) * v;
            Vector4 paint = GetPaint(map, x, z);
            const f32 edge = std::fmin(std::fmin(u, 1 - u) * kWidth, std::fmin(v, 1 - v) * kHeight);
            // Fades the picture out over the last 70 pixels before its nearest edge. The alpha
            // stays just above 0 even at the border.
            paint.w = std::fmax(SmoothStep(0, 70, edge), 0.0001f);
            return paint;
        });
    painting.Write(file, (std::string("\\hud\\LevelMaps\\") + map.mLevel).c_str());
    std::vector<BlueprintAttributeData> attributes = {BlueprintAttributeData::Float("Left", map.mLeft),
                                                      BlueprintAttributeData::Float("Top", map.mTop),
                                                      BlueprintAttributeData::Float("Right", map.mRight),
                                                      BlueprintAttributeData::Float("Bottom", map.mBottom)};
    for (u32 i = 0; i < map.mNames.mCount; ++i)
    {
        // The third name becomes Name2, Name2X and Name2Z; whoever reads the blueprint must build
        // the keys the same way.
        const std::string label = "Name" + std::to_string(i);
        attributes.push_back(BlueprintAttributeData::Hash(label.c_str(), HashName(map.mNames[i].mText)));
        attributes.push_back(BlueprintAttributeData::Float((label + "X").c_str(), map.mNames[i].mEast));
        attributes.push_back(BlueprintAttributeData::Float((label + "Z").c_str(), map.mNames[i].mNorth));
    }
    data.AddBlueprint("LevelMaps", {HashName(map.mLevel), 0, attributes});
}
}
