#pragma once

namespace Kovra
{
/// For who measures: called before each task and each pass of a frame, with its name. Null: nobody watches. Main
/// thread.
extern void (*gWatchStep)(const char *name);

inline void NoteStep(const char *name)
{
    if (gWatchStep)
    {
        gWatchStep(name);
    }
}
}
