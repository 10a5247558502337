#pragma once

// The clock beneath all others: it only goes forwards, in steps of 100 ns from an arbitrary start. Thread-safe.

#include "core/types.h"

namespace Kovra
{
inline constexpr u64 kTicksPerSecond = 10'000'000;

u64 ReadPerformanceCounter();

/// 0 only yields to other threads.
void SleepMicroseconds(u32 microseconds);

/// Rounds down to whole milliseconds.
void SleepSeconds(f32 seconds);

/// Source of the time.
struct ClockSource
{
    u64 (*mNow)();
    void (*mSleep)(u32 microseconds); // must let mNow go on, also for 0
};

/// For tests that control the time themselves. Null restores the system's clock.
void SetClockSource(const ClockSource *source);
}
