#include "core/threads/task_system.h"

#include "core/maths/random.h"
#include "core/threads/named_thread.h"
#include "core/threads/semaphore.h"
#include "platform/system/process.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <mutex>

namespace Kovra
{
/// Jobs that workers may join, the oldest first. Whoever waits for a job runs it too and then takes it out of the
/// queue: nobody ever waits for a worker that sleeps or is busy with something else.
class TaskQueue
{
public:
    void Submit(TaskJob &job, u32 workers);
    void Wait(TaskJob &job);

    /// Joins jobs until the workers are to stop.
    void Work();

    bool IsStopping() const { return mStopping; }
    void StartStopping();
    void EndStopping();

private:
    void Add(TaskJob &job, u32 vacancies);
    void WakeWorkers(u32 vacancies);
    void Remove(TaskJob &job);
    TaskJob *Join();
    void Leave(TaskJob &job);
    static void HelpWith(TaskJob &job);

    std::mutex mLock;
    TaskJob *mFirst = nullptr;
    std::atomic<u32> mVacancies = 0; // of all jobs, and one more while the workers are to stop: they sleep on 0
    std::atomic<u32> mEnds = 0;      // changes when a job has lost its last worker
    std::atomic<bool> mStopping = false;
};

static constinit TaskQueue sQueue;
static constinit Semaphore sStoppedWorkers(0, ~0u);
static std::atomic<u32> sWorkerCount;
static i32 sWantedWorkers = -1;

/// Spins for about 20 microseconds, as long as it takes to wake a sleeping thread. Most waits are shorter.
template <class Condition>
static void SpinBriefly(Condition &&isOver)
{
    for (u32 turn = 0; turn < 1000 && !isOver(); ++turn)
    {
#if defined(__x86_64__)
        __builtin_ia32_pause();
#endif
    }
}

/// Spins first, because the queue is locked so briefly that sleeping would cost more than many a job takes.
static std::unique_lock<std::mutex> LockQueue(std::mutex &mutex)
{
    std::unique_lock lock(mutex, std::defer_lock);
    SpinBriefly([&lock] { return lock.try_lock(); });
    if (!lock)
    {
        lock.lock();
    }
    return lock;
}

/// Random numbers of the job don't use up the waiting thread's own, because its share of the job depends on timing.
void TaskQueue::HelpWith(TaskJob &job)
{
    static thread_local constinit RandomState sRandom;
    const RandomScope scope(sRandom);
    job.Run();
}

void TaskQueue::Submit(TaskJob &job, u32 workers)
{
    if (job.mIsOut)
    {
        Wait(job);
        return;
    }
    job.Prepare();
    job.mIsOut = true;
    if (workers == 0)
    {
        HelpWith(job);
        return;
    }
    Add(job, std::clamp(job.mParallelism, 1u, workers));
}

void TaskQueue::Wait(TaskJob &job)
{
    if (!job.mIsOut)
    {
        return;
    }
    if (!job.IsStopped())
    {
        HelpWith(job);
    }
    Remove(job);
    const std::atomic_ref<u32> workers(job.mWorkers);
    SpinBriefly([&workers] { return workers == 0; });
    for (u32 ends = mEnds; workers != 0; ends = mEnds)
    {
        mEnds.wait(ends);
    }
    job.mIsOut = false;
}

void TaskQueue::Add(TaskJob &job, u32 vacancies)
{
    {
        const std::unique_lock lock = LockQueue(mLock);
        TaskJob **link = &mFirst;
        while (*link)
        {
            link = &(*link)->mNext;
        }
        *link = &job;
        job.mNext = nullptr;
        job.mVacancies = vacancies;
        mVacancies += vacancies;
    }
    WakeWorkers(vacancies);
}

/// Wakes two workers, each of which wakes two more. Waking all of them would keep the submitter busy for longer than
/// many a job takes.
void TaskQueue::WakeWorkers(u32 vacancies)
{
    for (u32 i = 0; i < std::min(vacancies, 2u); ++i)
    {
        mVacancies.notify_one();
    }
}

void TaskQueue::Remove(TaskJob &job)
{
    const std::unique_lock lock = LockQueue(mLock);
    if (job.mVacancies == 0)
    {
        return;
    }
    TaskJob **link = &mFirst;
    while (*link != &job)
    {
        link = &(*link)->mNext;
    }
    *link = job.mNext;
    mVacancies -= job.mVacancies;
    job.mVacancies = 0;
}

TaskJob *TaskQueue::Join()
{
    const std::unique_lock lock = LockQueue(mLock);
    TaskJob *job = mFirst;
    if (job)
    {
        ++std::atomic_ref<u32>(job->mWorkers);
        --mVacancies;
        if (--job->mVacancies == 0)
        {
            mFirst = job->mNext;
        }
    }
    return job;
}

void TaskQueue::Leave(TaskJob &job)
{
    // The job may be gone as soon as its count is 0.
    if (--std::atomic_ref<u32>(job.mWorkers) == 0)
    {
        ++mEnds;
        mEnds.notify_all();
    }
}

void TaskQueue::Work()
{
    while (!mStopping)
    {
        SpinBriefly([this] { return mVacancies != 0; });
        mVacancies.wait(0);
        if (TaskJob *job = Join())
        {
            WakeWorkers(mVacancies);
            job->Run();
            Leave(*job);
        }
    }
}

void TaskQueue::StartStopping()
{
    mStopping = true;
    ++mVacancies;
    mVacancies.notify_all();
}

void TaskQueue::EndStopping()
{
    --mVacancies;
    mStopping = false;
}

static void RunWorker(void *)
{
    sQueue.Work();
    sStoppedWorkers.SignalSemaphore();
}

void InitTaskSystem()
{
    ShutdownTaskSystem(); // does nothing, unless the last run broke off
    const u32 wanted = sWantedWorkers < 0 ? GetProcessorCount() - 1 : static_cast<u32>(sWantedWorkers);
    for (u32 index = 0; index < wanted; ++index)
    {
        char name[32];
        std::snprintf(name, sizeof(name), "Kovra_Task_System_%u", index);
        if (!CreateThreadNamed(name, RunWorker, nullptr, StackClass::Default))
        {
            break; // fewer do as well
        }
        ++sWorkerCount;
    }
}

void ShutdownTaskSystem()
{
    sQueue.StartStopping();
    for (; sWorkerCount != 0; --sWorkerCount)
    {
        sStoppedWorkers.WaitSemaphore();
    }
    sQueue.EndStopping();
}

u32 GetWorkerCount()
{
    return sWorkerCount;
}

void SetWorkerCount(i32 count)
{
    sWantedWorkers = count;
}

void SubmitJob(TaskJob *job)
{
    if (job)
    {
        sQueue.Submit(*job, sWorkerCount);
    }
}

void WaitJob(TaskJob *job)
{
    if (job)
    {
        sQueue.Wait(*job);
    }
}

bool TaskJob::IsStopped() const
{
    return mStopped.IsSet() || sQueue.IsStopping();
}

void TaskJob::Stop()
{
    mStopped.Set(true);
    sQueue.Wait(*this);
}

void SingleCallJob::Run()
{
    if (std::atomic_ref<u32>(mCalls)++ == 0)
    {
        mCallback();
    }
}

ParallelForJob::ParallelForJob(u32 total, u32 batchSize, Callback callback, void *userData)
    : mCallback(callback), mUserData(userData), mTotal(total), mBatchSize(std::max(batchSize, 1u))
{
}

void ParallelForJob::Run()
{
    while (!IsStopped())
    {
        const u64 start = static_cast<u64>(std::atomic_ref<u32>(mNextBatch)++) * mBatchSize;
        if (start >= mTotal)
        {
            return;
        }
        const u32 first = static_cast<u32>(start);
        mCallback(first, std::min(mTotal - first, mBatchSize), mTotal, mUserData);
    }
}

WorkListItem *WorkListJob::TakeItem()
{
    const ScopedLock lock(mLock);
    WorkListItem *item = mFirst;
    if (item)
    {
        mFirst = item->mNext;
    }
    return item;
}

void WorkListJob::Run()
{
    while (!IsStopped())
    {
        WorkListItem *item = TakeItem();
        if (!item)
        {
            return;
        }
        mCallback(item);
    }
}
}
