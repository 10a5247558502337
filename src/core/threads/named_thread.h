#pragma once

#include "core/types.h"

namespace Kovra
{
/// Default is that of the system, 8 MB as a rule.
enum class StackClass : u32
{
    Small,
    Medium,
    Default,
};

/// Starts every thread besides the main one. Threads are not joined: their owners stop them through a flag and a
/// semaphore, and free nothing that a thread uses before it has reported its end.
[[nodiscard]] bool CreateThreadNamed(const char *name, void (*procedure)(void *), void *argument, StackClass stack);

/// The first name given to the calling thread, "" for none.
const char *GetThreadName();

/// A thread named twice keeps its first name here; a debugger shows the last one.
void SetThreadName(const char *name);
}
