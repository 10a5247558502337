#pragma once

#include "core/threads/lock.h"
#include "resources/loading/load_sets.h"

#include <atomic>
#include <utility>

namespace Kovra
{
/// The part of LoadSetStore that doesn't depend on the value type.
class LoadSetStoreBase : public LoadSetListener
{
public:
    LoadSetStoreBase(const LoadSetStoreBase &) = delete;
    LoadSetStoreBase &operator=(const LoadSetStoreBase &) = delete;

    /// Main thread.
    void ReleaseLoadSet(u32 set) override;
    /// Main thread. Deletes all values. Shut-down step.
    void ClearStore();

    u32 GetCount() const { return mCount; }

protected:
    struct Entry
    {
        std::atomic<Entry *> mNext;
        const u32 mKey;
        u32 mSets; // one bit for each load set that needs the value
        std::atomic<void *> mValue;
        Entry *mNextLeaving = nullptr;
    };
    using Link = std::atomic<Entry *>;

    LoadSetStoreBase(u32 bucketCount, void (*destroy)(void *)) : mDestroy(destroy), mBucketCount(bucketCount) {}
    ~LoadSetStoreBase();

    /// Doesn't lock, because jobs often look for the same values at the same time.
    void *Find(u32 key) const;
    /// Finds a value and marks it as needed by the current load set.
    void *Share(u32 key);
    void *Insert(u32 key, void *value);
    void *Replace(u32 key, void *value);

    Link *FindPlace(u32 key) const;
    void FreeLeftEntries();
    void *InsertOrShare(u32 key, void *value);
    void RemoveSets(u32 sets);

    mutable ReentrantLock mLock;
    void (*const mDestroy)(void *);
    const u32 mBucketCount;
    u32 mCount = 0;
    std::atomic<Link *> mBuckets = nullptr; // allocated with the first entry; each sorted by key
    Entry *mLeft = nullptr;                 // removed, but other threads may still be reading them
};

/// Resources by key that several load sets may share: models, sounds, texts. The first definition of a key stays, and
/// is released with the last load set that needs it. The store owns the values.
///
///     static LoadSetStore<Model> sModels;
///
///     if (!sModels.ShareStoreEntry(key)) // else another set has loaded it
///     {
///         Model *model = ReadModel(stream);
///         sModels.InsertStoreEntry(key, model);
///     }
///
/// Any thread may find and add values, so only add complete ones. Only the main thread removes them, so it may keep
/// pointers until it unloads a set.
template <class T>
class LoadSetStore final : public LoadSetStoreBase
{
public:
    /// bucketCount must be a power of two.
    explicit LoadSetStore(u32 bucketCount = 1024)
        : LoadSetStoreBase(bucketCount, [](void *value) { delete static_cast<T *>(value); })
    {
    }

    /// Returns null if there is none.
    T *FindStoreEntry(u32 key) const { return static_cast<T *>(Find(key)); }

    /// Finds a value and marks it as needed by the current load set. Returns null if there is none.
    T *ShareStoreEntry(u32 key) { return static_cast<T *>(Share(key)); }

    /// Takes ownership. Returns the value now in the store: this one, or an earlier one with the same key. Returns null
    /// if out of memory. A value that isn't stored is deleted.
    T *InsertStoreEntry(u32 key, T *value) { return static_cast<T *>(Insert(key, value)); }

    /// Main thread. Replaces a value by a newer version. Returns the old value, which the caller now owns, or null if
    /// there was none.
    T *ReplaceStoreEntry(u32 key, T *value) { return static_cast<T *>(Replace(key, value)); }

    /// Calls visit(key, value) until it returns false. Blocks other threads that add or share values.
    template <class Visit>
    void VisitStore(Visit &&visit) const
    {
        ScopedLock lock(mLock);
        const Link *buckets = mBuckets;
        for (u32 bucket = 0; buckets && bucket < mBucketCount; ++bucket)
        {
            for (const Entry *entry = buckets[bucket]; entry; entry = entry->mNext)
            {
                if (!visit(entry->mKey, *static_cast<T *>(entry->mValue.load())))
                {
                    return;
                }
            }
        }
    }
};
}
