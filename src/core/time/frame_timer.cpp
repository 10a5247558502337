#include "core/time/frame_timer.h"

#include "core/time/clock.h"

#include <algorithm>
#include <atomic>
#include <cmath>

namespace Kovra
{
static constexpr u32 kTicksPerMillisecond = kTicksPerSecond / 1000;
static constexpr f32 kFirstFrameRate = 60.0f;
static constexpr f32 kLowestFrameRate = 5.0f;

FrameTimer gFrameTimer = {
    .mFrameTime = 1.0f / kFirstFrameRate,
    .mFrameRate = kFirstFrameRate,
    .mAverageFrameRate = kFirstFrameRate,
    .mTimeScale = 1.0f,
};

namespace
{
/// Running sums in double precision: after three days a single can't take up a hundredth of a second any more, and a
/// server's clock would stand still.
struct Sums
{
    f64 mUnscaledTime;
    f64 mScaledTime;
    f64 mGameClock;
};

/// Time stamps of the host. They age with the local clock, so that all of them tell what the host's clock says now.
struct ClockSamples
{
    f64 mSamples[30];
    u32 mNext;
    f64 mDebt; // seconds that the game clock is ahead of them
};

struct FrameRates
{
    f32 mRates[10];
    u32 mNext;
};
}

static std::atomic<u64> sTimersStart; // ticks
static u64 sFrameStart;               // ticks
static Sums sSums;
static ClockSamples sSync;
static FrameRates sFrameRates;

void StartTimers()
{
    sTimersStart = ReadPerformanceCounter();
    gFrameTimer.mFrameCounter = 0;
    gFrameTimer.mMilliseconds = 0;
    InitFrameTimer();
}

void InitFrameTimer()
{
    sFrameStart = ReadPerformanceCounter();
    sSums = {};
    sSync = {};
    sFrameRates.mNext = 0;
    std::fill(std::begin(sFrameRates.mRates), std::end(sFrameRates.mRates), kFirstFrameRate);

    const FrameTimer last = gFrameTimer;
    gFrameTimer = {
        .mFrameTime = 1.0f / kFirstFrameRate,
        .mFrameRate = kFirstFrameRate,
        .mAverageFrameRate = kFirstFrameRate,
        .mFrameCounter = last.mFrameCounter,
        .mMilliseconds = last.mMilliseconds,
        .mTimeScale = 1.0f,
        .mBackgroundRateLimit = last.mBackgroundRateLimit,
    };
}

void RestartGameTime()
{
    constexpr f32 kLongAgo = 60; // seconds: who says that he did something at 0 may do it again
    sSums.mScaledTime = kLongAgo;
    gFrameTimer.mScaledTime = kLongAgo;
}

static void WaitForRateLimit()
{
    if (gFrameTimer.mBackgroundRateLimit <= 0.0f)
    {
        return;
    }
    const u64 deadline = sFrameStart + static_cast<u64>(kTicksPerSecond / gFrameTimer.mBackgroundRateLimit);
    for (u64 now = ReadPerformanceCounter(); now < deadline; now = ReadPerformanceCounter())
    {
        // A sleeper may wake late: the last millisecond only lets others run.
        const u64 left = deadline - now;
        SleepMicroseconds(left > kTicksPerMillisecond ? static_cast<u32>((left - kTicksPerMillisecond) / 10) : 0);
    }
}

static void UpdateFrameRate(u64 ticks)
{
    FrameTimer &timer = gFrameTimer;
    const f32 rate = ticks == 0 ? kFirstFrameRate : static_cast<f32>(kTicksPerSecond) / static_cast<f32>(ticks);
    timer.mFrameRate = std::max(rate, kLowestFrameRate);
    timer.mFrameTime = 1.0f / timer.mFrameRate;

    sFrameRates.mRates[sFrameRates.mNext] = timer.mFrameRate;
    sFrameRates.mNext = (sFrameRates.mNext + 1) % std::size(sFrameRates.mRates);
    f32 sum = 0.0f;
    for (const f32 each : sFrameRates.mRates)
    {
        sum += each;
    }
    timer.mAverageFrameRate = sum / std::size(sFrameRates.mRates);
}

/// Corrects the clock by about one frame of game time at most, so that it neither stops nor runs more than twice as
/// fast.
static void UpdateGameClock(f64 seconds)
{
    const f64 frameTime = gFrameTimer.mScaledFrameTime;
    f64 correction = 0.0;
    if (sSync.mDebt > 0.01)
    {
        correction = -std::min(frameTime * 0.99, sSync.mDebt);
    }
    else if (sSync.mDebt < -0.01)
    {
        correction = std::min(frameTime * 1.01, -sSync.mDebt);
    }
    sSync.mDebt += correction;
    for (f64 &sample : sSync.mSamples)
    {
        sample += seconds;
    }
    sSums.mGameClock += seconds + correction;
    gFrameTimer.mGameClock = static_cast<f32>(sSums.mGameClock);
}

void UpdateFrameTimer()
{
    WaitForRateLimit();
    const u64 now = ReadPerformanceCounter();
    const u64 ticks = now - sFrameStart;
    sFrameStart = now;

    FrameTimer &timer = gFrameTimer;
    timer.mMilliseconds = static_cast<u32>((now - sTimersStart) / kTicksPerMillisecond);
    ++timer.mFrameCounter;
    UpdateFrameRate(ticks);
    sSums.mUnscaledTime += timer.mFrameTime;
    timer.mUnscaledTime = static_cast<f32>(sSums.mUnscaledTime);

    timer.mScaledFrameTime = timer.mFrameTime * GetGameTimeScale();
    sSums.mScaledTime += timer.mScaledFrameTime;
    timer.mScaledTime = static_cast<f32>(sSums.mScaledTime);
    UpdateGameClock(static_cast<f64>(ticks) / kTicksPerSecond);
}

f32 GetGameTimeScale()
{
    return gFrameTimer.mPaused ? 0.0f : gFrameTimer.mTimeScale;
}

u32 GetElapsedTicks()
{
    return static_cast<u32>(ReadPerformanceCounter() - sFrameStart);
}

u32 GetPreciseTimeMs()
{
    return static_cast<u32>((ReadPerformanceCounter() - sTimersStart) / kTicksPerMillisecond);
}

static void SetGameClock(f64 seconds)
{
    sSums.mGameClock = seconds;
    gFrameTimer.mGameClock = static_cast<f32>(seconds);
    sSync.mDebt = 0.0;
}

/// Returns the weighted mean of the samples. The farther a sample is from the plain mean, the less it counts.
static f64 GetLikelyTime(f64 minimum, f64 maximum)
{
    f64 mean = 0.0;
    for (const f64 sample : sSync.mSamples)
    {
        mean += sample / std::size(sSync.mSamples);
    }
    const f64 farthest = std::max(mean - minimum, maximum - mean);
    f64 sum = 0.0;
    f64 weights = 0.0;
    for (const f64 sample : sSync.mSamples)
    {
        const f64 weight = farthest > 0.0 ? 1.0 - std::abs(sample - mean) / farthest : 0.0;
        sum += weight * sample;
        weights += weight;
    }
    // Two groups of the same size are equally far from the mean.
    return weights > 0.001 ? sum / weights : mean;
}

void SyncGameClock(f32 sample, bool reset)
{
    if (!std::isfinite(sample))
    {
        return; // it came over the network
    }
    if (reset || !gFrameTimer.mGameClockSynchronised)
    {
        gFrameTimer.mGameClockSynchronised = true;
        std::fill(std::begin(sSync.mSamples), std::end(sSync.mSamples), sample);
        SetGameClock(sample);
        return;
    }
    sSync.mSamples[sSync.mNext] = sample;
    sSync.mNext = (sSync.mNext + 1) % std::size(sSync.mSamples);

    const auto [minimum, maximum] = std::minmax_element(std::begin(sSync.mSamples), std::end(sSync.mSamples));
    const f64 likely = GetLikelyTime(*minimum, *maximum);
    sSync.mDebt = sSums.mGameClock - likely;
    if (std::abs(sSync.mDebt) > 1.0 && *maximum - *minimum < 0.1)
    {
        SetGameClock(likely);
    }
}
}
