#pragma once

#include "core/types.h"

namespace Kovra
{
/// Queues work that the loader thread comes across but that belongs to the main thread. It runs there in the order of
/// the calls. Both `run` and `drop` must free the item. Any thread.
void HandToMainThread(void (*run)(void *item), void (*drop)(void *item), void *item);

/// Runs queued work for about so many microseconds. Returns false if some is left. Main thread.
bool RunHandedWork(u32 microseconds);

/// Drops all queued work. Main thread.
void DropHandedWork();
}
