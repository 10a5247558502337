#pragma once

// Memory of tasks: they come and go many times a second. Main thread.

#include "core/types.h"

namespace Kovra
{
inline constexpr u32 kLargestTask = 2048; // bytes

/// Null when the size is 0 or above kLargestTask, and without memory.
void *TakeTaskMemory(u32 size);
void GiveBackTaskMemory(void *memory, u32 size);
/// Tasks there are, for all controllers.
u32 GetTaskCount();
}
