#pragma once

#include "core/memory/container_allocator.h"

namespace Kovra
{
/// A hash table by a 32-bit key: a name's hash, an id. The number of buckets is fixed and must be a power of two, best
/// about the expected number of entries. The first insertion allocates them.
///
///     for (auto &entry : mMaterials)
///     {
///         Use(entry.mKey, entry.mValue);
///     }
///
/// A walk may remove its current entry, but no other.
template <class V>
class HashTable
{
public:
    struct Node
    {
        Node *mNext;
        u32 mKey;
        V mValue;
    };

    class Iterator;
    struct End
    {
    };

    explicit constexpr HashTable(u32 bucketCount = 16, ContainerAllocator *allocator = nullptr)
        : mAllocator(allocator), mBucketCount(bucketCount)
    {
    }
    ~HashTable() { DestroyHashTable(); }
    HashTable(const HashTable &) = delete;
    HashTable &operator=(const HashTable &) = delete;

    /// Returns the stored value. Returns null and changes nothing if the key exists or if out of memory.
    V *InsertHashEntry(u32 key, V value);

    /// Returns null if there is no such entry.
    V *FindHashEntry(u32 key) const;

    /// Returns false if there is no such entry.
    bool RemoveHashEntry(u32 key);

    /// Removes all entries but keeps the buckets.
    void ClearHashTable();

    /// Removes all entries and frees all memory.
    void DestroyHashTable();

    /// Deletes the objects that the values point to, then destroys the table.
    void DeleteHashTableValues();

    u32 GetCount() const { return mCount; }
    bool IsEmpty() const { return mCount == 0; }

    /// Bucket by bucket, the newest entry of each first.
    Iterator begin() const { return Iterator(*this); }
    End end() const { return {}; }

private:
    Node *&GetBucket(u32 key) const { return mBuckets[key & (mBucketCount - 1)]; }

    ContainerAllocator *mAllocator;
    Node **mBuckets = nullptr;
    u32 mBucketCount;
    u32 mCount = 0;
};

template <class V>
class HashTable<V>::Iterator
{
public:
    explicit Iterator(const HashTable &table) : mTable(&table), mBucket(table.mBuckets ? 0 : table.mBucketCount)
    {
        ++*this;
    }

    Node &operator*() const { return *mNode; }
    Node *operator->() const { return mNode; }
    bool operator==(End) const { return mNode == nullptr; }

    Iterator &operator++()
    {
        while (!mNext && mBucket < mTable->mBucketCount)
        {
            mNext = mTable->mBuckets[mBucket++];
        }
        mNode = mNext;
        mNext = mNode ? mNode->mNext : nullptr;
        return *this;
    }

private:
    const HashTable *mTable;
    u32 mBucket; // the next one to look into
    Node *mNode = nullptr;
    Node *mNext = nullptr; // read ahead, since the current entry may be removed
};

template <class V>
V *HashTable<V>::InsertHashEntry(u32 key, V value)
{
    if (!mBuckets)
    {
        mBuckets = AllocateContainerArray<Node *>(mAllocator, mBucketCount);
        if (!mBuckets)
        {
            return nullptr;
        }
        __builtin_memset(mBuckets, 0, sizeof(Node *) * mBucketCount);
    }
    if (FindHashEntry(key))
    {
        return nullptr;
    }
    Node *&bucket = GetBucket(key);
    Node *node = MakeContainerNode<Node>(mAllocator, bucket, key, std::move(value));
    if (!node)
    {
        return nullptr;
    }
    bucket = node;
    ++mCount;
    return &node->mValue;
}

template <class V>
V *HashTable<V>::FindHashEntry(u32 key) const
{
    for (Node *node = mBuckets ? GetBucket(key) : nullptr; node; node = node->mNext)
    {
        if (node->mKey == key)
        {
            return &node->mValue;
        }
    }
    return nullptr;
}

template <class V>
bool HashTable<V>::RemoveHashEntry(u32 key)
{
    if (!mBuckets)
    {
        return false;
    }
    for (Node **link = &GetBucket(key); *link; link = &(*link)->mNext)
    {
        Node *node = *link;
        if (node->mKey == key)
        {
            *link = node->mNext;
            --mCount;
            DeleteContainerNode(mAllocator, node);
            return true;
        }
    }
    return false;
}

template <class V>
void HashTable<V>::ClearHashTable()
{
    for (u32 i = 0; i < mBucketCount && mCount != 0; ++i)
    {
        while (Node *node = mBuckets[i])
        {
            mBuckets[i] = node->mNext;
            --mCount;
            DeleteContainerNode(mAllocator, node);
        }
    }
}

template <class V>
void HashTable<V>::DestroyHashTable()
{
    ClearHashTable();
    if (mBuckets)
    {
        FreeContainerArray(mAllocator, mBuckets);
        mBuckets = nullptr;
    }
}

template <class V>
void HashTable<V>::DeleteHashTableValues()
{
    for (u32 i = 0; i < mBucketCount && mCount != 0; ++i)
    {
        // An object's destructor may remove entries, including its own.
        while (Node *node = mBuckets[i])
        {
            const V object = node->mValue;
            RemoveHashEntry(node->mKey);
            delete object;
        }
    }
    DestroyHashTable();
}
}
