#pragma once

// Functions that the program's shut-down calls for those who have no step of their own in it.
//
//     static ShutdownCallback sCallback = {"content packs", ForgetContentPacks};
//     RegisterShutdownCallback(sCallback);
//
// Main thread.

namespace Kovra
{
struct ShutdownCallback
{
    const char *mName;
    void (*mRun)();
    ShutdownCallback *mNext = nullptr;
};

/// Once for each run of the program; the second time does nothing.
void RegisterShutdownCallback(ShutdownCallback &callback);

/// Calls all of them, the latest first, and forgets them.
void RunShutdownCallbacks();
}
