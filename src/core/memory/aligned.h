#pragma once

// The heap: 16-byte aligned blocks, as malloc and new return them on every platform we build for. Thread-safe.

#include "core/types.h"

namespace Kovra
{
/// Returns null if out of memory. Free the block with FreeHeap, which accepts null.
[[nodiscard]] void *AllocHeap(size_t size);

/// Returns null also if the array's size doesn't fit into 32 bits: counts often come from files.
[[nodiscard]] void *AllocHeapArray(size_t elementSize, size_t count);

void FreeHeap(void *block);

/// Returns a block with a larger alignment (a power of two from 8 on). Free it with FreeAligned, which accepts null.
[[nodiscard]] void *AllocAligned(size_t size, size_t alignment);
void FreeAligned(void *block);

/// For tests: lets `successes` further allocations succeed, then one fail. Calling thread only.
void FailAllocationAfter(u32 successes);
}
