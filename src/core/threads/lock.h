#pragma once

#include "core/types.h"

namespace Kovra
{
/// The program's only kind of lock. The thread that holds it may lock it again, and must unlock it as often. Keep it
/// next to the data that it protects, and hold it for one operation only. Thread-safe.
class ReentrantLock
{
public:
    ReentrantLock();
    ~ReentrantLock();
    ReentrantLock(const ReentrantLock &) = delete;
    ReentrantLock &operator=(const ReentrantLock &) = delete;

    void Lock();

    /// Does nothing while the calling thread doesn't hold the lock.
    void Unlock();

private:
    alignas(8) u8 mMutex[40];
    u64 mOwner = 0; // written only by the thread that holds the lock, read by any
    u32 mDepth = 0;
};

class ScopedLock
{
public:
    explicit ScopedLock(ReentrantLock &lock) : mLock(lock) { mLock.Lock(); }
    ~ScopedLock() { mLock.Unlock(); }
    ScopedLock(const ScopedLock &) = delete;
    ScopedLock &operator=(const ScopedLock &) = delete;

private:
    ReentrantLock &mLock;
};
}
