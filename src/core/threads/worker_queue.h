#pragma once

#include "core/threads/flag.h"
#include "core/threads/named_thread.h"
#include "core/threads/semaphore_ring.h"
#include "core/types.h"

namespace Kovra
{
/// Threads of its own for one kind of work. They take requests in the order in which these were posted. Any thread.
class WorkerQueue
{
public:
    using Function = void (*)(void *object, u64 value);

    /// Room for `capacity` requests that no thread has begun.
    WorkerQueue(u32 capacity, u32 threadCount, StackClass stack, const char *name);

    /// Waits for what the threads are working on, and drops what none has begun.
    ~WorkerQueue();

    /// Waits while the queue is full.
    void PostWorkerJob(Function function, void *object, u64 value);

    /// False when the queue is full: the request won't run.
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
