#pragma once

#include "core/types.h"

namespace Kovra
{
/// Processors that this process may use, at least 1.
u32 GetProcessorCount();

u32 GetProcessId();

/// False when it doesn't fit.
[[nodiscard]] bool GetExecutablePath(char *path, u32 size);

/// Whether a debugger watches the process.
bool IsDebuggerAttached();

/// Goes on in two processes: 0 in the new one, whose id the old one gets; -1 when there can't be one. Only the calling
/// thread is in both, so do it before there are others.
i32 ForkProcess();
/// Until it ends. False when it ended with another code than 0.
[[nodiscard]] bool WaitForProcess(i32 id);

/// What the heap no longer needs goes back to the system. Takes some milliseconds.
void ReturnFreeMemory();

/// Ends the process while other threads run: nothing is cleaned up.
[[noreturn]] void EndProcess(i32 exitCode);
}
