#pragma once

#include "core/types.h"

namespace Kovra
{
/// Work that the loader thread comes across but that belongs to the main thread. It is done there in the order in which
/// it was handed over. `run` and `drop` both end with the item's memory given back. Any thread.
void HandToMainThread(void (*run)(void *item), void (*drop)(void *item), void *item);

/// Main thread. Works for about so many microseconds. False when something is left.
bool RunHandedWork(u32 microseconds);

/// Main thread. Does none of it.
void DropHandedWork();
}
