/*
 * Makes a std::mutex reentrant by noting the holder's mark and counting its locks: the first lock
 * takes the mutex, the last unlock releases it.
 */
#include "core/threads/lock.h"

#include <atomic>
#include <mutex>
#include <new>

namespace Kovra
{
static_assert(sizeof(std::mutex) <= 40 && alignof(std::mutex) <= 8);

// A thread is known by the address of a variable of its own.
static thread_local char sThreadMark;

static u64 GetThreadMark()
{
    return reinterpret_cast<u64>(&sThreadMark);
}

ReentrantLock::ReentrantLock()
{
    new (mMutex) std::mutex;
}

ReentrantLock::~ReentrantLock()
{
    reinterpret_cast<std::mutex *>(mMutex)->~mutex();
}

void ReentrantLock::Lock()
{
    std::atomic_ref<u64> owner(mOwner);
    // Relaxed order is enough: a thread finds its own mark only if it stored it itself, and the
    // mutex orders the protected data.
    if (owner.load(std::memory_order_relaxed) != GetThreadMark())
    {
        reinterpret_cast<std::mutex *>(mMutex)->lock();
        owner.store(GetThreadMark(), std::memory_order_relaxed);
    }
    ++mDepth;
}

void ReentrantLock::Unlock()
{
    std::atomic_ref<u64> owner(mOwner);
    if (owner.load(std::memory_order_relaxed) == GetThreadMark() && --mDepth == 0)
    {
        // Must precede the unlock, or it could erase the mark of the next holder.
        owner.store(0, std::memory_order_relaxed);
        reinterpret_cast<std::mutex *>(mMutex)->unlock();
    }
}
}
