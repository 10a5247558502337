#pragma once

// The game's clocks. They change only in UpdateFrameTimer, not during a frame.

#include "core/types.h"

namespace Kovra
{
/// Written by the main thread; jobs that it waits for may read it. Other threads use GetPreciseTimeMs.
struct FrameTimer
{
    // Real time. A frame counts for at most a fifth of a second.
    f32 mFrameTime;    // seconds
    f32 mUnscaledTime; // seconds, sum of the frame times
    f32 mFrameRate;    // frames per second
    f32 mAverageFrameRate;
    u32 mFrameCounter;
    u32 mMilliseconds; // since StartTimers, long frames in full

    // Game time: real time multiplied by the scale, none while paused.
    f32 mScaledFrameTime;
    f32 mScaledTime;
    f32 mTimeScale; // set by the game flow, like the next one
    bool mPaused;

    // Seconds, the same on all machines of a network game. Also runs while paused.
    f32 mGameClock;
    bool mGameClockSynchronised; // has had a sample

    /// Frames per second in a background window, 0 for no limit. Set by the window.
    f32 mBackgroundRateLimit;
};

extern FrameTimer gFrameTimer;

/// Start-up step: resets everything.
void StartTimers();

/// Resets everything except the millisecond clock and the frame counter.
void InitFrameTimer();

/// Restarts game time between two worlds, when nothing depends on it: its precision would suffer after days.
void RestartGameTime();

/// Once a frame. Waits if there is a rate limit.
void UpdateFrameTimer();

/// Returns a factor, not a duration: 1 at normal speed, 0 while paused.
f32 GetGameTimeScale();

/// sample: the host's time stamp in seconds. The game clock follows the samples smoothly; a reset sets it at once.
void SyncGameClock(f32 sample, bool reset);

/// Clock ticks since the frame began.
u32 GetElapsedTicks();

/// Milliseconds since StartTimers, including the current frame so far. Thread-safe.
u32 GetPreciseTimeMs();
}
