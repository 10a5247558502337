#pragma once

#include "core/threads/lock.h"
#include "resources/loading/load_sets.h"

#include <atomic>
#include <utility>

namespace Kovra
{
/// What a LoadSetStore does for values of any type.
class LoadSetStoreBase : public LoadSetListener
{
public:
    LoadSetStoreBase(const LoadSetStoreBase &) = delete;
    LoadSetStoreBase &operator=(const LoadSetStoreBase &) = delete;

    /// Main thread.
    void ReleaseLoadSet(u32 set) override;
    /// Main thread. Deletes all values; a step of shut-down.
    void ClearStore();

    u32 GetCount() const { return mCount; }

protected:
    struct Entry
    {
        std::atomic<Entry *> mNext;
        const u32 mKey;
        u32 mSets; // a bit for each load set that needs the value
        std::atomic<void *> mValue;
        Entry *mNextLeaving = nullptr;
    };
    using Link = std::atomic<Entry *>;

    LoadSetStoreBase(u32 bucketCount, void (*destroy)(void *)) : mDestroy(destroy), mBucketCount(bucketCount) {}
    ~LoadSetStoreBase();

    /// Without the lock: jobs look for the same things at the same time.
    void *Find(u32 key) const;
    /// The current load set needs it too.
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
    std::atomic<Link *> mBuckets = nullptr; // taken with the first entry; each by ascending keys
    Entry *mLeft = nullptr;                 // taken out, but somebody may still be reading them
};

/// Things by key that several load sets may need: models, sounds, texts. The first definition of a key stays; the last
/// of its sets that is unloaded takes it along. The store owns the values.
///
///     static LoadSetStore<Model> sModels;
///
///     if (!sModels.ShareStoreEntry(key)) // else another set has loaded it
///     {
///         Model *model = ReadModel(stream);
///         sModels.InsertStoreEntry(key, model);
///     }
///
/// Any thread finds and adds, so add only what is complete. The main thread alone takes away: it may keep what it found
/// until it unloads a set.
template <class T>
class LoadSetStore final : public LoadSetStoreBase
{
public:
    /// A power of two.
    explicit LoadSetStore(u32 bucketCount = 1024)
        : LoadSetStoreBase(bucketCount, [](void *value) { delete static_cast<T *>(value); })
    {
    }

    /// Null when there is none.
    T *FindStoreEntry(u32 key) const { return static_cast<T *>(Find(key)); }

    /// The same, and the current load set needs it too.
    T *ShareStoreEntry(u32 key) { return static_cast<T *>(Share(key)); }

    /// Takes the value over. Returns what the store has from now on: this value, or the one that came first. Null when
    /// there is no memory. A value that isn't kept is deleted.
    T *InsertStoreEntry(u32 key, T *value) { return static_cast<T *>(Insert(key, value)); }

    /// Main thread. For newer versions of a thing: returns the value that was there, which is the caller's now. Null
    /// when there was none.
    T *ReplaceStoreEntry(u32 key, T *value) { return static_cast<T *>(Replace(key, value)); }

    /// Calls visit(key, value) until it returns false. Other threads wait meanwhile.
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
