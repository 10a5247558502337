#pragma once

#include "core/containers/tree_core.h"
#include "core/memory/container_allocator.h"

namespace Kovra
{
/// An ordered map by 32-bit keys, ascending.
///
///     for (auto &entry : mTemplates)
///     {
///         Use(entry.mKey, entry.mValue);
///     }
///
/// Walks stay valid if entries are inserted or removed, including the current one.
template <class V>
class TreeMap
{
public:
    struct Node : TreeNode
    {
        Node(u32 key, V &&value) : TreeNode(key), mValue(std::move(value)) {}

        V mValue;
    };

    class Iterator
    {
    public:
        explicit Iterator(const TreeWalk &walk) : mWalk(walk) {}

        Node &operator*() const { return *static_cast<Node *>(mWalk.GetNode()); }
        Node *operator->() const { return static_cast<Node *>(mWalk.GetNode()); }
        bool IsAtEnd() const { return mWalk.GetNode() == nullptr; }
        Iterator &operator++()
        {
            mWalk.Next();
            return *this;
        }

    private:
        TreeWalk mWalk;
    };

    struct End
    {
        friend bool operator==(const Iterator &iterator, End) { return iterator.IsAtEnd(); }
    };

    /// Without balancing, the order of insertions determines the tree's shape.
    explicit constexpr TreeMap(ContainerAllocator *allocator = nullptr, bool isBalanced = true)
        : mAllocator(allocator), mTree(isBalanced)
    {
    }
    ~TreeMap() { ClearTreeMap(); }
    TreeMap(const TreeMap &) = delete;
    TreeMap &operator=(const TreeMap &) = delete;

    /// Returns the stored value. Returns null and changes nothing if the key exists or if out of memory.
    V *InsertTreeMapEntry(u32 key, V value)
    {
        const TreeCore::Place place = mTree.FindPlace(key);
        Node *node = *place.mLink ? nullptr : MakeContainerNode<Node>(mAllocator, key, std::move(value));
        if (!node)
        {
            return nullptr;
        }
        mTree.Link(place, node);
        return &node->mValue;
    }

    /// Returns null if there is no such entry.
    V *FindTreeMapEntry(u32 key) const
    {
        Node *node = FindTreeMapNode(key);
        return node ? &node->mValue : nullptr;
    }
    Node *FindTreeMapNode(u32 key) const { return static_cast<Node *>(mTree.Find(key)); }

    /// Returns false if there is no such entry.
    bool RemoveTreeMapEntry(u32 key)
    {
        TreeNode *node = mTree.Unlink(key);
        if (node)
        {
            DeleteContainerNode(mAllocator, static_cast<Node *>(node));
        }
        return node != nullptr;
    }

    void ClearTreeMap()
    {
        TreeNode *nodes = mTree.UnlinkAll();
        while (TreeNode *node = TreeCore::TakeNode(nodes))
        {
            DeleteContainerNode(mAllocator, static_cast<Node *>(node));
        }
    }

    u32 GetCount() const { return mTree.mCount; }
    bool IsEmpty() const { return mTree.mCount == 0; }
    Node *GetRoot() const { return static_cast<Node *>(mTree.mRoot); }

    Iterator begin() const { return Iterator(TreeWalk(mTree)); }
    End end() const { return {}; }

    /// Starts at the first key that isn't less than `key`.
    Iterator BeginTreeWalk(u32 key) const { return Iterator(TreeWalk(mTree, key)); }

private:
    ContainerAllocator *mAllocator;
    TreeCore mTree;
};
}
