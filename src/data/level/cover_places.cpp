#include "data/level/cover_places.h"

#include "data/level/fort_plan.h"
#include "entity/classes/nodes/node.h"
#include "entity/core/entity_record.h"

namespace Kovra
{
static constexpr EntityId kFirstId = 2410;

/// In the middle of both sides of each ruined wall.
static std::vector<CoverPlace> FindPlaces()
{
    constexpr f32 kFromWall = 0.4f; // metres, of his middle
    std::vector<CoverPlace> places;
    EntityId id = kFirstId;
    for (const Piece &piece : GetFortPieces())
    {
        const PlanBox &box = piece.mBox;
        if (piece.mShape != Shape::Ruin)
        {
            continue;
        }
        const f32 width = box.mEast - box.mWest, depth = box.mNorth - box.mSouth;
        const bool isAcross = width > depth; // it runs from west to east
        const Vector3 middle = At((box.mEast + box.mWest) / 2, (box.mNorth + box.mSouth) / 2, box.mBottom);
        for (const f32 side : {-1.0f, 1.0f})
        {
            const Vector3 facing = isAcross ? Vector3{0, 0, side} : Vector3{side, 0, 0};
            places.push_back({id++, middle + facing * ((isAcross ? depth : width) / 2 + kFromWall), facing});
        }
    }
    return places;
}

const std::vector<CoverPlace> &GetCoverPlaces()
{
    static const std::vector<CoverPlace> places = FindPlaces();
    return places;
}

void WriteCoverPlaces(Stream &file)
{
    for (const CoverPlace &cover : GetCoverPlaces())
    {
        OrientedNode node(cover.mNode);
        node.mPosition = cover.mPlace;
        node.SetRotation(QuaternionFromMatrix3(BasisFromDirection(kWorldUp, cover.mFacing)));
        WriteEntityChunk(node, 0, file);
    }
}
}
