#pragma once

// What the operating system offers for threads. core/threads/ is made of it; everyone else uses that.

#include "core/types.h"

namespace Kovra
{
/// The thread cleans up after itself when the procedure returns; nobody looks at the result. Stack size in bytes, 0 for
/// the system's default.
[[nodiscard]] bool StartSystemThread(void *(*procedure)(void *), void *argument, u32 stackSize);

/// For debuggers and system monitors. They show 15 characters: a longer name loses its middle and keeps the number at
/// its end. The first thread carries the name of the process and keeps it.
void NameSystemThread(const char *name);

/// Whether the process began with the calling thread.
bool IsFirstThread();
}
