#pragma once

#include "core/types.h"

namespace Kovra
{
/// Default is the system's size, usually 8 MB.
enum class StackClass : u32
{
    Small,
    Medium,
    Default,
};

/// Starts every thread except the main one. Threads are not joined: their owners stop them by a flag and a semaphore,
/// and free nothing that a thread uses before it has reported its end.
[[nodiscard]] bool CreateThreadNamed(const char *name, void (*procedure)(void *), void *argument, StackClass stack);

/// Returns the first name given to the calling thread, or "".
const char *GetThreadName();

/// If a thread is named twice, GetThreadName keeps the first name; a debugger shows the last one.
void SetThreadName(const char *name);
}
