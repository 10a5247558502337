#include "ai/control/tick_scheduler.h"
#include "core/maths/random.h"
#include "core/time/frame_timer.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

namespace Kovra
{
namespace
{
// A clock that only work moves on.
f32 sElapsed;

struct Worker
{
    TickScheduler *mScheduler;
    f32 mCost; // seconds
    i32 mHandle = -1;
    u32 mRuns = 0;
    f32 mSteps = 0;
    bool mLeaves = false;
};

void Work(void *object, f32 step)
{
    auto &worker = *static_cast<Worker *>(object);
    ++worker.mRuns;
    worker.mSteps += step;
    sElapsed += worker.mCost;
    if (worker.mLeaves)
    {
        worker.mScheduler->UnregisterTick(worker.mHandle);
    }
}

void RunFrame(TickScheduler &scheduler, f32 &now, f32 frame = 1 / 60.f)
{
    sElapsed = 0;
    now += frame;
    scheduler.UpdateTickScheduler({.mFrameTime = now, .mGetElapsed = [] { return sElapsed; }});
}
}

TEST(TickScheduler, SharesItsBudgetFairly)
{
    SeedRandom(5);
    gFrameTimer.mScaledTime = 0;
    TickScheduler scheduler(0.0015f);
    std::vector<Worker> workers(64, {&scheduler, 0.0001f});
    for (Worker &worker : workers)
    {
        worker.mHandle = scheduler.RegisterTick(0.1f, {Work, &worker});
        ASSERT_GE(worker.mHandle, 0);
    }
    f32 now = 0, longest = 0;
    for (u32 frame = 0; frame < 600; ++frame)
    {
        RunFrame(scheduler, now);
        longest = std::max(longest, sElapsed);
    }
    EXPECT_LE(longest, 0.0016f); // 64 at once would take 0.0064
    for (const Worker &worker : workers)
    {
        EXPECT_NEAR(worker.mRuns, 100u, 8u);
        EXPECT_NEAR(worker.mSteps, 10, 0.3f);
    }
}

TEST(TickScheduler, CallsNobodyWhoHasLeft)
{
    gFrameTimer.mScaledTime = 0;
    TickScheduler scheduler;
    Worker leaver{&scheduler, 0}, slow{&scheduler, 0.1f}, soon{&scheduler, 0};
    leaver.mLeaves = true;
    leaver.mHandle = scheduler.RegisterTick(0, {Work, &leaver});
    slow.mHandle = scheduler.RegisterTick(0, {Work, &slow});
    soon.mHandle = scheduler.RegisterTick(1000, {Work, &soon});
    EXPECT_EQ(scheduler.RegisterTick(-1, {Work, &soon}), -1);
    f32 now = 0;
    for (u32 frame = 0; frame < 10; ++frame)
    {
        RunFrame(scheduler, now);
    }
    EXPECT_EQ(leaver.mRuns, 1u);
    EXPECT_GE(slow.mRuns, 9u); // the first of a frame always runs, however long it takes
    EXPECT_EQ(soon.mRuns, 0u);
    scheduler.UnregisterTick(slow.mHandle);
    scheduler.RequestTickSoon(soon.mHandle);
    RunFrame(scheduler, now);
    EXPECT_EQ(soon.mRuns, 1u);
    EXPECT_EQ(scheduler.GetCount(), 1u);
}

TEST(TickScheduler, ServesThoseInAHurryInTheirOrder)
{
    gFrameTimer.mScaledTime = 0;
    TickScheduler scheduler;
    static std::vector<u32> sServed;
    sServed.clear();
    u32 numbers[] = {0, 1, 2, 3};
    i32 handles[4];
    for (u32 &number : numbers)
    {
        const auto serve = [](void *object, f32) { sServed.push_back(*static_cast<u32 *>(object)); };
        handles[number] = scheduler.RegisterTick(1000, {serve, &number});
    }
    for (const u32 hasty : {2, 0, 3, 0})
    {
        scheduler.RequestTickSoon(handles[hasty]);
    }
    f32 now = 0;
    RunFrame(scheduler, now);
    RunFrame(scheduler, now);
    EXPECT_EQ(sServed, (std::vector<u32>{2, 0, 3}));
}
}
