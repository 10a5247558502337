#include "core/threads/semaphore.h"
#include "core/threads/task_system.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <mutex>
#include <thread>
#include <tuple>
#include <vector>

namespace Kovra
{
/// The parameter is the number of workers.
class TaskSystem : public testing::TestWithParam<i32>
{
protected:
    void SetUp() override
    {
        SetWorkerCount(GetParam());
        InitTaskSystem();
        ASSERT_EQ(GetWorkerCount(), static_cast<u32>(GetParam()));
    }

    void TearDown() override
    {
        ShutdownTaskSystem();
        SetWorkerCount(-1);
    }
};

INSTANTIATE_TEST_SUITE_P(Workers, TaskSystem, testing::Values(0, 1, 7));

static void RunJob(TaskJob &job)
{
    SubmitJob(&job);
    WaitJob(&job);
}

TEST_P(TaskSystem, ParallelForCoversEachIndexOnce)
{
    using Batch = std::tuple<u32, u32, u32>;
    struct Batches
    {
        std::mutex mLock;
        std::vector<Batch> mBatches;
    } batches;
    const auto collect = [](u32 start, u32 count, u32 total, void *out)
    {
        Batches &all = *static_cast<Batches *>(out);
        const std::lock_guard lock(all.mLock);
        all.mBatches.push_back({start, count, total});
    };
    ParallelForJob job(10, 3, collect, &batches);
    for (u32 submission = 0; submission < 200; ++submission)
    {
        batches.mBatches.clear();
        RunJob(job);
        std::sort(batches.mBatches.begin(), batches.mBatches.end());
        ASSERT_EQ(batches.mBatches, (std::vector<Batch>{{0, 3, 10}, {3, 3, 10}, {6, 3, 10}, {9, 1, 10}}));
    }
}

static u32 sCalls;

TEST_P(TaskSystem, SingleCallRunsOnceForEachSubmission)
{
    sCalls = 0; // plain: the job hands it from thread to thread
    SingleCallJob job([] { ++sCalls; });
    for (u32 submission = 1; submission <= 200; ++submission)
    {
        SubmitJob(&job);
        if (submission % 2 == 0)
        {
            SubmitJob(&job); // only waits
        }
        WaitJob(&job);
        ASSERT_EQ(sCalls, submission);
    }
    WaitJob(&job);
    SubmitJob(nullptr);
    WaitJob(nullptr);
}

TEST_P(TaskSystem, WorkListHandsEachItemToOneThread)
{
    struct Item : WorkListItem
    {
        u32 mVisits = 0;
    };
    std::vector<Item> items(1000);
    WorkListJob job(
        [](WorkListItem *item)
        {
            ++static_cast<Item *>(item)->mVisits;
            item->mNext = nullptr; // owners put items into other lists
        });
    for (u32 submission = 1; submission <= 3; ++submission)
    {
        for (u32 index = 1; index < items.size(); ++index)
        {
            items[index - 1].mNext = &items[index];
        }
        job.SetItems(items.data());
        RunJob(job);
        for (const Item &item : items)
        {
            ASSERT_EQ(item.mVisits, submission);
        }
    }
}

static void CountCall(u32, u32 count, u32, void *calls)
{
    *static_cast<std::atomic<u32> *>(calls) += count;
}

TEST_P(TaskSystem, ManyThreadsUseJobsWithinJobs)
{
    std::atomic<u32> calls = 0;
    const auto submitMore = [](u32, u32, u32, void *counter)
    {
        ParallelForJob inner(10, 1, CountCall, counter);
        RunJob(inner);
    };
    std::vector<std::thread> threads;
    for (u32 thread = 0; thread < 4; ++thread)
    {
        threads.emplace_back(
            [&]
            {
                for (u32 turn = 0; turn < 20; ++turn)
                {
                    ParallelForJob outer(10, 1, submitMore, &calls);
                    RunJob(outer);
                }
            });
    }
    for (std::thread &thread : threads)
    {
        thread.join();
    }
    EXPECT_EQ(calls, 4u * 20 * 10 * 10);
}

TEST_P(TaskSystem, JobMayGoWhileItIsOut)
{
    std::atomic<u32> calls = 0;
    for (u32 turn = 0; turn < 200; ++turn)
    {
        ParallelForJob job(1000, 1, CountCall, &calls);
        SubmitJob(&job);
    }
    EXPECT_LE(calls, 200u * 1000);
}

TEST_P(TaskSystem, WaitingDoesWhatAStoppedSystemLeft)
{
    for (u32 turn = 0; turn < 20; ++turn)
    {
        std::atomic<u32> calls = 0;
        ParallelForJob jobs[] = {{100, 1, CountCall, &calls}, {100, 1, CountCall, &calls}};
        SubmitJob(&jobs[0]);
        SubmitJob(&jobs[1]);
        ShutdownTaskSystem();
        WaitJob(&jobs[0]);
        WaitJob(&jobs[1]);
        ASSERT_EQ(calls, 200u);
        InitTaskSystem();
    }
}

/// The only worker is busy, and nothing else needs it.
TEST(TaskSystemQueue, WaitingNeedsNoFreeWorker)
{
    static Semaphore sReached(0, 1);
    static Semaphore sOpen(0, 1);
    SetWorkerCount(1);
    InitTaskSystem();
    SingleCallJob longJob(
        []
        {
            sReached.SignalSemaphore();
            sOpen.WaitSemaphore();
        });
    SubmitJob(&longJob);
    sReached.WaitSemaphore();

    std::atomic<u32> calls = 0;
    std::vector<ParallelForJob *> jobs;
    for (u32 index = 0; index < 100; ++index)
    {
        jobs.push_back(new ParallelForJob(10, 1, CountCall, &calls));
        SubmitJob(jobs.back());
    }
    for (ParallelForJob *job : jobs)
    {
        WaitJob(job);
        delete job;
    }
    EXPECT_EQ(calls, 1000u);
    sOpen.SignalSemaphore();
    WaitJob(&longJob);
    ShutdownTaskSystem();
    SetWorkerCount(-1);
}
}
