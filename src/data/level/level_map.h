#pragma once

// The picture for the players' map page: the level from above, cut at chest height.

#include "data/level/plan.h"

namespace Kovra
{
class ChunkFileWriter;
class DataSet;

struct LevelMap
{
    struct Name
    {
        const char *mText;
        f32 mEast, mNorth;
    };

    const char *mLevel; // the name of its file
    Span<const Piece> mPieces;
    Span<const PlanTree> mTrees;
    f32 mLeft, mRight, mBottom, mTop; // metres; width to height must be 6 : 5
    /// Paints the land without buildings.
    Vector4 (*mPaintLand)(f32 x, f32 z) = nullptr;
    Span<const Name> mNames; // at most 8
    /// Paints the floors if they aren't all alike.
    Vector4 (*mPaintFloor)(f32 x, f32 z) = nullptr;
};

void AddLevelMap(DataSet &data, ChunkFileWriter &file, const LevelMap &map);
}
