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

/// Ends the process while other threads run: nothing is cleaned up.
[[noreturn]] void EndProcess(i32 exitCode);
}
