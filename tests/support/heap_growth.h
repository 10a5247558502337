#pragma once

#include "core/types.h"

#include <malloc.h>

#include <algorithm>
#include <limits>

namespace Kovra
{
/// Finds work that keeps memory: then the heap grows each time the work is done. Libraries and the graphics driver make
/// things once, at a time of their own, so one round proves nothing. A sanitizer has a heap of its own: always 0 there.
class HeapGrowth
{
public:
    /// After each round of the work.
    void EndRound()
    {
        const struct mallinfo2 heap = mallinfo2();
        const i64 kilobytes = static_cast<i64>((heap.uordblks + heap.hblkhd) / 1024);
        mLeast = mRounds++ > 0 ? std::min(mLeast, kilobytes - mKilobytes) : mLeast;
        mKilobytes = kilobytes;
    }

    /// Kilobytes that each round adds at least.
    i64 GetLeast() const { return mLeast; }

private:
    u32 mRounds = 0;
    i64 mKilobytes = 0;
    i64 mLeast = std::numeric_limits<i64>::max();
};
}
