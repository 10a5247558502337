#pragma once

#include "core/types.h"

namespace Kovra
{
/// Ring buffer that keeps the newest kCapacity entries. Index 0 is the newest.
template <class T, u32 kCapacity>
class RecentRing
{
public:
    u32 GetCount() const { return mCount; }
    /// Returns null past the oldest.
    T *Find(u32 index) { return index < mCount ? &mEntries[(mNewest + index) % kCapacity] : nullptr; }
    T *FindOldest() { return Find(mCount - 1); }

    /// A full ring drops its oldest entry.
    void AddNewest(const T &entry)
    {
        mNewest = (mNewest + kCapacity - 1) % kCapacity;
        mEntries[mNewest] = entry;
        mCount += mCount < kCapacity;
    }
    void DropOldest() { mCount -= mCount > 0; }
    void Clear() { mCount = 0; }

private:
    T mEntries[kCapacity] = {};
    u32 mNewest = 0;
    u32 mCount = 0;
};
}
