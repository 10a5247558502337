#pragma once

#include "core/types.h"

#include <ctime>

namespace Kovra
{

/// Seconds that the fastest of several runs takes.
template <class Function>
f64 MeasureSeconds(u32 runs, Function &&function);

/// Prints "name: ours 12.3 ms, theirs 15.0 ms, ratio 0.82 (target 1.00)". Seconds. Without a comparison theirs is 0,
/// and the target is a time on an idle machine: it grows by as much as the machine is slower now.
void ReportBenchmark(const char *name, f64 ours, f64 theirs, f64 target);

f64 GetBenchmarkTime();

/// Of this thread, seconds: a frame in which others had the processor is no long one.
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
