#include "resources/stores/load_set_store.h"

#include "core/memory/aligned.h"
#include "core/threads/main_thread.h"

#include <cstring>
#include <new>

namespace Kovra
{
LoadSetStoreBase::~LoadSetStoreBase()
{
    RemoveSets(~0u);
    if (mBuckets)
    {
        RemoveLoadSetListener(*this);
        FreeHeap(mBuckets);
    }
}

/// The link that leads to the entry, or to the one before which it belongs.
LoadSetStoreBase::Entry **LoadSetStoreBase::FindPlace(u32 key) const
{
    Entry **link = &mBuckets[key & (mBucketCount - 1)];
    while (*link && (*link)->mKey < key)
    {
        link = &(*link)->mNext;
    }
    return link;
}

void *LoadSetStoreBase::Find(u32 key, u32 sets) const
{
    ScopedLock lock(mLock);
    Entry *entry = mBuckets ? *FindPlace(key) : nullptr;
    if (!entry || entry->mKey != key)
    {
        return nullptr;
    }
    entry->mSets |= sets;
    return entry->mValue;
}

void *LoadSetStoreBase::InsertOrShare(u32 key, void *value)
{
    ScopedLock lock(mLock);
    if (!mBuckets)
    {
        mBuckets = static_cast<Entry **>(AllocHeapArray(sizeof(Entry *), mBucketCount));
        if (!mBuckets)
        {
            return nullptr;
        }
        std::memset(mBuckets, 0, sizeof(Entry *) * mBucketCount);
        AddLoadSetListener(*this);
    }
    if (void *earlier = Find(key, GetLoadSetBit()))
    {
        return earlier;
    }
    void *memory = AllocHeap(sizeof(Entry));
    if (!memory)
    {
        return nullptr;
    }
    Entry **link = FindPlace(key);
    *link = new (memory) Entry{*link, key, GetLoadSetBit(), value};
    ++mCount;
    return value;
}

void *LoadSetStoreBase::Insert(u32 key, void *value)
{
    void *kept = InsertOrShare(key, value);
    if (kept != value)
    {
        mDestroy(value);
    }
    return kept;
}

void *LoadSetStoreBase::Replace(u32 key, void *value)
{
    CheckMainThread();
    ScopedLock lock(mLock);
    if (!Find(key, GetLoadSetBit()))
    {
        Insert(key, value);
        return nullptr;
    }
    return std::exchange((*FindPlace(key))->mValue, value);
}

void LoadSetStoreBase::RemoveSets(u32 sets)
{
    CheckMainThread();
    Entry *unused = nullptr;
    {
        ScopedLock lock(mLock);
        for (u32 bucket = 0; mBuckets && bucket < mBucketCount; ++bucket)
        {
            for (Entry **link = &mBuckets[bucket]; *link;)
            {
                Entry *entry = *link;
                entry->mSets &= ~sets;
                if (entry->mSets != 0)
                {
                    link = &entry->mNext;
                    continue;
                }
                *link = entry->mNext;
                entry->mNext = unused;
                unused = entry;
                --mCount;
            }
        }
    }
    // Destructors may look for things in this store and in others.
    while (unused)
    {
        Entry *entry = std::exchange(unused, unused->mNext);
        mDestroy(entry->mValue);
        FreeHeap(entry);
    }
}

void LoadSetStoreBase::ReleaseLoadSet(u32 set)
{
    RemoveSets(1u << (set & 31));
}

void LoadSetStoreBase::ClearStore()
{
    RemoveSets(~0u);
}
}
