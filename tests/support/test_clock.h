#pragma once

#include "core/time/clock.h"

#include <atomic>

namespace Kovra
{
/// Stops time for its lifetime, except for what the test adds. Sleeping adds its time, too, instead of waiting.
class TestClock
{
public:
    TestClock()
    {
        static constexpr ClockSource kSource = {[] { return sTicks.load(); }, Sleep};
        SetClockSource(&kSource);
    }
    ~TestClock() { SetClockSource(nullptr); }
    TestClock(const TestClock &) = delete;
    TestClock &operator=(const TestClock &) = delete;

    static void Advance(f64 seconds) { sTicks += static_cast<u64>(seconds * kTicksPerSecond + 0.5); }

private:
    static void Sleep(u32 microseconds) { sTicks += microseconds == 0 ? 100 : microseconds * u64{10}; }

    static inline std::atomic<u64> sTicks = 0;
};
}
