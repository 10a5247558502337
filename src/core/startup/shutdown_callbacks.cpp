/*
 * Links the callers' own objects into a list, newest first, so they must stay alive until they
 * have run.
 */
#include "core/startup/shutdown_callbacks.h"

namespace Kovra
{
static ShutdownCallback *sFirst = nullptr;

void RegisterShutdownCallback(ShutdownCallback &callback)
{
    for (const ShutdownCallback *other = sFirst; other; other = other->mNext)
    {
        if (other == &callback)
        {
            return;
        }
    }
    callback.mNext = sFirst;
    sFirst = &callback;
}

void RunShutdownCallbacks()
{
    while (sFirst)
    {
        const ShutdownCallback &callback = *sFirst;
        // Unlinked before the call, so that a callback registered by mRun isn't lost.
        sFirst = callback.mNext;
        if (callback.mRun)
        {
            callback.mRun();
        }
    }
}
}
