#pragma once

#include "core/containers/hash_table.h"

namespace Kovra
{
/// Objects by id, for tables whose objects run code during a walk, which may insert objects and remove any. The walk
/// skips removed objects; it may or may not include new ones.
///
///     for (Trigger *trigger : sTriggers)
///     {
///         trigger->Update();
///     }
template <class T>
class ObjectTable
{
    struct Entry
    {
        T *mObject;
        bool mIsRemoved; // erased when the last walk has ended
    };

public:
    struct End
    {
    };

    class Walk
    {
    public:
        explicit Walk(ObjectTable &table) : mTable(table), mPosition(table.mEntries)
        {
            ++mTable.mOpenWalks;
            SkipRemoved();
        }
        ~Walk()
        {
            if (--mTable.mOpenWalks == 0 && mTable.mHasRemovals)
            {
                mTable.PurgeDeletedHashNodes();
            }
        }
        Walk(const Walk &) = delete;
        Walk &operator=(const Walk &) = delete;

        T *operator*() const { return mPosition->mValue.mObject; }
        bool operator==(End) const { return mPosition == typename HashTable<Entry>::End(); }
        Walk &operator++()
        {
            ++mPosition;
            SkipRemoved();
            return *this;
        }

    private:
        void SkipRemoved()
        {
            while (!(*this == End()) && mPosition->mValue.mIsRemoved)
            {
                ++mPosition;
            }
        }

        ObjectTable &mTable;
        typename HashTable<Entry>::Iterator mPosition;
    };

    explicit constexpr ObjectTable(u32 bucketCount) : mEntries(bucketCount) {}

    /// Returns false if the id is taken or if out of memory.
    bool InsertHashTableEntry(u32 id, T *object)
    {
        Entry *entry = mEntries.FindHashEntry(id);
        if (entry && entry->mIsRemoved)
        {
            *entry = {object, false};
            return true;
        }
        return mEntries.InsertHashEntry(id, {object, false}) != nullptr;
    }

    /// Returns null if there is no such object.
    T *FindHashTableEntry(u32 id) const
    {
        const Entry *entry = mEntries.FindHashEntry(id);
        return entry && !entry->mIsRemoved ? entry->mObject : nullptr;
    }

    /// Returns false if the id doesn't belong to this object.
    bool RemoveHashTableEntry(u32 id, const T *object)
    {
        Entry *entry = mEntries.FindHashEntry(id);
        if (!entry || entry->mIsRemoved || entry->mObject != object)
        {
            return false;
        }
        if (mOpenWalks == 0)
        {
            return mEntries.RemoveHashEntry(id);
        }
        entry->mIsRemoved = true;
        mHasRemovals = true;
        return true;
    }

    /// Doesn't delete the objects.
    void EmptyHashTable()
    {
        if (mOpenWalks == 0)
        {
            mEntries.ClearHashTable();
            return;
        }
        for (auto &entry : mEntries)
        {
            entry.mValue.mIsRemoved = true;
        }
        mHasRemovals = true;
    }

    /// Includes objects that were removed during a walk until it ends.
    u32 GetCount() const { return mEntries.GetCount(); }

    // Constant tables can be walked, too: a walk changes nothing by itself.
    Walk begin() const { return Walk(const_cast<ObjectTable &>(*this)); }
    End end() const { return {}; }

private:
    void PurgeDeletedHashNodes()
    {
        mHasRemovals = false;
        for (auto &entry : mEntries)
        {
            if (entry.mValue.mIsRemoved)
            {
                mEntries.RemoveHashEntry(entry.mKey);
            }
        }
    }

    HashTable<Entry> mEntries;
    u32 mOpenWalks = 0;
    bool mHasRemovals = false; // to be erased after the last walk
};
}
