#pragma once

#include "core/memory/container_allocator.h"
#include "core/threads/lock.h"

namespace Kovra
{
enum class PoolUse : u8
{
    AnyThread,
    OneThread, // or under its owner's lock: twice as fast
};

/// Many small records of one size, allocated and freed in any order. They are carved from chunks of memory; a chunk is
/// freed with its last record. Containers can allocate their nodes here.
class BlockPool final : public ContainerAllocator
{
public:
    BlockPool(u32 itemsPerChunk, u32 itemSize, PoolUse use = PoolUse::AnyThread);

    /// Frees all chunks, even if records are still in use.
    ~BlockPool();
    BlockPool(const BlockPool &) = delete;
    BlockPool &operator=(const BlockPool &) = delete;

    /// Returns null if out of memory.
    [[nodiscard]] void *BlockPoolAllocate();

    /// Ignores pointers that aren't from this pool.
    void BlockPoolFree(void *item);

    void *AllocateNode(size_t size) override { return size <= mItemSize ? BlockPoolAllocate() : nullptr; }
    void FreeNode(void *node) override { BlockPoolFree(node); }
    void *AllocateArray(size_t elementSize, size_t count) override { return AllocHeapArray(elementSize, count); }
    void FreeArray(void *array) override { FreeHeap(array); }

private:
    struct Chunk;

    void *Take();
    void GiveBack(void *item);
    Chunk *AddChunk();
    void DropChunk(Chunk *chunk);
    void LinkOpen(Chunk *chunk);
    void UnlinkOpen(Chunk *chunk);
    Chunk **FindLink(const void *start);
    void GrowTable();

    const u32 mItemsPerChunk;
    const u32 mItemSize;
    const PoolUse mUse;
    u32 mChunkShift;        // chunks are aligned to 2^shift bytes, so that any address inside gives the start
    Chunk *mOpen = nullptr; // chunks with free items

    // All chunks, hashed by their start.
    Chunk *mFirstBucket = nullptr;
    Chunk **mBuckets = &mFirstBucket;
    u32 mBucketCount = 1;
    u32 mChunkCount = 0;

    ReentrantLock mLock;
};
}
