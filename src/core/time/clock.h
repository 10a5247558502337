#pragma once

// The clock beneath all others: it only goes forwards, in steps of 100 ns from an unknown start. Any thread.

#include "core/types.h"

namespace Kovra
{
inline constexpr u64 kTicksPerSecond = 10'000'000;

u64 ReadPerformanceCounter();

/// 0 only lets other threads run.
void SleepMicroseconds(u32 microseconds);

/// Whole milliseconds; the rest is dropped.
void SleepSeconds(f32 seconds);

/// Where time comes from.
struct ClockSource
{
    u64 (*mNow)();
    void (*mSleep)(u32 microseconds); // must let mNow go on, also for 0
};

/// For tests that drive time themselves. Null: the system's clock again.
void SetClockSource(const ClockSource *source);
}
