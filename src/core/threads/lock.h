#pragma once

#include "core/types.h"

namespace Kovra
{
/// The program's one lock. A thread that holds it may lock it again; it must unlock as often. It stands inside what it
/// guards and is held for one operation. Any thread.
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
    u64 mOwner = 0; // written by its holder only, read by any thread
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
