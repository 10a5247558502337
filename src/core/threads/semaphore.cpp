#include "core/threads/semaphore.h"

#include <atomic>

namespace Kovra
{
bool Semaphore::TryAcquireSemaphore()
{
    std::atomic_ref<u32> count(mCount);
    u32 seen = count.load();
    while (seen != 0)
    {
        if (count.compare_exchange_weak(seen, seen - 1))
        {
            return true;
        }
    }
    return false;
}

void Semaphore::WaitSemaphore()
{
    while (!TryAcquireSemaphore())
    {
        std::atomic_ref<u32>(mCount).wait(0);
    }
}

bool Semaphore::SignalSemaphore()
{
    std::atomic_ref<u32> count(mCount);
    u32 seen = count.load();
    do
    {
        if (seen >= mMaximum)
        {
            return false;
        }
    } while (!count.compare_exchange_weak(seen, seen + 1));
    // A waiter may have taken the count and freed the semaphore by now; waking needs no more than its address.
    count.notify_one();
    return true;
}
}
