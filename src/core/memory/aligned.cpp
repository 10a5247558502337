/*
 * Wraps malloc and posix_memalign, and can make one chosen allocation of the calling thread fail.
 */
#include "core/memory/aligned.h"

#include <cstdlib>

namespace Kovra
{
static thread_local u32 sAllocationsUntilFailure = 0; // 0: none is to fail

static bool IsNextToFail()
{
    // FailAllocationAfter(2) sets 3: two calls count down to 1 and succeed, the third reaches 0
    // and fails, and later ones succeed again.
    return sAllocationsUntilFailure != 0 && --sAllocationsUntilFailure == 0;
}

void FailAllocationAfter(u32 successes)
{
    sAllocationsUntilFailure = successes + 1;
}

void *AllocHeap(size_t size)
{
    // malloc(0) may return null, which would look like a lack of memory.
    return IsNextToFail() ? nullptr : std::malloc(size ? size : 1);
}

void *AllocHeapArray(size_t elementSize, size_t count)
{
    size_t size = 0;
    const bool isTooLarge = __builtin_mul_overflow(elementSize, count, &size) || size >= 0xFFFFFFFF;
    return isTooLarge ? nullptr : AllocHeap(size);
}

void FreeHeap(void *block)
{
    std::free(block);
}

void *AllocAligned(size_t size, size_t alignment)
{
    void *block = nullptr;
    const bool isDone = !IsNextToFail() && posix_memalign(&block, alignment, size) == 0;
    return isDone ? block : nullptr;
}

void FreeAligned(void *block)
{
    std::free(block);
}
}
