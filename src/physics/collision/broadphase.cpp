/*
 * Hashes bodies' bounds into buckets of cells, each bucket a linked chain through one entry array.
 * Insertion copies the bounds once for each covered cell and links the copy in at the head; a box
 * over more than 16 cells goes to one list instead. As ranks ascend, the newest entries rank
 * highest, so a query can start there and stop at the first rank that is too low.
 */
#include "physics/collision/broadphase.h"

#include "core/console/print.h"

#include <algorithm>

namespace Kovra
{
/// Cells are 8 metres wide, and one has its middle at the origin: things that stand at height 0 lie in one layer.
static Mask4 GetCell(Float4 place)
{
    constexpr f32 kCellsPerMetre = 0.125f, kFurthest = 1e8f;
    // The limits keep the conversion within an i32.
    const Float4 shifted = Min4(Max4(place * kCellsPerMetre + 0.5f, Splat4(-kFurthest)), Splat4(kFurthest));
    const Mask4 whole = __builtin_convertvector(shifted, Mask4);
    // For -5 metres, shifted is -0.125, which converts to 0; 0 is greater, so the mask takes it to
    // cell -1.
    return whole + (shifted < __builtin_convertvector(whole, Float4)); // down, not towards 0: a mask is -1
}

BroadphaseGrid::Cells BroadphaseGrid::GetCells(const Bounds &box)
{
    const Float4 min = GetMin(box), max = GetMax(box), width = max - min;
    if (GetMaskBits((width >= 0) & (width <= kWidest)) != 15) // not a number isn't either
    {
        return {};
    }
    const Mask4 first = GetCell(min), last = GetCell(max), count = last - first + 1;
    return {{first[0], first[1], first[2]}, {last[0], last[1], last[2]}, u32(count[0]) * u32(count[1]) * u32(count[2])};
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
            ConsolePrint(u"Physics: a body wider than %d metres collides with nothing", i32(kWidest));
        }
        return;
    }
    Entry entry{GetMin(bounds), GetMax(bounds), body, rank};
    if (cells.mCount > kMostCells)
    {
        mLarge.GrowAndAppend(entry);
        return;
    }
    const u32 first = mEntries.GetCount();
    const auto store = [&](u32 hash, u32 firsts)
    {
        u32 &bucket = mBuckets[hash % kBuckets];
        entry.mHash = hash;
        entry.mFirsts = firsts;
        entry.mNext = bucket;
        // The count after appending is the new entry's number, counted from 1. Without memory the
        // bucket keeps its old head, and the chain stays whole.
        if (mEntries.GrowAndAppend(entry))
        {
            bucket = mEntries.GetCount();
        }
    };
    cells.VisitAll(store);
    if (mEntries.GetCount() > first)
    {
        mCelled.GrowAndAppend(first);
    }
}
}
