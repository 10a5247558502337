#pragma once

// The operating system's threads. Only core/threads/ should use them.

#include "core/types.h"

namespace Kovra
{
/// The thread frees its resources when the procedure returns; the result is ignored. stackSize: in bytes, 0 for the
/// system's default.
[[nodiscard]] bool StartSystemThread(void *(*procedure)(void *), void *argument, u32 stackSize);

/// Sets the name for debuggers and system monitors. They show 15 characters: a longer name loses its middle and keeps
/// the number at its end. The first thread keeps the name of the process.
void NameSystemThread(const char *name);

/// True if the process started with the calling thread.
bool IsFirstThread();
}
