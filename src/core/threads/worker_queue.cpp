#include "core/threads/worker_queue.h"

namespace Kovra
{
WorkerQueue::WorkerQueue(u32 capacity, u32 threadCount, StackClass stack, const char *name)
    : mRequests(capacity), mEndedThreads(0, threadCount)
{
    while (mThreadCount < threadCount && CreateThreadNamed(name, RunThread, this, stack))
    {
        ++mThreadCount;
    }
}

WorkerQueue::~WorkerQueue()
{
    mStop.Set(true);
    WakeThread();
    for (u32 index = 0; index < mThreadCount; ++index)
    {
        mEndedThreads.WaitSemaphore();
    }
}

/// To see that it is to stop. A full queue keeps no thread asleep.
void WorkerQueue::WakeThread()
{
    static_cast<void>(mRequests.TryPush({}));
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
    self.WakeThread(); // the next one
    self.mEndedThreads.SignalSemaphore();
}
}
