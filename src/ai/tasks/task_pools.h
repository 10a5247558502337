#pragma once

// Pools for the memory of tasks, which are created and freed many times a second. Main thread.

#include "core/types.h"

namespace Kovra
{
inline constexpr u32 kLargestTask = 2048; // bytes

/// Returns null if the size is 0 or above kLargestTask, or if out of memory.
void *TakeTaskMemory(u32 size);
void GiveBackTaskMemory(void *memory, u32 size);
/// Returns how many tasks all controllers have.
u32 GetTaskCount();
}
