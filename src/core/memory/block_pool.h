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

/// Many small records of one size, taken and given back in any order. They come from chunks of memory; a chunk is freed
/// with its last record. Containers can take their nodes from here.
class BlockPool final : public ContainerAllocator
{
public:
    BlockPool(u32 itemsPerChunk, u32 itemSize, PoolUse use = PoolUse::AnyThread);

    /// Frees all chunks, whatever is still in use.
    ~BlockPool();
    BlockPool(const BlockPool &) = delete;
    BlockPool &operator=(const BlockPool &) = delete;

    /// Null when there is no memory.
    [[nodiscard]] void *BlockPoolAllocate();

    /// Ignores what isn't from this pool.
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
    u32 mChunkShift;        // chunks stand on boundaries of 2^shift bytes, so that any address inside tells the start
    Chunk *mOpen = nullptr; // chunks with free items

    // All chunks, by where they start.
    Chunk *mFirstBucket = nullptr;
    Chunk **mBuckets = &mFirstBucket;
    u32 mBucketCount = 1;
    u32 mChunkCount = 0;

    ReentrantLock mLock;
};
}
