#pragma once

// The picture on the players' map page: the level from above, cut at the height of a man's chest.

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
    f32 mLeft, mRight, mBottom, mTop; // metres; 6 : 5
    /// Where nothing is built.
    Vector4 (*mPaintLand)(f32 x, f32 z) = nullptr;
    Span<const Name> mNames; // at most 8
    /// Floors, where they aren't all alike.
    Vector4 (*mPaintFloor)(f32 x, f32 z) = nullptr;
};

void AddLevelMap(DataSet &data, ChunkFileWriter &file, const LevelMap &map);
}
