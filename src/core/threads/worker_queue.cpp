/*
 * Runs posted requests on threads that pop from one shared ring until the stop flag is set; the
 * destructor then counts them out through a semaphore.
 */
#include "core/threads/worker_queue.h"

namespace Kovra
{
WorkerQueue::WorkerQueue(u32 capacity, u32 threadCount, StackClass stack, const char *name)
    : mRequests(capacity), mEndedThreads(0, threadCount)
{
    // Ends early if a thread can't be created; the destructor waits only for those counted here.
    while (mThreadCount < threadCount && CreateThreadNamed(name, RunThread, this, stack))
    {
        ++mThreadCount;
    }
}

WorkerQueue::~WorkerQueue()
{
    // Must come before the push: the empty request has no function, and a thread that popped it
    // without seeing the flag would call null.
    mStop.Set(true);
    (void)mRequests.TryPush({}); // wakes a thread, and each thread that ends wakes the next
    for (u32 index = 0; index < mThreadCount; ++index)
    {
        mEndedThreads.WaitSemaphore();
    }
}

void WorkerQueue::PostWorkerJob(Function function, void *object, u64 value)
{
    mRequests.Push({function, object, value});
}

bool WorkerQueue::TryPostWorkerJob(Function function, void *object, u64 value)
{
    return mRequests.TryPush({function, object, value});
}

void WorkerQueue::RunThread(void *queue)
{
    WorkerQueue &self = *static_cast<WorkerQueue *>(queue);
    for (Request request = self.mRequests.Pop(); !self.mStop.IsSet(); request = self.mRequests.Pop())
    {
        request.mFunction(request.mObject, request.mValue);
    }
    (void)self.mRequests.TryPush({});
    // Last access to the queue, because the destructor may finish once all have signalled.
    self.mEndedThreads.SignalSemaphore();
}
}
