#pragma once

#include "core/threads/lock.h"

namespace Kovra
{
/// Blocks of any size out of one block that its owner gives it and frees after it. It never takes other memory. Any
/// thread.
///
/// Free neighbours are joined, except small ones: those wait for a request of their size, and are joined when space
/// gets short. Freed blocks are sorted into bins by size when the next request looks for room, so that memory given
/// back and taken again at once isn't sorted at all.
///
/// The game doesn't use it: it takes its memory by core/memory/aligned.h.
class PoolAllocator
{
public:
    PoolAllocator(void *block, u32 size);
    PoolAllocator(const PoolAllocator &) = delete;
    PoolAllocator &operator=(const PoolAllocator &) = delete;

    /// On a 16-byte boundary. Null when no free piece is large enough.
    [[nodiscard]] void *PoolAllocate(u32 size);

    /// Null is fine.
    void PoolFree(void *block);

private:
    static constexpr u32 kBinCount = 96;

    struct Chunk;

    /// Tells a chunk by its place in the block, or, below kBinCount, the bin that a list of chunks starts and ends
    /// with.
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
    ChunkRef mTop = 0;           // what was never taken, at the end of the block
    ChunkRef mLastRemainder = 0; // of a small request: the next one continues there
    ChunkRef mSmallChunks[9] = {};
    Links mBins[kBinCount];
    u32 mFilledBins[kBinCount / 32] = {}; // a bit each; may be set for an empty one
    bool mHasSmallChunks = false;
    ReentrantLock mLock;
};
}
