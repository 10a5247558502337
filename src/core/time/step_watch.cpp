/*
 * Holds the profiling hook, which NoteStep skips while it is null.
 */
#include "core/time/step_watch.h"

namespace Kovra
{
void (*gWatchStep)(const char *name) = nullptr;
}
