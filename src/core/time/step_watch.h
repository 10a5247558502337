#pragma once

namespace Kovra
{
/// For profiling: called before each task and each pass of a frame, with its name. Null if not in use. Main thread.
extern void (*gWatchStep)(const char *name);

inline void NoteStep(const char *name)
{
    if (gWatchStep)
    {
        gWatchStep(name);
    }
}
}
