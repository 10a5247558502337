#pragma once

#include "core/types.h"

namespace Kovra
{
/// Counts up to a maximum; waiting takes one from the count. Any thread.
class Semaphore
{
public:
    constexpr Semaphore(u32 initial, u32 maximum) : mCount(initial), mMaximum(maximum) {}
    Semaphore(const Semaphore &) = delete;
    Semaphore &operator=(const Semaphore &) = delete;

    void WaitSemaphore();

    /// Takes a count if there is one, never waits.
    [[nodiscard]] bool TryAcquireSemaphore();

    /// False when the count stands at its maximum; it then stays there.
    bool SignalSemaphore();

private:
    u32 mCount;
    u32 mMaximum;
};
}
