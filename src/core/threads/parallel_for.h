#pragma once

#include "core/threads/task_system.h"

namespace Kovra
{
/// Calls work(i) for 0 to count - 1 on all processors, and returns when all calls are done.
template <class Work>
void ParallelFor(u32 count, u32 batchSize, Work work)
{
    const auto runBatch = [](u32 start, u32 length, u32, void *userData)
    {
        for (u32 i = start; i < start + length; ++i)
        {
            (*static_cast<Work *>(userData))(i);
        }
    };
    if (count <= batchSize) // not worth waking a worker
    {
        runBatch(0, count, count, &work);
        return;
    }
    ParallelForJob job(count, batchSize, runBatch, &work);
    SubmitJob(&job);
    WaitJob(&job);
}
}
