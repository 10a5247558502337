#pragma once

#include "core/types.h"

#include <malloc.h>

#include <algorithm>
#include <limits>

namespace Kovra
{
/// Finds memory leaks: the heap then grows in every round of the work. Libraries and the graphics driver also allocate
/// some things once, so a single round proves nothing. Always 0 under the sanitizers, which replace the heap.
class HeapGrowth
{
public:
    /// Call it after each round of the work.
    void EndRound()
    {
        const struct mallinfo2 heap = mallinfo2();
        const i64 kilobytes = static_cast<i64>((heap.uordblks + heap.hblkhd) / 1024);
        mLeast = mRounds++ > 0 ? std::min(mLeast, kilobytes - mKilobytes) : mLeast;
        mKilobytes = kilobytes;
    }

    /// Returns the smallest growth of a round, in kilobytes.
    i64 GetLeast() const { return mLeast; }

private:
    u32 mRounds = 0;
    i64 mKilobytes = 0;
    i64 mLeast = std::numeric_limits<i64>::max();
};
}
