/*
 * Times the task system in two ways: how much faster a loop over 16,384 items gets when it is
 * shared out, and what a job costs that has nothing to do. Both reuse one job object for many
 * runs, so each run is awaited before the job is submitted again.
 */
#include "bench.h"

#include "core/threads/task_system.h"

#include <cmath>

namespace Kovra
{
static constexpr u32 kItems = 1 << 14;
static f32 sResults[kItems];

static void Work(u32 start, u32 count, u32, void *)
{
    for (u32 index = start; index < start + count; ++index)
    {
        f32 value = static_cast<f32>(index);
        for (u32 turn = 0; turn < 200; ++turn)
        {
            // Each root needs the one before it, and every item takes 200 turns, so equal ranges
            // mean equal work.
            value = std::sqrt(value + 1.0f);
        }
        sResults[index] = value;
    }
}

static void RunJob(ParallelForJob &job)
{
    SubmitJob(&job);
    WaitJob(&job);
}

/// Compares with the same work on one thread. Eight processors take at most a fifth of its time.
static void MeasureEvenWork()
{
    const f64 alone = MeasureSeconds(20, [] { Work(0, kItems, kItems, nullptr); });
    ParallelForJob job(kItems, kItems / 64, Work, nullptr);
    const f64 together = MeasureSeconds(300, [&job] { RunJob(job); });
    ReportBenchmark("tasks: even work beside one thread", together, alone, 0.2);
}

static void MeasureEmptyJobs()
{
    // One empty job is too short to time well, so 2000 are timed together and the sum is divided.
    constexpr u32 kJobs = 2000;
    ParallelForJob job(
        8, 1, [](u32, u32, u32, void *) {}, nullptr);
    const f64 all = MeasureSeconds(10,
                                   [&job]
                                   {
                                       for (u32 index = 0; index < kJobs; ++index)
                                       {
                                           RunJob(job);
                                       }
                                   });
    ReportBenchmark("tasks: empty job, submitted and awaited", all / kJobs, 0, 20e-6);
}

void Bench_tasks()
{
    InitTaskSystem();
    MeasureEvenWork();
    MeasureEmptyJobs();
    ShutdownTaskSystem();
}
}
