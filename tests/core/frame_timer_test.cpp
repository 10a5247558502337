/*
 * Drives the global frame timer with a test clock, so that frame lengths are exact. The fixture
 * restarts the timers around each test, and RunFrames moves the clock and lets the timer measure
 * the step. The tests follow real, scaled and paused time, then the game clock that is steered by
 * samples from a host. Two tests of sleeping close the file, the last one on the system clock.
 */
#include "core/time/frame_timer.h"

#include "core/time/clock.h"
#include "tests/support/test_clock.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace Kovra
{
class FrameTimerTest : public testing::Test
{
protected:
    // mClock is a member and so exists before this body runs; the timers start from the test
    // clock.
    FrameTimerTest() { StartTimers(); }
    ~FrameTimerTest() override
    {
        // gFrameTimer outlives the test, so its limit is put back before the next one.
        gFrameTimer.mBackgroundRateLimit = 0.0f;
        StartTimers();
    }

    void RunFrames(u32 count, f64 seconds)
    {
        for (u32 frame = 0; frame < count; ++frame)
        {
            mClock.Advance(seconds);
            UpdateFrameTimer();
        }
    }

    TestClock mClock;
};

TEST_F(FrameTimerTest, CarriesPartsOfMilliseconds)
{
    RunFrames(60, 0.0167);
    // 60 frames of 16.7 ms make 1002 ms; cutting each frame to 16 ms would give 960.
    EXPECT_EQ(gFrameTimer.mMilliseconds, 1002u);
    EXPECT_EQ(gFrameTimer.mFrameCounter, 60u);
    EXPECT_NEAR(gFrameTimer.mAverageFrameRate, 59.9f, 0.1f);
    EXPECT_NEAR(gFrameTimer.mUnscaledTime, 1.002f, 0.0001f);

    mClock.Advance(0.0042);
    // Read between two frames: 1002 + 4.2 ms, cut to whole milliseconds.
    EXPECT_EQ(GetPreciseTimeMs(), 1006u);
    EXPECT_EQ(GetElapsedTicks(), 42000u);
}

TEST_F(FrameTimerTest, LongFrameCountsAsFifthOfASecond)
{
    RunFrames(1, 600.0);
    // The frame time is capped at 0.2 s, while the millisecond count and the game clock take in
    // the full 600 s.
    EXPECT_FLOAT_EQ(gFrameTimer.mFrameTime, 0.2f);
    EXPECT_FLOAT_EQ(gFrameTimer.mFrameRate, 5.0f);
    EXPECT_EQ(gFrameTimer.mMilliseconds, 600000u);
    EXPECT_FLOAT_EQ(gFrameTimer.mGameClock, 600.0f);
}

TEST_F(FrameTimerTest, PauseAndScaleChangeGameTimeOnly)
{
    gFrameTimer.mTimeScale = 0.5f;
    RunFrames(10, 0.1);
    gFrameTimer.mPaused = true;
    RunFrames(10, 0.1);
    EXPECT_EQ(gFrameTimer.mScaledFrameTime, 0.0f);
    EXPECT_EQ(GetGameTimeScale(), 0.0f);
    // One second at half speed gives 0.5, and the paused second adds nothing.
    EXPECT_NEAR(gFrameTimer.mScaledTime, 0.5f, 0.0001f);
    EXPECT_NEAR(gFrameTimer.mUnscaledTime, 2.0f, 0.0001f);
    EXPECT_NEAR(gFrameTimer.mGameClock, 2.0f, 0.0001f);
}

TEST_F(FrameTimerTest, BackgroundWindowWaitsForItsTurn)
{
    gFrameTimer.mBackgroundRateLimit = 20.0f;
    RunFrames(20, 0.01);
    // At 20 frames a second a frame lasts 50 ms, so the timer waits about 40 ms after each 10, and
    // 20 frames make 1000 ms.
    EXPECT_GE(gFrameTimer.mMilliseconds, 1000u);
    EXPECT_LE(gFrameTimer.mMilliseconds, 1004u);
    RunFrames(1, 0.08);
    EXPECT_NEAR(gFrameTimer.mFrameTime, 0.08f, 0.0001f);
}

/// Servers run for weeks.
TEST_F(FrameTimerTest, ClocksGoOnAfterAWeek)
{
    constexpr f32 kWeek = 7 * 24 * 3600;
    SyncGameClock(kWeek, true);
    RunFrames(1000, 0.01);
    // At 604800 a 32-bit float moves in steps of 0.0625, so adding 0.01 to one would change
    // nothing; the small parts must be kept elsewhere.
    EXPECT_NEAR(gFrameTimer.mGameClock, kWeek + 10.0f, 0.05f);
}

TEST_F(FrameTimerTest, GameClockFollowsTheHostSmoothly)
{
    SyncGameClock(100.0f, false);
    EXPECT_EQ(gFrameTimer.mGameClock, 100.0f);

    f64 host = 100.5;
    for (u32 frame = 0; frame < 200; ++frame)
    {
        const f32 before = gFrameTimer.mGameClock;
        RunFrames(1, 0.02);
        host += 0.02;
        SyncGameClock(static_cast<f32>(host), false);
        const f32 step = gFrameTimer.mGameClock - before;
        ASSERT_GE(step, 0.0f);
        // About twice the frame's 0.02 s: the clock closes the gap of half a second bit by bit, in
        // 25 frames or more.
        ASSERT_LE(step, 0.0403f);
    }
    EXPECT_NEAR(gFrameTimer.mGameClock, host, 0.02);
}

TEST_F(FrameTimerTest, GameClockJumpsWhenTheHostIsFarAway)
{
    SyncGameClock(100.0f, true);
    for (u32 sample = 0; sample < 29; ++sample)
    {
        SyncGameClock(500.0f, false);
    }
    EXPECT_EQ(gFrameTimer.mGameClock, 100.0f); // one sample still disagrees
    SyncGameClock(500.0f, false);
    EXPECT_EQ(gFrameTimer.mGameClock, 500.0f);
}

TEST_F(FrameTimerTest, BadSamplesLeaveTheGameClockAlive)
{
    SyncGameClock(10.0f, true);
    SyncGameClock(std::numeric_limits<f32>::quiet_NaN(), false);
    SyncGameClock(std::numeric_limits<f32>::infinity(), true);
    for (u32 sample = 0; sample < 15; ++sample) // half of them: two groups of one size
    {
        SyncGameClock(11.0f, false);
    }
    RunFrames(1, 0.02);
    // The bad samples are ignored. The clock gains 0.02 for the frame and 0.02 on the way to 11,
    // without a jump.
    EXPECT_NEAR(gFrameTimer.mGameClock, 10.04f, 0.001f);
}

TEST(Clock, SleepsWholeMilliseconds)
{
    const TestClock clock;
    const u64 start = ReadPerformanceCounter();
    SleepSeconds(0.0009f);
    SleepSeconds(-1.0f);
    SleepSeconds(std::numeric_limits<f32>::quiet_NaN());
    EXPECT_EQ(ReadPerformanceCounter() - start, 0u);
    SleepSeconds(0.0505f);
    // 50.5 ms is cut to 50, a twentieth of a second.
    EXPECT_EQ(ReadPerformanceCounter() - start, kTicksPerSecond / 20);
}

TEST(Clock, SystemClockGoesOnWhileSleeping)
{
    const u64 start = ReadPerformanceCounter();
    SleepSeconds(0.01f);
    EXPECT_GE(ReadPerformanceCounter() - start, kTicksPerSecond / 100);
}
}
