#pragma once

// Runs jobs on all processors. A job is submitted once, and several workers take parts of it at the same time; the
// thread that waits for it helps.
//
//     ParallelForJob job(objectCount, 64, UpdateObjects, this);
//     SubmitJob(&job);
//     ...
//     WaitJob(&job);
//
// Jobs belong to their owners and cost nothing while idle. The thread that submits a job must also wait for it; it may
// be a worker in the middle of another job.

#include "core/threads/flag.h"
#include "core/threads/lock.h"
#include "core/types.h"

namespace Kovra
{
/// Starts one worker for each processor except the first. Before that, jobs run on the thread that submits them.
void InitTaskSystem();

/// Waits for the workers to end. Work that they haven't begun stays undone until a thread waits for it.
void ShutdownTaskSystem();

u32 GetWorkerCount();

/// For tests: the number of workers that InitTaskSystem starts from now on. -1: as many as suit the machine.
void SetWorkerCount(i32 count);

class TaskJob
{
public:
    static constexpr u32 kAllWorkers = ~0u;

    /// parallelism: the largest number of workers that take part, besides the thread that waits.
    explicit TaskJob(u32 parallelism = kAllWorkers) : mParallelism(parallelism) {}
    virtual ~TaskJob() = default;
    TaskJob(const TaskJob &) = delete;
    TaskJob &operator=(const TaskJob &) = delete;

protected:
    /// Called before each submission.
    virtual void Prepare() {}

    /// Runs on several threads at once, on each until no work is left or IsStopped().
    virtual void Run() = 0;

    bool IsStopped() const;

    /// Stops the job before it is finished. Every destructor of a derived class must call it first, because workers use
    /// its members.
    void Stop();

private:
    friend class TaskQueue;

    TaskJob *mNext = nullptr; // in the queue
    u32 mParallelism;
    u32 mVacancies = 0;  // workers that may still join; more than 0 while in the queue
    u32 mWorkers = 0;    // workers that currently run it
    bool mIsOut = false; // submitted and not yet waited for
    Flag mStopped;
};

/// If the job is still out from an earlier submission, only waits for it. Null does nothing.
void SubmitJob(TaskJob *job);

/// Takes part in the job and returns when no thread works on it any more. Returns at once if the job isn't out.
void WaitJob(TaskJob *job);

/// Calls a function once, on the first thread that is free.
class SingleCallJob final : public TaskJob
{
public:
    explicit SingleCallJob(void (*callback)()) : TaskJob(1), mCallback(callback) {}
    ~SingleCallJob() override { Stop(); }

private:
    void Prepare() override { mCalls = 0; }
    void Run() override;

    void (*mCallback)();
    u32 mCalls = 0;
};

/// Processes the numbers 0 to total - 1 in batches, lower ones first.
class ParallelForJob final : public TaskJob
{
public:
    using Callback = void (*)(u32 start, u32 count, u32 total, void *userData);

    ParallelForJob(u32 total, u32 batchSize, Callback callback, void *userData);
    ~ParallelForJob() override { Stop(); }

private:
    void Prepare() override { mNextBatch = 0; }
    void Run() override;

    Callback mCallback;
    void *mUserData;
    u32 mTotal;
    u32 mBatchSize;
    u32 mNextBatch = 0;
};

/// Base class of the items of a WorkListJob. The callback may also delete the item.
struct WorkListItem
{
    WorkListItem *mNext = nullptr;
};

/// Passes the items of a list to a function, each on one thread.
class WorkListJob final : public TaskJob
{
public:
    explicit WorkListJob(void (*callback)(WorkListItem *item)) : mCallback(callback) {}
    ~WorkListJob() override { Stop(); }

    /// Call before each submission; afterwards the list is empty.
    void SetItems(WorkListItem *first) { mFirst = first; }

private:
    void Run() override;
    WorkListItem *TakeItem();

    void (*mCallback)(WorkListItem *item);
    ReentrantLock mLock;
    WorkListItem *mFirst = nullptr;
};
}
