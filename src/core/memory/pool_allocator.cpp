#include "core/memory/pool_allocator.h"

#include <bit>

namespace Kovra
{
// Chunks lie one after the other. The first word of a chunk belongs to the one before it, so that a chunk in use costs
// 4 bytes. Sizes are multiples of 16; bit 0 of a size tells that the chunk before is in use.
struct PoolAllocator::Chunk
{
    u32 mPreviousSize; // while the chunk before is free
    u32 mSizeAndFlag;
    Links mLinks; // while free; otherwise the user's memory starts here
};

static constexpr u32 kPreviousInUse = 1;
static constexpr u32 kSmallestChunk = 16;
static constexpr u32 kUserOffset = 8;
static constexpr u32 kFreedBin = 1;         // not yet sorted
static constexpr u32 kSmallChunkLimit = 80; // up to here chunks are kept as they are
static constexpr u32 kExactBinLimit = 256;  // below it each size has a bin of its own
static constexpr u32 kJoinThreshold = 0x20000;

static u32 GetBin(u32 size)
{
    if (size < kExactBinLimit)
    {
        return size / 8;
    }
    if (size >= 0x1000000)
    {
        return 95;
    }
    // Four bins for each doubling of the size.
    const u32 highestBit = static_cast<u32>(std::bit_width(size >> 8)) - 1;
    return 32 + 4 * highestBit + ((size >> (highestBit + 6)) & 3);
}

PoolAllocator::PoolAllocator(void *block, u32 size)
{
    for (u32 bin = 0; bin < kBinCount; ++bin)
    {
        mBins[bin] = {bin, bin};
    }
    const u32 skipped = static_cast<u32>(-(reinterpret_cast<u64>(block) + kUserOffset) & 15);
    mFirstChunk = static_cast<u8 *>(block) + skipped;
    if (block && size >= skipped + kSmallestChunk)
    {
        mTotalSize = (size - skipped) & ~15u;
        mTop = kBinCount;
        Get(mTop).mSizeAndFlag = mTotalSize | kPreviousInUse;
    }
}

void *PoolAllocator::PoolAllocate(u32 size)
{
    if (size >= mTotalSize)
    {
        return nullptr;
    }
    // 4 bytes for the chunk's size, and on to the next boundary.
    const u32 chunkSize = (size + 19) & ~15u;
    ScopedLock lock(mLock);
    const ChunkRef chunk = Take(chunkSize);
    return chunk ? &Get(chunk).mLinks : nullptr;
}

void PoolAllocator::PoolFree(void *block)
{
    if (!block)
    {
        return;
    }
    ScopedLock lock(mLock);
    const ChunkRef chunk = kBinCount + static_cast<u32>(static_cast<u8 *>(block) - kUserOffset - mFirstChunk);
    const u32 size = GetSize(chunk);
    if (size <= kSmallChunkLimit)
    {
        ChunkRef &first = mSmallChunks[size / 8 - 2];
        Get(chunk).mLinks.mNext = first;
        first = chunk;
        mHasSmallChunks = true;
    }
    else
    {
        Release(chunk);
    }
}

PoolAllocator::Chunk &PoolAllocator::Get(ChunkRef chunk) const
{
    return *reinterpret_cast<Chunk *>(mFirstChunk + (chunk - kBinCount));
}

u32 PoolAllocator::GetSize(ChunkRef chunk) const
{
    return Get(chunk).mSizeAndFlag & ~15u;
}

bool PoolAllocator::IsFree(ChunkRef chunk) const
{
    return !(Get(chunk + GetSize(chunk)).mSizeAndFlag & kPreviousInUse);
}

PoolAllocator::Links &PoolAllocator::GetLinks(ChunkRef chunk)
{
    return chunk < kBinCount ? mBins[chunk] : Get(chunk).mLinks;
}

void PoolAllocator::LinkBefore(ChunkRef next, ChunkRef chunk)
{
    const ChunkRef previous = GetLinks(next).mPrevious;
    GetLinks(chunk) = {next, previous};
    GetLinks(previous).mNext = chunk;
    GetLinks(next).mPrevious = chunk;
}

void PoolAllocator::Unlink(ChunkRef chunk)
{
    const Links links = GetLinks(chunk);
    GetLinks(links.mPrevious).mNext = links.mNext;
    GetLinks(links.mNext).mPrevious = links.mPrevious;
}

// Returns 0 if there is no room.
PoolAllocator::ChunkRef PoolAllocator::Take(u32 size)
{
    if (size <= kSmallChunkLimit)
    {
        ChunkRef &first = mSmallChunks[size / 8 - 2];
        if (const ChunkRef chunk = first)
        {
            first = Get(chunk).mLinks.mNext;
            return chunk;
        }
    }
    if (size < kExactBinLimit)
    {
        const u32 bin = GetBin(size);
        if (mBins[bin].mPrevious != bin)
        {
            return Split(mBins[bin].mPrevious, size);
        }
    }
    else if (mHasSmallChunks)
    {
        JoinSmallChunks();
    }

    ChunkRef chunk = TakeFromFreed(size);
    chunk = chunk ? chunk : TakeFromBins(size);
    chunk = chunk ? chunk : TakeFromTop(size);
    if (!chunk && mHasSmallChunks)
    {
        JoinSmallChunks();
        return Take(size);
    }
    return chunk;
}

// Sorts the freed chunks until one fits exactly.
PoolAllocator::ChunkRef PoolAllocator::TakeFromFreed(u32 size)
{
    while (mBins[kFreedBin].mPrevious != kFreedBin)
    {
        const ChunkRef chunk = mBins[kFreedBin].mPrevious;
        const u32 chunkSize = GetSize(chunk);
        const bool isOnlyRemainder = chunk == mLastRemainder && mBins[kFreedBin].mNext == chunk;
        if (chunkSize == size || (size < kExactBinLimit && isOnlyRemainder && chunkSize > size + kSmallestChunk))
        {
            return Split(chunk, size);
        }
        Unlink(chunk);
        PutIntoBin(chunk);
    }
    return 0;
}

// Takes the smallest chunk that is large enough.
PoolAllocator::ChunkRef PoolAllocator::TakeFromBins(u32 size)
{
    u32 bin = GetBin(size);
    while (bin < kBinCount)
    {
        const u32 filled = mFilledBins[bin / 32] >> (bin % 32);
        if (filled == 0)
        {
            bin = (bin / 32 + 1) * 32;
            continue;
        }
        bin += static_cast<u32>(std::countr_zero(filled));
        for (ChunkRef chunk = mBins[bin].mNext; chunk != bin; chunk = GetLinks(chunk).mNext)
        {
            if (GetSize(chunk) >= size)
            {
                return Split(chunk, size);
            }
        }
        if (mBins[bin].mNext == bin)
        {
            mFilledBins[bin / 32] &= ~(1u << (bin % 32));
        }
        ++bin;
    }
    return 0;
}

PoolAllocator::ChunkRef PoolAllocator::TakeFromTop(u32 size)
{
    const u32 topSize = GetSize(mTop);
    if (topSize < size + kSmallestChunk)
    {
        return 0;
    }
    const ChunkRef chunk = mTop;
    mTop += size;
    Get(chunk).mSizeAndFlag = size | kPreviousInUse;
    Get(mTop).mSizeAndFlag = (topSize - size) | kPreviousInUse;
    return chunk;
}

// Takes a free chunk out of its list and frees again what the request doesn't need of it.
PoolAllocator::ChunkRef PoolAllocator::Split(ChunkRef chunk, u32 size)
{
    Unlink(chunk);
    const u32 rest = GetSize(chunk) - size;
    if (rest == 0)
    {
        Get(chunk + size).mSizeAndFlag |= kPreviousInUse;
        return chunk;
    }
    const ChunkRef remainder = chunk + size;
    Get(chunk).mSizeAndFlag = size | kPreviousInUse;
    Get(remainder).mSizeAndFlag = rest | kPreviousInUse;
    Get(remainder + rest).mPreviousSize = rest;
    LinkBefore(mBins[kFreedBin].mNext, remainder);
    if (size < kExactBinLimit)
    {
        mLastRemainder = remainder;
    }
    return chunk;
}

void PoolAllocator::PutIntoBin(ChunkRef chunk)
{
    const u32 size = GetSize(chunk);
    const u32 bin = GetBin(size);
    ChunkRef next = mBins[bin].mNext;
    while (next != bin && GetSize(next) < size)
    {
        next = GetLinks(next).mNext;
    }
    LinkBefore(next, chunk);
    mFilledBins[bin / 32] |= 1u << (bin % 32);
}

// Joins a chunk with free neighbours. Two free chunks never lie side by side, so the outcome's neighbours are in use.
void PoolAllocator::Release(ChunkRef chunk)
{
    u32 size = GetSize(chunk);
    if (!(Get(chunk).mSizeAndFlag & kPreviousInUse))
    {
        const u32 previousSize = Get(chunk).mPreviousSize;
        chunk -= previousSize;
        size += previousSize;
        Unlink(chunk);
    }
    const ChunkRef next = chunk + size;
    if (next == mTop)
    {
        size += GetSize(mTop);
        mTop = chunk;
        Get(chunk).mSizeAndFlag = size | kPreviousInUse;
    }
    else
    {
        if (IsFree(next))
        {
            size += GetSize(next);
            Unlink(next);
        }
        Get(chunk).mSizeAndFlag = size | kPreviousInUse;
        Get(chunk + size).mPreviousSize = size;
        Get(chunk + size).mSizeAndFlag &= ~kPreviousInUse;
        LinkBefore(mBins[kFreedBin].mNext, chunk);
    }
    if (size >= kJoinThreshold && mHasSmallChunks)
    {
        JoinSmallChunks();
    }
}

void PoolAllocator::JoinSmallChunks()
{
    mHasSmallChunks = false;
    for (ChunkRef &first : mSmallChunks)
    {
        while (const ChunkRef chunk = first)
        {
            first = Get(chunk).mLinks.mNext;
            Release(chunk);
        }
    }
}
}
