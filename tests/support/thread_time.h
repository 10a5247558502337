#pragma once

#include "core/types.h"

#include <ctime>

namespace Kovra
{
/// Returns this thread's processor time in milliseconds, which doesn't depend on other processes.
inline f64 GetThreadTime()
{
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return f64(time.tv_sec) * 1000 + f64(time.tv_nsec) / 1e6;
}
}
