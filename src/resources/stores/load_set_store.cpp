/*
 * Keeps values by key in hash buckets of sorted linked lists, which readers walk without a lock
 * while writers hold mLock. Adding a key again only sets the current load set's bit in its entry.
 * Once the last bit is cleared, the entry is unlinked and its value destroyed, but the node waits
 * in mLeft until the next removal, as a reader may still stand on it. Release stores publish
 * buckets and entries, and the readers' acquire loads pair with them.
 */
#include "resources/stores/load_set_store.h"

#include "core/memory/aligned.h"
#include "core/threads/main_thread.h"

#include <new>

namespace Kovra
{
LoadSetStoreBase::~LoadSetStoreBase()
{
    // This leaves the unlinked nodes in mLeft, so they are freed separately.
    RemoveSets(~0u);
    FreeLeftEntries();
    if (mBuckets)
    {
        RemoveLoadSetListener(*this);
        FreeHeap(mBuckets);
    }
}

/// The link that leads to the entry, or to the one before which it belongs.
LoadSetStoreBase::Link *LoadSetStoreBase::FindPlace(u32 key) const
{
    // With 256 buckets, keys 5, 261 and 517 share bucket 5. If only 5 and 517 are there, the place
    // for 261 is the link inside 5, which leads to 517. mBuckets must exist.
    Link *link = &mBuckets[key & (mBucketCount - 1)];
    for (Entry *entry; (entry = link->load(std::memory_order_acquire)) && entry->mKey < key;)
    {
        link = &entry->mNext;
    }
    return link;
}

void *LoadSetStoreBase::Find(u32 key) const
{
    const Link *buckets = mBuckets.load(std::memory_order_acquire);
    const Entry *entry = buckets ? buckets[key & (mBucketCount - 1)].load(std::memory_order_acquire) : nullptr;
    while (entry && entry->mKey < key)
    {
        entry = entry->mNext.load(std::memory_order_acquire);
    }
    return entry && entry->mKey == key ? entry->mValue.load(std::memory_order_acquire) : nullptr;
}

void *LoadSetStoreBase::Share(u32 key)
{
    ScopedLock lock(mLock);
    Entry *entry = mBuckets ? FindPlace(key)->load() : nullptr;
    if (!entry || entry->mKey != key)
    {
        return nullptr;
    }
    entry->mSets |= GetLoadSetBit();
    return entry->mValue;
}

void *LoadSetStoreBase::InsertOrShare(u32 key, void *value)
{
    ScopedLock lock(mLock);
    if (!mBuckets)
    {
        Link *buckets = static_cast<Link *>(AllocHeapArray(sizeof(Link), mBucketCount));
        if (!buckets)
        {
            return nullptr;
        }
        for (u32 bucket = 0; bucket < mBucketCount; ++bucket)
        {
            new (&buckets[bucket]) Link(nullptr);
        }
        mBuckets.store(buckets, std::memory_order_release);
        AddLoadSetListener(*this);
    }
    // Another thread may have added the key since the caller last looked. Share takes the lock
    // again, which a reentrant lock allows.
    if (void *earlier = Share(key))
    {
        return earlier;
    }
    void *memory = AllocHeap(sizeof(Entry));
    if (!memory)
    {
        return nullptr;
    }
    Link *link = FindPlace(key);
    // The entry knows its successor before the link leads to it, so a reader meets either the old
    // list or the complete new one.
    link->store(new (memory) Entry{link->load(), key, GetLoadSetBit(), value}, std::memory_order_release);
    ++mCount;
    return value;
}

void *LoadSetStoreBase::Insert(u32 key, void *value)
{
    void *kept = InsertOrShare(key, value);
    // Also true when memory ran out and kept is null.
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
    if (!Share(key))
    {
        Insert(key, value);
        return nullptr;
    }
    return FindPlace(key)->load()->mValue.exchange(value);
}

/// Readers have no lock. Those that met an entry on its way out are long done when the next load set goes.
void LoadSetStoreBase::FreeLeftEntries()
{
    while (mLeft)
    {
        FreeHeap(std::exchange(mLeft, mLeft->mNextLeaving));
    }
}

void LoadSetStoreBase::RemoveSets(u32 sets)
{
    CheckMainThread();
    Entry *leaving = nullptr;
    {
        ScopedLock lock(mLock);
        FreeLeftEntries();
        Link *buckets = mBuckets;
        for (u32 bucket = 0; buckets && bucket < mBucketCount; ++bucket)
        {
            for (Link *link = &buckets[bucket]; Entry *entry = link->load();)
            {
                // Bits 0101 become 0001 when set 2 goes, and the entry stays. When set 0 goes too,
                // it is unlinked.
                entry->mSets &= ~sets;
                if (entry->mSets != 0)
                {
                    link = &entry->mNext;
                    continue;
                }
                link->store(entry->mNext, std::memory_order_release); // its own link stays, for who stands on it
                entry->mNextLeaving = leaving;
                leaving = entry;
                --mCount;
            }
        }
        mLeft = leaving;
    }
    // Destructors may look for things in this store and in others.
    for (Entry *entry = leaving; entry; entry = entry->mNextLeaving)
    {
        mDestroy(entry->mValue);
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
