/*
 * Passes time queries and sleeps to an exchangeable source, the system's by default, through one
 * atomic pointer.
 */
#include "core/time/clock.h"

#include "platform/system/clock.h"

#include <algorithm>
#include <atomic>

namespace Kovra
{
static constexpr ClockSource kSystemClock = {ReadSystemTicks, SleepSystemThread};

static std::atomic<const ClockSource *> sSource = &kSystemClock;

void SetClockSource(const ClockSource *source)
{
    // Keeps only the pointer, so the source must live as long as it is set.
    sSource = source ? source : &kSystemClock;
}

u64 ReadPerformanceCounter()
{
    return sSource.load(std::memory_order_acquire)->mNow();
}

void SleepMicroseconds(u32 microseconds)
{
    sSource.load(std::memory_order_acquire)->mSleep(microseconds);
}

void SleepSeconds(f32 seconds)
{
    constexpr f32 kLongest = 4000.0f; // what microseconds can count
    const f32 milliseconds = std::min(seconds, kLongest) * 1000.0f;
    // Also false for NaN and negative values. Less than 1 ms returns without even yielding; 2.5 ms
    // sleeps for 2000 microseconds.
    if (milliseconds >= 1.0f)
    {
        SleepMicroseconds(static_cast<u32>(milliseconds) * 1000);
    }
}
}
