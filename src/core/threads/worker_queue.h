#pragma once

#include "core/threads/flag.h"
#include "core/threads/named_thread.h"
#include "core/threads/semaphore_ring.h"
#include "core/types.h"

namespace Kovra
{
/// Dedicated threads for one kind of work. They run requests in the order in which they were posted. Thread-safe.
class WorkerQueue
{
public:
    using Function = void (*)(void *object, u64 value);

    /// capacity: number of requests that can wait for a thread.
    WorkerQueue(u32 capacity, u32 threadCount, StackClass stack, const char *name);

    /// Waits for the requests that are running, and drops those that are still waiting.
    ~WorkerQueue();

    /// Waits while the queue is full.
    void PostWorkerJob(Function function, void *object, u64 value);

    /// Returns false if the queue is full: the request won't run.
    [[nodiscard]] bool TryPostWorkerJob(Function function, void *object, u64 value);

private:
    struct Request
    {
        Function mFunction;
        void *mObject;
        u64 mValue;
    };

    static void RunThread(void *queue);

    SemaphoreRing<Request> mRequests;
    Semaphore mEndedThreads;
    u32 mThreadCount = 0;
    Flag mStop;
};
}
