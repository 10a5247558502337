#include "core/threads/flag.h"
#include "core/threads/lock.h"
#include "core/threads/main_thread.h"
#include "core/threads/named_thread.h"
#include "core/threads/semaphore.h"
#include "core/threads/semaphore_ring.h"
#include "core/threads/worker_queue.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <string>
#include <thread>
#include <vector>

namespace Kovra
{
TEST(ReentrantLock, IsFreeAfterTheOutermostUnlock)
{
    ReentrantLock lock;
    u32 guarded = 0;
    lock.Unlock(); // free: nothing happens
    lock.Lock();
    lock.Lock();
    Flag started;
    std::thread other(
        [&]
        {
            lock.Unlock(); // somebody else's: nothing happens
            started.Set(true);
            const ScopedLock scope(lock);
            EXPECT_EQ(guarded, 2u);
        });
    while (!started.IsSet())
    {
        std::this_thread::yield();
    }
    guarded = 1;
    lock.Unlock();
    std::this_thread::yield();
    guarded = 2;
    lock.Unlock();
    other.join();
}

TEST(Semaphore, StopsAtItsMaximum)
{
    Semaphore semaphore(1, 2);
    EXPECT_TRUE(semaphore.SignalSemaphore());
    EXPECT_FALSE(semaphore.SignalSemaphore());
    semaphore.WaitSemaphore();
    EXPECT_TRUE(semaphore.TryAcquireSemaphore());
    EXPECT_FALSE(semaphore.TryAcquireSemaphore());
}

TEST(NamedThread, KeepsItsFirstNameAndFreesItsCreator)
{
    for (const StackClass stack : {StackClass::Small, StackClass::Medium, StackClass::Default})
    {
        struct Result
        {
            std::string mName;
            bool mIsMain = true;
            Semaphore mDone{0, 1};
        } result;
        // The name may change as soon as the call returns.
        char name[] = "A thread with a long name 12";
        const auto procedure = [](void *argument)
        {
            Result &out = *static_cast<Result *>(argument);
            SetThreadName("Second");
            out.mName = GetThreadName();
            out.mIsMain = IsMainThread();
            out.mDone.SignalSemaphore();
        };
        ASSERT_TRUE(CreateThreadNamed(name, procedure, &result, stack));
        name[0] = '\0';
        result.mDone.WaitSemaphore();
        EXPECT_EQ(result.mName, "A thread with a long name 12");
        EXPECT_FALSE(result.mIsMain);
    }
    EXPECT_TRUE(IsMainThread());
}

TEST(SemaphoreRing, HandsEachEntryToOneReaderInOrder)
{
    constexpr u32 kThreads = 3;
    constexpr u32 kEntries = 5000;
    SemaphoreRing<u32> ring(16);
    std::vector<u32> read[kThreads];
    std::vector<std::thread> threads;
    for (u32 thread = 0; thread < kThreads; ++thread)
    {
        threads.emplace_back(
            [&ring, thread]
            {
                for (u32 entry = 0; entry < kEntries; ++entry)
                {
                    ring.Push(thread * kEntries + entry);
                }
            });
        threads.emplace_back(
            [&ring, &out = read[thread]]
            {
                for (u32 entry = 0; entry < kEntries; ++entry)
                {
                    out.push_back(ring.Pop());
                }
            });
    }
    for (std::thread &thread : threads)
    {
        thread.join();
    }

    std::vector<u32> all;
    for (const std::vector<u32> &part : read)
    {
        for (u32 writer = 0; writer < kThreads; ++writer)
        {
            const auto isOthers = [writer](u32 entry) { return entry / kEntries != writer; };
            std::vector<u32> own = part;
            own.erase(std::remove_if(own.begin(), own.end(), isOthers), own.end());
            EXPECT_TRUE(std::is_sorted(own.begin(), own.end()));
        }
        all.insert(all.end(), part.begin(), part.end());
    }
    std::sort(all.begin(), all.end());
    ASSERT_EQ(all.size(), kThreads * kEntries);
    EXPECT_EQ(std::unique(all.begin(), all.end()), all.end());
}

TEST(SemaphoreRing, TryingNeverWaits)
{
    SemaphoreRing<u32> ring(2);
    u32 entry = 0;
    EXPECT_FALSE(ring.TryPop(entry));
    EXPECT_TRUE(ring.TryPush(1));
    EXPECT_TRUE(ring.TryPush(2));
    EXPECT_FALSE(ring.TryPush(3));
    EXPECT_TRUE(ring.TryPop(entry));
    EXPECT_EQ(entry, 1u);
}

namespace
{
/// Keeps a queue's thread busy until it is opened.
struct Gate
{
    Semaphore mReached{0, 1};
    Semaphore mOpen{0, 1};

    static void Pass(void *gate, u64)
    {
        static_cast<Gate *>(gate)->mReached.SignalSemaphore();
        static_cast<Gate *>(gate)->mOpen.WaitSemaphore();
    }
};
}

static void AppendNumber(void *numbers, u64 value)
{
    static_cast<std::vector<u64> *>(numbers)->push_back(value);
}

TEST(WorkerQueue, RunsRequestsInOrderAndRefusesThemWhenFull)
{
    std::vector<u64> numbers;
    Gate first;
    Gate last;
    WorkerQueue queue(4, 1, StackClass::Small, "Test queue");
    queue.PostWorkerJob(Gate::Pass, &first, 0);
    first.mReached.WaitSemaphore();
    for (u64 number = 0; number < 4; ++number)
    {
        EXPECT_TRUE(queue.TryPostWorkerJob(AppendNumber, &numbers, number));
    }
    EXPECT_FALSE(queue.TryPostWorkerJob(AppendNumber, &numbers, 99));
    first.mOpen.SignalSemaphore();
    queue.PostWorkerJob(AppendNumber, &numbers, 4); // waits for room
    queue.PostWorkerJob(Gate::Pass, &last, 0);
    last.mReached.WaitSemaphore();
    EXPECT_EQ(numbers, (std::vector<u64>{0, 1, 2, 3, 4}));
    last.mOpen.SignalSemaphore();
}

TEST(WorkerQueue, EndsWithRequestsLeft)
{
    for (u32 turn = 0; turn < 100; ++turn)
    {
        std::atomic<u32> calls = 0;
        const auto count = [](void *counter, u64) { ++*static_cast<std::atomic<u32> *>(counter); };
        WorkerQueue queue(1 + turn % 3, 2, StackClass::Small, "Test queue");
        for (u32 request = 0; request < 5; ++request)
        {
            queue.PostWorkerJob(count, &calls, 0);
        }
    }
}
}
