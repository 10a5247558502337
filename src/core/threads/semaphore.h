#pragma once

#include "core/threads/lock.h"

namespace Kovra
{
/// Counts up to a maximum; waiting takes one from the count. Any thread.
class Semaphore
{
public:
    Semaphore(u32 initial, u32 maximum) : mCount(initial), mMaximum(maximum) {}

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
