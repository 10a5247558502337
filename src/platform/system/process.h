#pragma once

#include "core/types.h"

namespace Kovra
{
/// Returns the number of processors that this process may use, at least 1.
u32 GetProcessorCount();

u32 GetProcessId();

/// Returns false if the path doesn't fit.
[[nodiscard]] bool GetExecutablePath(char *path, u32 size);

/// True if a debugger is attached to the process.
bool IsDebuggerAttached();

/// Splits the process in two: returns 0 in the new one, the new one's id in the old one, and -1 on failure. Only the
/// calling thread exists in both, so call it before starting others.
i32 ForkProcess();
/// Waits until the process ends. Returns false if its exit code isn't 0.
[[nodiscard]] bool WaitForProcess(i32 id);

/// Returns the heap's free memory to the system. Takes some milliseconds.
void ReturnFreeMemory();

/// Ends the process without any clean-up, even while other threads run.
[[noreturn]] void EndProcess(i32 exitCode);
}
