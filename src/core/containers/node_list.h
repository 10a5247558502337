#pragma once

#include "core/memory/container_allocator.h"

namespace Kovra
{
/// A doubly linked list. A walk may remove its current node.
///
///     for (auto &node : mAttachments)
///     {
///         Use(node.mValue);
///     }
template <class V>
class NodeList
{
public:
    struct Node
    {
        Node *mNext;
        Node *mPrevious;
        V mValue;
    };

    class Iterator
    {
    public:
        explicit Iterator(Node *node) : mNode(node), mNext(node ? node->mNext : nullptr) {}

        Node &operator*() const { return *mNode; }
        bool operator==(const Iterator &other) const { return mNode == other.mNode; }
        Iterator &operator++() { return *this = Iterator(mNext); }

    private:
        Node *mNode;
        Node *mNext;
    };

    explicit constexpr NodeList(ContainerAllocator *allocator = nullptr) : mAllocator(allocator) {}
    ~NodeList() { ClearNodeList(); }
    NodeList(const NodeList &) = delete;
    NodeList &operator=(const NodeList &) = delete;

    // Return null if out of memory.
    Node *ListPushFront(V value) { return InsertListNode(mHead, std::move(value)); }
    Node *ListPushBack(V value) { return InsertListNode(nullptr, std::move(value)); }

    /// Inserts before the given node, or at the end if it is null.
    Node *InsertListNode(Node *next, V value);

    /// Returns false for null.
    bool RemoveListNode(Node *node);

    /// Removes the first node with this value. Returns false if there is none.
    bool RemoveListEntry(const V &value) { return RemoveListNode(FindListNode(value)); }

    /// Returns the first node with this value, or null.
    Node *FindListNode(const V &value) const;

    void ClearNodeList();

    Node *GetHead() const { return mHead; }
    Node *GetTail() const { return mTail; }
    u32 GetCount() const { return mCount; }
    bool IsEmpty() const { return mCount == 0; }

    Iterator begin() const { return Iterator(mHead); }
    Iterator end() const { return Iterator(nullptr); }

private:
    ContainerAllocator *mAllocator;
    Node *mHead = nullptr;
    Node *mTail = nullptr;
    u32 mCount = 0;
};

template <class V>
typename NodeList<V>::Node *NodeList<V>::InsertListNode(Node *next, V value)
{
    Node *previous = next ? next->mPrevious : mTail;
    Node *node = MakeContainerNode<Node>(mAllocator, next, previous, std::move(value));
    if (node)
    {
        (previous ? previous->mNext : mHead) = node;
        (next ? next->mPrevious : mTail) = node;
        ++mCount;
    }
    return node;
}

template <class V>
bool NodeList<V>::RemoveListNode(Node *node)
{
    if (!node)
    {
        return false;
    }
    (node->mPrevious ? node->mPrevious->mNext : mHead) = node->mNext;
    (node->mNext ? node->mNext->mPrevious : mTail) = node->mPrevious;
    --mCount;
    DeleteContainerNode(mAllocator, node);
    return true;
}

template <class V>
typename NodeList<V>::Node *NodeList<V>::FindListNode(const V &value) const
{
    Node *node = mHead;
    while (node && !(node->mValue == value))
    {
        node = node->mNext;
    }
    return node;
}

template <class V>
void NodeList<V>::ClearNodeList()
{
    while (mHead)
    {
        RemoveListNode(mHead);
    }
}
}
