#pragma once

namespace Kovra
{
/// The main thread is the one with which the process started.
bool IsMainThread();

/// Call it first in functions that belong to the main thread but could be called from others by mistake. Aborts debug
/// builds with a call stack.
#ifdef NDEBUG
inline void CheckMainThread() {}
#else
void CheckMainThread();
#endif
}
