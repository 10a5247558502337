#pragma once

#include "core/types.h"

#include <ctime>

namespace Kovra
{

/// Returns the seconds that the fastest of several runs takes.
template <class Function>
f64 MeasureSeconds(u32 runs, Function &&function);

/// Prints "name: ours 12.3 ms, theirs 15.0 ms, ratio 0.82 (target 1.00)". Times are in seconds. Without a comparison,
/// pass 0 for theirs: the target is then a time on an idle machine, raised by as much as the machine is slower now.
void ReportBenchmark(const char *name, f64 ours, f64 theirs, f64 target);

f64 GetBenchmarkTime();

/// Returns this thread's processor time in seconds, so other processes don't make a frame look long.
inline f64 GetWorkedTime()
{
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return f64(time.tv_sec) + f64(time.tv_nsec) * 1e-9;
}

/// Keeps the compiler from dropping a computation whose result nobody reads.
template <class T>
void KeepResult(const T &value)
{
    asm volatile("" : : "r,m"(value) : "memory");
}

template <class Function>
f64 MeasureSeconds(u32 runs, Function &&function)
{
    f64 best = 1e30;
    for (u32 run = 0; run < runs; ++run)
    {
        const f64 start = GetBenchmarkTime();
        function();
        const f64 time = GetBenchmarkTime() - start;
        best = time < best ? time : best;
    }
    return best;
}
}
