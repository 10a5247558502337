#pragma once

// The heap: blocks on 16-byte boundaries, which is what malloc and new give on every platform we build for.
// Any thread.

#include "core/types.h"

namespace Kovra
{
/// Null when there is no memory. FreeHeap takes the block back; null is fine.
[[nodiscard]] void *AllocHeap(size_t size);

/// Null when the array would not fit into 32 bits of size: counts often come from files.
[[nodiscard]] void *AllocHeapArray(size_t elementSize, size_t count);

void FreeHeap(void *block);

/// A block on a larger boundary (a power of two from 8 on). FreeAligned takes it back; null is fine.
[[nodiscard]] void *AllocAligned(size_t size, size_t alignment);
void FreeAligned(void *block);

/// For tests: the allocation after `successes` further ones fails, once. Calling thread only.
void FailAllocationAfter(u32 successes);
}
