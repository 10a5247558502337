#pragma once

#include "core/memory/aligned.h"

#include <new>
#include <utility>

namespace Kovra
{
/// Source of a container's memory other than the heap. It must outlive its containers. Each container gets one when it
/// is constructed; null means the heap.
class ContainerAllocator
{
public:
    /// Returns null if out of memory.
    [[nodiscard]] virtual void *AllocateNode(size_t size) = 0;
    virtual void FreeNode(void *node) = 0;

    [[nodiscard]] virtual void *AllocateArray(size_t elementSize, size_t count) = 0;
    virtual void FreeArray(void *array) = 0;

protected:
    ~ContainerAllocator() = default;
};

// Called by the containers themselves.

template <class Node, class... Arguments>
[[nodiscard]] Node *MakeContainerNode(ContainerAllocator *allocator, Arguments &&...arguments)
{
    static_assert(alignof(Node) <= 16);
    void *memory = allocator ? allocator->AllocateNode(sizeof(Node)) : AllocHeap(sizeof(Node));
    return memory ? new (memory) Node{std::forward<Arguments>(arguments)...} : nullptr;
}

template <class Node>
void DeleteContainerNode(ContainerAllocator *allocator, Node *node)
{
    node->~Node();
    allocator ? allocator->FreeNode(node) : FreeHeap(node);
}

template <class T>
[[nodiscard]] T *AllocateContainerArray(ContainerAllocator *allocator, u32 count)
{
    static_assert(alignof(T) <= 16);
    return static_cast<T *>(allocator ? allocator->AllocateArray(sizeof(T), count) : AllocHeapArray(sizeof(T), count));
}

inline void FreeContainerArray(ContainerAllocator *allocator, void *array)
{
    allocator ? allocator->FreeArray(array) : FreeHeap(array);
}
}
