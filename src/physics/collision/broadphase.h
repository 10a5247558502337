#pragma once

// Bodies sorted into the cells of a grid by their bounds, to find those near a box. A grid is filled, queried and
// emptied as a whole. It keeps its own copy of the bounds and never looks at a body, so any thread may query it, also
// while bodies move.

#include "core/containers/dynamic_array.h"
#include "core/maths/bounds.h"
#include "core/maths/float4.h"

namespace Kovra
{
struct PhysicsBody;

class BroadphaseGrid
{
public:
    /// Metres. Wider bodies aren't stored, and wider boxes meet nothing.
    static constexpr f32 kWidest = 257;

    /// Empties the grid and keeps its memory.
    void ResetGrid();

    /// rank: see QueryGrid. Bodies must be inserted in ascending order of rank.
    void GridInsert(PhysicsBody *body, const Bounds &bounds, u32 rank = 0);

    /// Calls visit(body) once for each body whose bounds meet the box and whose rank is at least leastRank. If each
    /// body queries for those that rank above it, every pair comes up once.
    template <class Visit>
    void QueryGrid(const Bounds &box, Visit &&visit, u32 leastRank = 0) const;

private:
    static constexpr u32 kBuckets = 511;
    static constexpr u32 kMostCells = 16; // boxes that cover more search the lists
    static constexpr u32 kEnd = 0;        // of a chain; entries are counted from 1

    /// The cells that a box covers, ends included.
    struct Cells
    {
        /// visit(hash, firsts): bit i of firsts tells that the cell is the box's first along axis i.
        template <class Visit>
        void VisitAll(Visit &&visit) const;

        i32 mFirst[3], mLast[3];
        u32 mCount; // 0 for a box that is refused
    };

    struct Entry
    {
        bool Meets(Float4 min, Float4 max) const { return GetMaskBits((mMin <= max) & (min <= mMax)) == 15; }

        Float4 mMin, mMax;
        PhysicsBody *mBody;
        u32 mRank;
        u32 mHash = 0; // of its cell
        u32 mFirsts = 0;
        u32 mNext = kEnd;
    };

    static Cells GetCells(const Bounds &box);
    static Float4 GetMin(const Bounds &box) { return Float4{box.x.mMin, box.y.mMin, box.z.mMin, 0}; }
    static Float4 GetMax(const Bounds &box) { return Float4{box.x.mMax, box.y.mMax, box.z.mMax, 0}; }

    u32 mBuckets[kBuckets] = {};
    DynamicArray<Entry> mEntries; // one for each cell of each body, the newest first in its chain
    DynamicArray<u32> mCelled;    // index of each body's first entry
    DynamicArray<Entry> mLarge;   // the bodies that cover too many cells
};

template <class Visit>
void BroadphaseGrid::Cells::VisitAll(Visit &&visit) const
{
    for (i32 x = mFirst[0]; x <= mLast[0]; ++x)
    {
        for (i32 y = mFirst[1]; y <= mLast[1]; ++y)
        {
            for (i32 z = mFirst[2]; z <= mLast[2]; ++z)
            {
                visit(7 * u32(x) + 503 * u32(y) + 24847 * u32(z),
                      u32(x == mFirst[0]) | u32(y == mFirst[1]) << 1 | u32(z == mFirst[2]) << 2);
            }
        }
    }
}

template <class Visit>
void BroadphaseGrid::QueryGrid(const Bounds &box, Visit &&visit, u32 leastRank) const
{
    if (mCelled.IsEmpty() && mLarge.IsEmpty())
    {
        return;
    }
    const Cells cells = GetCells(box);
    if (cells.mCount == 0)
    {
        return;
    }
    const Float4 min = GetMin(box), max = GetMax(box);
    const auto visitList = [&](u32 count, auto &&entryAt)
    {
        for (u32 i = count; i > 0 && entryAt(i - 1).mRank >= leastRank; --i)
        {
            if (const Entry &entry = entryAt(i - 1); entry.Meets(min, max))
            {
                visit(entry.mBody);
            }
        }
    };
    const auto visitCell = [&](u32 hash, u32 firsts)
    {
        for (u32 i = mBuckets[hash % kBuckets]; i != kEnd && mEntries[i - 1].mRank >= leastRank;)
        {
            // Among the cells that two boxes share, just one is the first of either box on each axis.
            const Entry &entry = mEntries[i - 1];
            if (entry.Meets(min, max) && entry.mHash == hash && (entry.mFirsts | firsts) == 7)
            {
                visit(entry.mBody);
            }
            i = entry.mNext;
        }
    };
    if (cells.mCount > kMostCells)
    {
        visitList(mCelled.GetCount(), [this](u32 i) -> const Entry & { return mEntries[mCelled[i]]; });
    }
    else
    {
        cells.VisitAll(visitCell);
    }
    visitList(mLarge.GetCount(), [this](u32 i) -> const Entry & { return mLarge[i]; });
}
}
