#include "physics/collision/broadphase.h"

#include "core/console/print.h"
#include "core/maths/scalar.h"

#include <algorithm>

namespace Kovra
{
/// Cells are 8 metres wide, and one has its middle at the origin: things that stand at height 0 lie in one layer.
static i32 GetCell(f32 coordinate)
{
    constexpr f32 kCellsPerMetre = 0.125f, kFurthest = 1e8f;
    const f32 shifted = ClampValue(coordinate * kCellsPerMetre + 0.5f, -kFurthest, kFurthest);
    return i32(shifted) - (shifted < f32(i32(shifted)));
}

BroadphaseGrid::Cells BroadphaseGrid::GetCells(const Bounds &box)
{
    Cells cells{{}, {}, 1};
    for (u32 axis = 0; axis < 3; ++axis)
    {
        const f32 width = box[axis].mMax - box[axis].mMin;
        if (!(width >= 0 && width <= kWidest)) // not a number isn't either
        {
            return {};
        }
        cells.mFirst[axis] = GetCell(box[axis].mMin);
        cells.mLast[axis] = GetCell(box[axis].mMax);
        cells.mCount *= u32(cells.mLast[axis] - cells.mFirst[axis] + 1);
    }
    return cells;
}

void BroadphaseGrid::ResetGrid()
{
    std::fill_n(mBuckets, kBuckets, kEnd);
    mEntries.TruncateArray(0);
    mCelled.TruncateArray(0);
    mLarge.TruncateArray(0);
}

void BroadphaseGrid::GridInsert(PhysicsBody *body, const Bounds &bounds, u32 rank)
{
    const Cells cells = GetCells(bounds);
    if (cells.mCount == 0)
    {
        static bool sIsReported = false;
        if (!std::exchange(sIsReported, true))
        {
            ConsolePrint(u"Physics: a body that is wider than %d metres meets no other", i32(kWidest));
        }
        return;
    }
    Entry entry{GetMin(bounds), GetMax(bounds), body, rank};
    if (cells.mCount > kMostCells)
    {
        mLarge.GrowAndAppend(entry);
        return;
    }
    mCelled.GrowAndAppend(entry);
    const auto store = [&](u32 hash, u32 firsts)
    {
        u32 &bucket = mBuckets[hash % kBuckets];
        entry.mHash = hash;
        entry.mFirsts = firsts;
        entry.mNext = bucket;
        if (mEntries.GrowAndAppend(entry))
        {
            bucket = mEntries.GetCount();
        }
    };
    cells.VisitAll(store);
}
}
