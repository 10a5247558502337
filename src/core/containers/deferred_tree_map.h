#pragma once

#include "core/containers/tree_map.h"

#include <type_traits>

namespace Kovra
{
/// A map for registries: code that runs for an entry during a walk may remove any entry. The walk then skips it, but it
/// stays in the map until the last walk has ended. Until then nothing can be inserted.
///
///     for (auto &entry : mMoves)
///     {
///         entry.mValue->Update(); // may call mMoves.RemoveDeferredTreeEntry
///     }
template <class V>
class DeferredTreeMap
{
public:
    using Node = typename TreeMap<V>::Node;
    struct End
    {
    };

    /// A walk in ascending order of keys. Entries aren't freed while it exists.
    class Snapshot
    {
    public:
        explicit Snapshot(DeferredTreeMap &map) : mMap(map), mPosition(map.mEntries.begin())
        {
            ++mMap.mOpenWalks;
            SkipRemoved();
        }
        ~Snapshot() { mMap.EndWalk(); }
        Snapshot(const Snapshot &) = delete;
        Snapshot &operator=(const Snapshot &) = delete;

        Node &operator*() const { return *mPosition; }
        Node *operator->() const { return &*mPosition; }
        bool operator==(End) const { return mPosition.IsAtEnd(); }
        Snapshot &operator++()
        {
            ++mPosition;
            SkipRemoved();
            return *this;
        }

    private:
        void SkipRemoved()
        {
            while (!mPosition.IsAtEnd() && mPosition->mIsRemoved)
            {
                ++mPosition;
            }
        }

        DeferredTreeMap &mMap;
        typename TreeMap<V>::Iterator mPosition;
    };

    constexpr DeferredTreeMap() = default;

    /// Returns the stored value. Returns null and changes nothing if the key exists, during a walk, or if out of
    /// memory.
    V *InsertDeferredTreeEntry(u32 key, V value)
    {
        return mOpenWalks ? nullptr : mEntries.InsertTreeMapEntry(key, std::move(value));
    }

    /// Returns false if there is no such entry.
    bool RemoveDeferredTreeEntry(u32 key);

    /// Deletes the object that the value points to and removes the entry. Returns false if there is none.
    bool DestroyTreeMapEntry(u32 key);

    /// Removes all entries. Doesn't delete the objects that they point to: see DestroyObjectVisitor.
    void ClearDeferredTreeMap();

    /// Returns null if neither this map nor, with searchParents, those above have the key.
    V *FindKeyInTreeChain(u32 key, bool searchParents = false) const;

    /// Calls function(key, value) for every entry, children before their parent in the tree. A function that returns a
    /// bool ends the visit with its first false, which is then the result.
    template <class Function>
    bool VisitDeferredTreeMap(Function &&function);

    /// Sets the map in which chained lookups continue. It must outlive this map.
    void SetParentMap(const DeferredTreeMap *parent) { mParent = parent; }

    u32 GetCount() const { return mEntries.GetCount(); }
    bool IsEmpty() const { return mEntries.IsEmpty(); }

    // Constant maps can be walked, too: a walk changes nothing by itself.
    Snapshot begin() const { return Snapshot(const_cast<DeferredTreeMap &>(*this)); }
    End end() const { return {}; }

private:
    void EndWalk();

    template <class Function>
    static bool VisitTreeNodes(TreeNode *node, Function &function);

    TreeMap<V> mEntries;
    const DeferredTreeMap *mParent = nullptr;
    u32 mOpenWalks = 0;
    bool mHasRemovals = false; // to be removed after the last walk
};

/// Deletes the objects of a map that owns them:
///
///     map.VisitDeferredTreeMap(DestroyObjectVisitor<Move>);
///     map.ClearDeferredTreeMap();
template <class T>
void DestroyObjectVisitor(u32, T *&value)
{
    delete std::exchange(value, nullptr);
}

/// Finds out whether any of the objects is active. Stops at the first one:
///
///     AnyObjectActiveVisitor<Move> visitor;
///     map.VisitDeferredTreeMap(visitor);
///     if (visitor.mIsAnyActive) ...
template <class T>
struct AnyObjectActiveVisitor
{
    bool operator()(u32, T *&object)
    {
        mIsAnyActive = object && object->IsActive();
        return !mIsAnyActive;
    }

    bool mIsAnyActive = false;
};

template <class V>
bool DeferredTreeMap<V>::RemoveDeferredTreeEntry(u32 key)
{
    if (mOpenWalks == 0)
    {
        return mEntries.RemoveTreeMapEntry(key);
    }
    Node *node = mEntries.FindTreeMapNode(key);
    if (node)
    {
        node->mIsRemoved = true;
        mHasRemovals = true;
    }
    return node != nullptr;
}

template <class V>
bool DeferredTreeMap<V>::DestroyTreeMapEntry(u32 key)
{
    V *value = mEntries.FindTreeMapEntry(key);
    if (!value || !*value)
    {
        return false;
    }
    // The object's destructor may look itself up here, or remove itself.
    delete std::exchange(*value, nullptr);
    RemoveDeferredTreeEntry(key);
    return true;
}

template <class V>
void DeferredTreeMap<V>::ClearDeferredTreeMap()
{
    if (mOpenWalks == 0)
    {
        mEntries.ClearTreeMap();
        return;
    }
    for (Node &node : mEntries)
    {
        node.mIsRemoved = true;
        mHasRemovals = true;
    }
}

template <class V>
V *DeferredTreeMap<V>::FindKeyInTreeChain(u32 key, bool searchParents) const
{
    for (const DeferredTreeMap *map = this; map; map = searchParents ? map->mParent : nullptr)
    {
        if (V *value = map->mEntries.FindTreeMapEntry(key))
        {
            return value;
        }
    }
    return nullptr;
}

template <class V>
template <class Function>
bool DeferredTreeMap<V>::VisitDeferredTreeMap(Function &&function)
{
    ++mOpenWalks;
    const bool isWhole = VisitTreeNodes(mEntries.GetRoot(), function);
    EndWalk();
    return isWhole;
}

template <class V>
template <class Function>
bool DeferredTreeMap<V>::VisitTreeNodes(TreeNode *node, Function &function)
{
    if (!node)
    {
        return true;
    }
    if (!VisitTreeNodes(node->mChildren[0], function) || !VisitTreeNodes(node->mChildren[1], function))
    {
        return false;
    }
    if (node->mIsRemoved)
    {
        return true;
    }
    V &value = static_cast<Node *>(node)->mValue;
    if constexpr (std::is_same_v<decltype(function(node->mKey, value)), bool>)
    {
        return function(node->mKey, value);
    }
    else
    {
        function(node->mKey, value);
        return true;
    }
}

template <class V>
void DeferredTreeMap<V>::EndWalk()
{
    if (--mOpenWalks != 0 || !mHasRemovals)
    {
        return;
    }
    mHasRemovals = false;
    for (Node &node : mEntries)
    {
        if (node.mIsRemoved)
        {
            mEntries.RemoveTreeMapEntry(node.mKey);
        }
    }
}
}
