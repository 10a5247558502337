#pragma once

#include "core/types.h"

#include <ctime>

namespace Kovra
{
/// Milliseconds for which this thread has worked: others may keep the machine busy.
inline f64 GetThreadTime()
{
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return f64(time.tv_sec) * 1000 + f64(time.tv_nsec) / 1e6;
}
}
