#pragma once

#include "core/memory/aligned.h"

#include <new>

namespace Kovra
{
inline constexpr i32 kNoIndex = -1;

/// Hands out the numbers 0 to size - 1, the last released first. Needs locking by the caller.
class IndexStack
{
public:
    /// Has size 0 if out of memory.
    explicit IndexStack(u32 size);
    ~IndexStack() { FreeHeap(mItems); }
    IndexStack(const IndexStack &) = delete;
    IndexStack &operator=(const IndexStack &) = delete;

    /// Returns kNoIndex if all numbers are in use.
    [[nodiscard]] i32 Take() { return mCount < mSize ? mItems[mCount++] : kNoIndex; }

    /// Ignores numbers that aren't in use.
    void Release(i32 index);

    bool IsTaken(i32 index) const { return static_cast<u32>(index) < mSize && mPlaces[index] < mCount; }

    /// Returns the GetCount() numbers in use. A release moves the last one into the gap.
    const i32 *GetTaken() const { return mItems; }
    u32 GetCount() const { return mCount; }
    u32 GetSize() const { return mSize; }

private:
    i32 *mItems;  // those before mCount are in use
    u32 *mPlaces; // the index of each number in mItems
    u32 mCount = 0;
    u32 mSize;
};

/// Records with an index and a fixed address. They are allocated in blocks, which are kept until the pool is emptied.
/// Needs locking by the caller.
///
///     for (auto item : mLights)
///     {
///         Use(item.mIndex, item.mRecord); // may free this one
///     }
template <class Record>
class IndexPool
{
    struct Block;

public:
    struct Item
    {
        i32 mIndex;
        Record &mRecord;
    };

    class Iterator
    {
    public:
        explicit Iterator(const Block *block) : mBlock(block), mRest(block ? block->mIndices.GetCount() : 0) { Skip(); }

        Item operator*() const
        {
            const i32 place = mBlock->mIndices.GetTaken()[mRest - 1];
            return {mBlock->mFirstIndex + place, mBlock->mRecords[place]};
        }
        bool operator==(const Iterator &other) const { return mBlock == other.mBlock; }
        Iterator &operator++()
        {
            --mRest;
            Skip();
            return *this;
        }

    private:
        void Skip()
        {
            while (mBlock && mRest == 0)
            {
                mBlock = mBlock->mNext;
                mRest = mBlock ? mBlock->mIndices.GetCount() : 0;
            }
        }

        const Block *mBlock;
        u32 mRest; // counts down from the last one in use
    };

    explicit constexpr IndexPool(u32 recordsPerBlock) : mRecordsPerBlock(recordsPerBlock) {}
    ~IndexPool() { FreePoolBlocks(); }
    IndexPool(const IndexPool &) = delete;
    IndexPool &operator=(const IndexPool &) = delete;

    /// Returns the index of a new record, or kNoIndex if out of memory.
    [[nodiscard]] i32 AcquirePoolIndex();

    /// Ignores an index that isn't in use.
    void FreePoolIndex(i32 index);

    /// Returns null for an index that isn't in use.
    Record *GetPoolItem(i32 index) const
    {
        const Block *block = FindBlock(index);
        return block ? &block->mRecords[index - block->mFirstIndex] : nullptr;
    }

    /// Frees all records and blocks.
    void FreePoolBlocks();

    Iterator begin() const { return Iterator(mFirst); }
    Iterator end() const { return Iterator(nullptr); }

private:
    struct Block
    {
        IndexStack mIndices;
        Record *mRecords;
        i32 mFirstIndex;
        Block *mNext;
        Block *mNextWithRoom;
    };

    /// Returns the block in which this index is in use.
    Block *FindBlock(i32 index) const;
    Block *AddBlock();
    bool MakeRoomInTable();

    Block *mFirst = nullptr;         // the newest
    Block *mFirstWithRoom = nullptr; // the one that got room last
    Block **mTable = nullptr;        // the oldest first
    u32 mTableSize = 0;
    u32 mBlockCount = 0;
    u32 mRecordsPerBlock;
};

template <class Record>
i32 IndexPool<Record>::AcquirePoolIndex()
{
    Block *block = mFirstWithRoom ? mFirstWithRoom : AddBlock();
    if (!block)
    {
        return kNoIndex;
    }
    const i32 place = block->mIndices.Take();
    new (&block->mRecords[place]) Record();
    if (block->mIndices.GetCount() == mRecordsPerBlock)
    {
        mFirstWithRoom = block->mNextWithRoom;
    }
    return block->mFirstIndex + place;
}

template <class Record>
void IndexPool<Record>::FreePoolIndex(i32 index)
{
    if (Block *block = FindBlock(index))
    {
        const i32 place = index - block->mFirstIndex;
        block->mRecords[place].~Record();
        if (block->mIndices.GetCount() == mRecordsPerBlock)
        {
            block->mNextWithRoom = mFirstWithRoom;
            mFirstWithRoom = block;
        }
        block->mIndices.Release(place);
    }
}

template <class Record>
void IndexPool<Record>::FreePoolBlocks()
{
    for (Item item : *this)
    {
        item.mRecord.~Record();
    }
    while (Block *block = mFirst)
    {
        mFirst = block->mNext;
        FreeHeap(block->mRecords);
        block->~Block();
        FreeHeap(block);
    }
    FreeHeap(mTable);
    mTable = nullptr;
    mFirstWithRoom = nullptr;
    mTableSize = mBlockCount = 0;
}

template <class Record>
typename IndexPool<Record>::Block *IndexPool<Record>::FindBlock(i32 index) const
{
    const u32 number = static_cast<u32>(index) / mRecordsPerBlock;
    Block *block = number < mBlockCount ? mTable[number] : nullptr;
    return block && block->mIndices.IsTaken(index - block->mFirstIndex) ? block : nullptr;
}

template <class Record>
bool IndexPool<Record>::MakeRoomInTable()
{
    if (mBlockCount < mTableSize)
    {
        return true;
    }
    const u32 size = mTableSize ? 2 * mTableSize : 8;
    auto **table = static_cast<Block **>(AllocHeapArray(sizeof(Block *), size));
    if (!table)
    {
        return false;
    }
    for (u32 i = 0; i < mBlockCount; ++i)
    {
        table[i] = mTable[i];
    }
    FreeHeap(mTable);
    mTable = table;
    mTableSize = size;
    return true;
}

template <class Record>
typename IndexPool<Record>::Block *IndexPool<Record>::AddBlock()
{
    void *memory = AllocHeap(sizeof(Block));
    void *records = AllocHeapArray(sizeof(Record), mRecordsPerBlock);
    if (memory && records && MakeRoomInTable())
    {
        const i32 firstIndex = static_cast<i32>(mBlockCount * mRecordsPerBlock);
        Block *block = new (memory)
            Block{IndexStack(mRecordsPerBlock), static_cast<Record *>(records), firstIndex, mFirst, nullptr};
        if (block->mIndices.GetSize() == mRecordsPerBlock)
        {
            mTable[mBlockCount++] = block;
            return mFirst = mFirstWithRoom = block;
        }
        block->~Block();
    }
    FreeHeap(records);
    FreeHeap(memory);
    return nullptr;
}
}
