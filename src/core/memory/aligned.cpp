#include "core/memory/aligned.h"

#include <cstdlib>
#include <cstring>

namespace Kovra
{
static thread_local u32 sAllocationsUntilFailure = 0; // 0: none is to fail

static bool IsNextToFail()
{
    return sAllocationsUntilFailure != 0 && --sAllocationsUntilFailure == 0;
}

void FailAllocationAfter(u32 successes)
{
    sAllocationsUntilFailure = successes + 1;
}

void *AllocHeap(size_t size)
{
    return IsNextToFail() ? nullptr : std::malloc(size ? size : 1);
}

void *AllocHeapArray(size_t elementSize, size_t count)
{
    if (elementSize != 0 && count > 0xFFFFFFFEu / elementSize)
    {
        return nullptr;
    }
    return AllocHeap(elementSize * count);
}

void FreeHeap(void *block)
{
    std::free(block);
}

// The word before the block that is handed out holds the heap block's address.
void *AllocAligned(size_t size, size_t alignment)
{
    u8 *block = static_cast<u8 *>(AllocHeap(size + alignment + sizeof(void *)));
    if (!block)
    {
        return nullptr;
    }
    const size_t first = reinterpret_cast<size_t>(block) + sizeof(void *);
    u8 *aligned = reinterpret_cast<u8 *>((first + alignment - 1) & ~(alignment - 1));
    std::memcpy(aligned - sizeof(void *), &block, sizeof(void *));
    return aligned;
}

void *FreeAligned(void *block)
{
    if (block)
    {
        void *heapBlock;
        std::memcpy(&heapBlock, static_cast<u8 *>(block) - sizeof(void *), sizeof(void *));
        FreeHeap(heapBlock);
    }
    return block;
}

void FreeAlignedArray(AlignedArray &array)
{
    FreeAligned(array.mData);
    array = {};
}
}
