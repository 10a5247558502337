#pragma once

// Functions for the program's shut-down, for subsystems without a step of their own in it.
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

/// Call once in each run of the program; registering again does nothing.
void RegisterShutdownCallback(ShutdownCallback &callback);

/// Calls all callbacks, the latest first, and removes them.
void RunShutdownCallbacks();
}
