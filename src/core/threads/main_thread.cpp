/*
 * Tells the main thread from others, and stops debug builds that call from the wrong one.
 */
#include "core/threads/main_thread.h"

#include "core/threads/named_thread.h"
#include "platform/system/threads.h"

#include <cstdio>
#include <cstdlib>

namespace Kovra
{
bool IsMainThread()
{
    // Asked once per thread, since the answer can't change.
    static thread_local const bool sIsMain = IsFirstThread();
    return sIsMain;
}

#ifndef NDEBUG
void CheckMainThread()
{
    if (!IsMainThread())
    {
        std::fprintf(stderr, "Thread \"%s\" called what belongs to the main thread\n", GetThreadName());
        std::abort();
    }
}
#endif
}
