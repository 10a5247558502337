#pragma once

#include "core/types.h"

#include <chrono>
#include <filesystem>
#include <thread>

namespace Kovra
{
inline i64 CountThreads()
{
    return std::distance(std::filesystem::directory_iterator("/proc/self/task"), {});
}

/// Returns true when only the main thread is left. Threads that have ended may take a moment to vanish.
inline bool WaitForThreadsToEnd()
{
#ifdef __SANITIZE_THREAD__
    constexpr i64 kStaying = 2; // the sanitizer has its own
#else
    constexpr i64 kStaying = 1;
#endif
    for (u32 nap = 0; nap < 2000 && CountThreads() > kStaying; ++nap)
    {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return CountThreads() <= kStaying;
}
}
