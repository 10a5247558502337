#pragma once

// The clocks of the game. They stand still within a frame and go on with UpdateFrameTimer.

#include "core/types.h"

namespace Kovra
{
/// The main thread writes; jobs that it waits for may read. Other threads take GetPreciseTimeMs.
struct FrameTimer
{
    // Real time. A frame counts for at most a fifth of a second.
    f32 mFrameTime;    // seconds
    f32 mUnscaledTime; // seconds, sum of the frame times
    f32 mFrameRate;    // frames per second
    f32 mAverageFrameRate;
    u32 mFrameCounter;
    u32 mMilliseconds; // since StartTimers, long frames in full

    // Game time: real time by the scale, none while paused.
    f32 mScaledFrameTime;
    f32 mScaledTime;
    f32 mTimeScale; // the game flow sets these two
    bool mPaused;

    // Seconds, the same on all machines of a network game. Goes on while paused.
    f32 mGameClock;
    bool mGameClockSynchronised; // has had a sample

    /// Frames per second that a window in the background may take, 0 for as many as it can. The window sets it.
    f32 mBackgroundRateLimit;
};

extern FrameTimer gFrameTimer;

/// Start-up step: everything from zero.
void StartTimers();

/// Everything but the millisecond clock and the frame counter from zero.
void InitFrameTimer();

/// Between two worlds, as nothing in one could stand it: after days its steps would grow.
void RestartGameTime();

/// Once a frame. Waits when there is a rate limit.
void UpdateFrameTimer();

/// A factor, not a duration: 1 unless the game runs slower or faster, 0 while paused.
f32 GetGameTimeScale();

/// A time stamp of the host, in seconds. The game clock follows the stamps smoothly; a reset sets it at once.
void SyncGameClock(f32 sample, bool reset);

/// Clock ticks since the frame began.
u32 GetElapsedTicks();

/// Milliseconds since StartTimers, the running frame included. Any thread.
u32 GetPreciseTimeMs();
}
