#pragma once

#include "core/containers/dynamic_array.h"
#include "core/containers/resize_array.h"
#include "core/memory/block_pool.h"
#include "physics/body_id.h"

namespace Kovra
{
/// Data that is kept for pairs of bodies from step to step, as long as they are near each other. Records don't move in
/// memory. One thread at a time.
template <class Data>
class PairTable
{
public:
    PairTable() = default;
    ~PairTable() { FreeAllPairs(); }
    PairTable(const PairTable &) = delete;
    PairTable &operator=(const PairTable &) = delete;

    /// Finds or adds a pair, whose order doesn't matter, and marks it as seen in this step. Returns null if out of
    /// memory.
    Data *FindOrAddPair(BodyId a, BodyId b, u32 step, bool &outIsNew);

    /// Removes the pairs that weren't seen in this step.
    void RemoveStalePairs(u32 step)
    {
        RemovePairs([step](const Pair &pair) { return pair.mStep != step; });
    }
    void FreeAllPairs()
    {
        RemovePairs([](const Pair &) { return true; });
    }

    u32 GetCount() const { return mCount; }

private:
    struct Pair
    {
        Pair *mNext;
        BodyId mFirst, mSecond; // the lower one first
        u32 mStep;
        Data mData;
    };

    static u32 GetHash(BodyId first, BodyId second)
    {
        const u64 hash = (u64(u32(first)) << 32 | u32(second)) * 0x9e3779b97f4a7c15u;
        return u32(hash >> 32);
    }
    Pair *Find(BodyId first, BodyId second) const;
    bool Grow();
    template <class IsRemoved>
    void RemovePairs(IsRemoved &&isRemoved);

    DynamicArray<Pair *> mBuckets; // their number is a power of two
    BlockPool mPool{256, sizeof(Pair), PoolUse::OneThread};
    u32 mCount = 0;
};

template <class Data>
typename PairTable<Data>::Pair *PairTable<Data>::Find(BodyId first, BodyId second) const
{
    if (mBuckets.IsEmpty())
    {
        return nullptr;
    }
    Pair *pair = mBuckets[GetHash(first, second) & (mBuckets.GetCount() - 1)];
    while (pair && (pair->mFirst != first || pair->mSecond != second))
    {
        pair = pair->mNext;
    }
    return pair;
}

template <class Data>
Data *PairTable<Data>::FindOrAddPair(BodyId a, BodyId b, u32 step, bool &outIsNew)
{
    const BodyId first = a < b ? a : b, second = a < b ? b : a;
    Pair *pair = Find(first, second);
    outIsNew = !pair;
    if (!pair)
    {
        if (mCount >= mBuckets.GetCount() && !Grow())
        {
            return nullptr;
        }
        void *memory = mPool.BlockPoolAllocate();
        if (!memory)
        {
            return nullptr;
        }
        Pair *&bucket = mBuckets[GetHash(first, second) & (mBuckets.GetCount() - 1)];
        pair = bucket = new (memory) Pair{bucket, first, second, step, {}};
        ++mCount;
    }
    pair->mStep = step;
    return &pair->mData;
}

template <class Data>
bool PairTable<Data>::Grow()
{
    const u32 size = mBuckets.IsEmpty() ? 64 : 2 * mBuckets.GetCount();
    DynamicArray<Pair *> buckets;
    if (!ResizeArray(buckets, size))
    {
        return false;
    }
    for (Pair *pair : mBuckets)
    {
        while (pair)
        {
            Pair *next = pair->mNext;
            Pair *&bucket = buckets[GetHash(pair->mFirst, pair->mSecond) & (size - 1)];
            pair->mNext = bucket;
            bucket = pair;
            pair = next;
        }
    }
    mBuckets = std::move(buckets);
    return true;
}

template <class Data>
template <class IsRemoved>
void PairTable<Data>::RemovePairs(IsRemoved &&isRemoved)
{
    for (Pair *&bucket : mBuckets)
    {
        for (Pair **link = &bucket; *link;)
        {
            Pair *pair = *link;
            if (!isRemoved(*pair))
            {
                link = &pair->mNext;
                continue;
            }
            *link = pair->mNext;
            pair->~Pair();
            mPool.BlockPoolFree(pair);
            --mCount;
        }
    }
}
}
