#pragma once

#include "core/threads/lock.h"

namespace Kovra
{
/// Allocates blocks of any size from one block, which the owner provides and frees afterwards. Never takes other
/// memory. Thread-safe.
///
/// Free neighbours are merged, except small ones: those wait for a request of their size, and are merged when space
/// gets short. Freed blocks are sorted into bins by size only at the next request, so that memory which is freed and
/// allocated again at once isn't sorted at all.
///
/// Unused by the game, which allocates its memory by core/memory/aligned.h.
class PoolAllocator
{
public:
    PoolAllocator(void *block, u32 size);
    PoolAllocator(const PoolAllocator &) = delete;
    PoolAllocator &operator=(const PoolAllocator &) = delete;

    /// Returns a 16-byte aligned block, or null if no free one is large enough.
    [[nodiscard]] void *PoolAllocate(u32 size);

    /// Accepts null.
    void PoolFree(void *block);

private:
    static constexpr u32 kBinCount = 96;

    struct Chunk;

    /// Identifies a chunk by its offset in the block, or, below kBinCount, the bin that a list of chunks starts and
    /// ends with.
    using ChunkRef = u32;

    struct Links
    {
        ChunkRef mNext;
        ChunkRef mPrevious;
    };

    Chunk &Get(ChunkRef chunk) const;
    u32 GetSize(ChunkRef chunk) const;
    bool IsFree(ChunkRef chunk) const;
    Links &GetLinks(ChunkRef chunk);
    void LinkBefore(ChunkRef next, ChunkRef chunk);
    void Unlink(ChunkRef chunk);

    ChunkRef Take(u32 size);
    ChunkRef TakeFromFreed(u32 size);
    ChunkRef TakeFromBins(u32 size);
    ChunkRef TakeFromTop(u32 size);
    ChunkRef Split(ChunkRef chunk, u32 size);
    void PutIntoBin(ChunkRef chunk);
    void Release(ChunkRef chunk);
    void JoinSmallChunks();

    u8 *mFirstChunk;
    u32 mTotalSize = 0;
    ChunkRef mTop = 0;           // memory at the end of the block that was never allocated
    ChunkRef mLastRemainder = 0; // of a small request: the next one continues there
    ChunkRef mSmallChunks[9] = {};
    Links mBins[kBinCount];
    u32 mFilledBins[kBinCount / 32] = {}; // a bit each; may also be set for an empty bin
    bool mHasSmallChunks = false;
    ReentrantLock mLock;
};
}
