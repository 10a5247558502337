/*
 * Hands out items of one size from aligned chunks. Take serves the first open chunk, reusing
 * returned items before untouched ones, and adds a chunk if none is open. GiveBack rounds an
 * item's address down to the start of its chunk and looks that up in a hash table. Between calls,
 * a chunk is in the open list exactly while it has a free item, and in the table until its last
 * item returns. In AnyThread pools, both run under mLock.
 */
#include "core/memory/block_pool.h"

#include <bit>
#include <cstring>

namespace Kovra
{
// Stands at the start of its memory, before the items.
struct alignas(16) BlockPool::Chunk
{
    Chunk *mNextOpen;
    Chunk *mPreviousOpen;
    Chunk *mNextInBucket;
    void *mFree;    // given back; each holds the address of the next
    u32 mUsed;      // items in use
    u32 mUntouched; // the place of the first item that was never taken
};

// Item sizes are rounded up to a multiple of 8, as 20 to 24, so that a returned item can hold an
// address.
BlockPool::BlockPool(u32 itemsPerChunk, u32 itemSize, PoolUse use)
    : mItemsPerChunk(itemsPerChunk), mItemSize((itemSize + 7) & ~7u), mUse(use)
{
    // The smallest power of two that holds a chunk: 2448 bytes give shift 12, because 2447 has 12
    // bits.
    mChunkShift = static_cast<u32>(std::bit_width(sizeof(Chunk) + static_cast<u64>(mItemsPerChunk) * mItemSize - 1));
}

BlockPool::~BlockPool()
{
    for (u32 i = 0; i < mBucketCount; ++i)
    {
        while (Chunk *chunk = mBuckets[i])
        {
            mBuckets[i] = chunk->mNextInBucket;
            FreeAligned(chunk);
        }
    }
    if (mBuckets != &mFirstBucket)
    {
        FreeHeap(mBuckets);
    }
}

void *BlockPool::BlockPoolAllocate()
{
    if (mUse == PoolUse::OneThread)
    {
        return Take();
    }
    ScopedLock lock(mLock);
    return Take();
}

void BlockPool::BlockPoolFree(void *item)
{
    if (mUse == PoolUse::OneThread)
    {
        GiveBack(item);
        return;
    }
    ScopedLock lock(mLock);
    GiveBack(item);
}

void *BlockPool::Take()
{
    Chunk *chunk = mOpen ? mOpen : AddChunk();
    if (!chunk)
    {
        return nullptr;
    }
    void *item = chunk->mFree;
    if (item)
    {
        std::memcpy(&chunk->mFree, item, sizeof(void *));
    }
    else
    {
        item = reinterpret_cast<u8 *>(chunk + 1) + static_cast<size_t>(chunk->mUntouched++) * mItemSize;
    }
    if (++chunk->mUsed == mItemsPerChunk)
    {
        UnlinkOpen(chunk);
    }
    return item;
}

void BlockPool::GiveBack(void *item)
{
    const u64 address = reinterpret_cast<u64>(item);
    // The lookup only compares addresses. It doesn't read the memory there, which may not belong
    // to the pool.
    Chunk *chunk = *FindLink(reinterpret_cast<void *>(address >> mChunkShift << mChunkShift));
    // For an address inside the header, the subtraction wraps round to a huge number, so one
    // comparison covers both ends.
    if (!chunk || address - reinterpret_cast<u64>(chunk + 1) >= static_cast<u64>(mItemsPerChunk) * mItemSize)
    {
        return;
    }
    std::memcpy(item, &chunk->mFree, sizeof(void *));
    chunk->mFree = item;
    // A full chunk isn't in the open list. It's linked even if it is now empty, because DropChunk
    // unlinks it.
    if (chunk->mUsed-- == mItemsPerChunk)
    {
        LinkOpen(chunk);
    }
    if (chunk->mUsed == 0)
    {
        DropChunk(chunk);
    }
}

BlockPool::Chunk *BlockPool::AddChunk()
{
    const size_t size = sizeof(Chunk) + static_cast<size_t>(mItemsPerChunk) * mItemSize;
    void *memory = AllocAligned(size, size_t{1} << mChunkShift);
    if (!memory)
    {
        return nullptr;
    }
    Chunk *chunk = new (memory) Chunk{};
    // The table grows before the chunk is entered, so that FindLink picks the bucket in the new
    // one. The second chunk takes it from 1 bucket to 4.
    if (++mChunkCount > mBucketCount)
    {
        GrowTable();
    }
    *FindLink(chunk) = chunk;
    LinkOpen(chunk);
    return chunk;
}

void BlockPool::DropChunk(Chunk *chunk)
{
    UnlinkOpen(chunk);
    *FindLink(chunk) = chunk->mNextInBucket;
    --mChunkCount;
    FreeAligned(chunk);
}

void BlockPool::LinkOpen(Chunk *chunk)
{
    chunk->mPreviousOpen = nullptr;
    chunk->mNextOpen = mOpen;
    if (mOpen)
    {
        mOpen->mPreviousOpen = chunk;
    }
    mOpen = chunk;
}

// Leaves the chunk's own links as they were: LinkOpen sets both again.
void BlockPool::UnlinkOpen(Chunk *chunk)
{
    (chunk->mPreviousOpen ? chunk->mPreviousOpen->mNextOpen : mOpen) = chunk->mNextOpen;
    if (chunk->mNextOpen)
    {
        chunk->mNextOpen->mPreviousOpen = chunk->mPreviousOpen;
    }
}

// Returns the link to the chunk that begins there, or the end of its bucket if there is none.
BlockPool::Chunk **BlockPool::FindLink(const void *start)
{
    // Chunks start at multiples of 2^shift, so the lower bits tell nothing. The mask needs a power
    // of two as the bucket count: 1, 4, 16 and so on.
    Chunk **link = &mBuckets[(reinterpret_cast<u64>(start) >> mChunkShift) & (mBucketCount - 1)];
    while (*link && *link != start)
    {
        link = &(*link)->mNextInBucket;
    }
    return link;
}

// If out of memory, the table stays as it is, and its chains get longer.
void BlockPool::GrowTable()
{
    const u32 oldCount = mBucketCount;
    Chunk **oldBuckets = mBuckets;
    Chunk **buckets = static_cast<Chunk **>(AllocHeapArray(sizeof(Chunk *), oldCount * 4));
    if (!buckets)
    {
        return;
    }
    std::memset(buckets, 0, sizeof(Chunk *) * oldCount * 4);
    mBuckets = buckets;
    mBucketCount = oldCount * 4;
    for (u32 i = 0; i < oldCount; ++i)
    {
        while (Chunk *chunk = oldBuckets[i])
        {
            oldBuckets[i] = chunk->mNextInBucket;
            // FindLink returns the end of the new bucket, so the chunk must not bring its old
            // successors along.
            chunk->mNextInBucket = nullptr;
            *FindLink(chunk) = chunk;
        }
    }
    if (oldBuckets != &mFirstBucket)
    {
        FreeHeap(oldBuckets);
    }
}
}
