#pragma once

// Runs jobs on all processors. A job is submitted once and several workers take parts of it at the same time; whoever
// waits for it helps.
//
//     ParallelForJob job(objectCount, 64, UpdateObjects, this);
//     SubmitJob(&job);
//     ...
//     WaitJob(&job);
//
// Jobs belong to their owners and cost nothing while they rest. One thread submits a job and waits for it; it may be a
// worker in the middle of another job.

#include "core/threads/flag.h"
#include "core/threads/lock.h"
#include "core/types.h"

namespace Kovra
{
/// Starts one worker for each processor but the first. Before it, jobs run on the thread that submits them.
void InitTaskSystem();

/// Waits for the workers to end. What they haven't begun by then stays undone until somebody waits for it.
void ShutdownTaskSystem();

u32 GetWorkerCount();

/// For tests: what InitTaskSystem starts from now on. -1: as many as the machine has room for.
void SetWorkerCount(i32 count);

class TaskJob
{
public:
    static constexpr u32 kAllWorkers = ~0u;

    /// At most so many workers take part, besides the thread that waits.
    explicit TaskJob(u32 parallelism = kAllWorkers) : mParallelism(parallelism) {}
    virtual ~TaskJob() = default;
    TaskJob(const TaskJob &) = delete;
    TaskJob &operator=(const TaskJob &) = delete;

protected:
    /// Before each submission.
    virtual void Prepare() {}

    /// Runs on several threads at once, on each until nothing is left to take or IsStopped().
    virtual void Run() = 0;

    bool IsStopped() const;

    /// Ends the job in the middle. Every destructor of a derived class begins with it, because workers use its members.
    void Stop();

private:
    friend class TaskQueue;

    TaskJob *mNext = nullptr; // in the queue
    u32 mParallelism;
    u32 mVacancies = 0;  // workers that may still join; more than 0 while in the queue
    u32 mWorkers = 0;    // workers that run it now
    bool mIsOut = false; // submitted and not yet waited for
    Flag mStopped;
};

/// A job that is still out from an earlier submission is only waited for. Null does nothing.
void SubmitJob(TaskJob *job);

/// Takes part in the job and returns when nobody works on it any more. At once for a job that isn't out.
void WaitJob(TaskJob *job);

/// Calls a function once, on whichever thread comes first.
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

/// Goes through the numbers 0 to total - 1 in batches, lower ones first.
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

/// Base of what a WorkListJob works through. The callback may do with the item what it likes.
struct WorkListItem
{
    WorkListItem *mNext = nullptr;
};

/// Hands the items of a list to a function, each to one thread.
class WorkListJob final : public TaskJob
{
public:
    explicit WorkListJob(void (*callback)(WorkListItem *item)) : mCallback(callback) {}
    ~WorkListJob() override { Stop(); }

    /// Before each submission; afterwards the list is empty.
    void SetItems(WorkListItem *first) { mFirst = first; }

private:
    void Run() override;
    WorkListItem *TakeItem();

    void (*mCallback)(WorkListItem *item);
    ReentrantLock mLock;
    WorkListItem *mFirst = nullptr;
};
}
