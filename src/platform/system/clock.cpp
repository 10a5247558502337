#include "platform/system/clock.h"

#include <cerrno>
#include <ctime>
#include <sched.h>

namespace Kovra
{
u64 ReadSystemTicks()
{
    timespec now;
    clock_gettime(CLOCK_MONOTONIC, &now);
    return static_cast<u64>(now.tv_sec) * 10'000'000 + static_cast<u64>(now.tv_nsec) / 100;
}

void SleepSystemThread(u32 microseconds)
{
    if (microseconds == 0)
    {
        sched_yield();
        return;
    }
    timespec left = {static_cast<time_t>(microseconds / 1'000'000), static_cast<long>(microseconds % 1'000'000) * 1000};
    while (clock_nanosleep(CLOCK_MONOTONIC, 0, &left, &left) == EINTR)
    {
    }
}

i64 ReadSystemDate()
{
    return time(nullptr);
}

i32 GetTimeZoneOffset(i64 date)
{
    const time_t seconds = date;
    tm local = {};
    localtime_r(&seconds, &local);
    return static_cast<i32>(local.tm_gmtoff);
}
}
