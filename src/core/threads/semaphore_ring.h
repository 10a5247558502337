#pragma once

#include "core/threads/lock.h"
#include "core/threads/semaphore.h"
#include "core/types.h"

namespace Kovra
{
/// A queue that passes small values between threads, in order. Thread-safe.
template <class T>
class SemaphoreRing
{
public:
    explicit SemaphoreRing(u32 capacity)
        : mEntries(new T[capacity]), mCapacity(capacity), mFreeSlots(capacity, capacity), mUsedSlots(0, capacity)
    {
    }
    ~SemaphoreRing() { delete[] mEntries; }
    SemaphoreRing(const SemaphoreRing &) = delete;
    SemaphoreRing &operator=(const SemaphoreRing &) = delete;

    /// Waits while the ring is full.
    void Push(const T &entry)
    {
        mFreeSlots.WaitSemaphore();
        Write(entry);
    }

    /// Returns false if the ring is full.
    [[nodiscard]] bool TryPush(const T &entry)
    {
        const bool isFree = mFreeSlots.TryAcquireSemaphore();
        if (isFree)
        {
            Write(entry);
        }
        return isFree;
    }

    /// Waits while the ring is empty.
    T Pop()
    {
        mUsedSlots.WaitSemaphore();
        return Read();
    }

    /// Returns false if the ring is empty.
    [[nodiscard]] bool TryPop(T &outEntry)
    {
        const bool isUsed = mUsedSlots.TryAcquireSemaphore();
        if (isUsed)
        {
            outEntry = Read();
        }
        return isUsed;
    }

private:
    // The index and its entry change under one lock: otherwise a slot could be read before it is written, or vice
    // versa.
    void Write(const T &entry)
    {
        {
            const ScopedLock lock(mLock);
            mEntries[mWriteIndex] = entry;
            mWriteIndex = (mWriteIndex + 1) % mCapacity;
        }
        mUsedSlots.SignalSemaphore();
    }

    T Read()
    {
        T entry;
        {
            const ScopedLock lock(mLock);
            entry = mEntries[mReadIndex];
            mReadIndex = (mReadIndex + 1) % mCapacity;
        }
        mFreeSlots.SignalSemaphore();
        return entry;
    }

    T *mEntries;
    u32 mCapacity;
    u32 mWriteIndex = 0;
    u32 mReadIndex = 0;
    Semaphore mFreeSlots;
    Semaphore mUsedSlots;
    ReentrantLock mLock;
};
}
