#pragma once

namespace Kovra
{
/// The main thread is the one that the process began with.
bool IsMainThread();

/// Opens every function that belongs to the main thread but could be called from elsewhere by mistake. Ends debug
/// builds with a call stack.
#ifdef NDEBUG
inline void CheckMainThread() {}
#else
void CheckMainThread();
#endif
}
