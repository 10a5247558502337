#pragma once

#include "core/containers/hash_table.h"

namespace Kovra
{
/// Objects by id, for tables whose objects run code during a walk: it may insert objects and remove any. The walk
/// passes over those removed, and new ones may or may not be part of it.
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
        bool mIsRemoved; // goes when the last walk has ended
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

    /// False when an object has this id already, or there is no memory.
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

    /// Null when there is none.
    T *FindHashTableEntry(u32 id) const
    {
        const Entry *entry = mEntries.FindHashEntry(id);
        return entry && !entry->mIsRemoved ? entry->mObject : nullptr;
    }

    /// False when this id doesn't lead to this object.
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

    /// The objects belong to others.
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

    /// With those that were removed during a walk, until it ends.
    u32 GetCount() const { return mEntries.GetCount(); }

    // Also for constant tables: a walk changes nothing that it wasn't asked to.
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
    bool mHasRemovals = false; // to be carried out after the last walk
};
}
