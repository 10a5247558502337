#pragma once

#include "core/types.h"

namespace Kovra
{
/// Counts up to a maximum; waiting takes one from the count. Thread-safe.
class Semaphore
{
public:
    constexpr Semaphore(u32 initial, u32 maximum) : mCount(initial), mMaximum(maximum) {}
    Semaphore(const Semaphore &) = delete;
    Semaphore &operator=(const Semaphore &) = delete;

    void WaitSemaphore();

    /// Takes one from the count if possible; never waits.
    [[nodiscard]] bool TryAcquireSemaphore();

    /// Returns false if the count is at its maximum, and doesn't change it.
    bool SignalSemaphore();

private:
    u32 mCount;
    u32 mMaximum;
};
}
