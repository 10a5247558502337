#include "flow/handed_work.h"

#include "core/memory/aligned.h"
#include "core/threads/lock.h"
#include "core/time/clock.h"

#include <new>

namespace Kovra
{
namespace
{
struct Work
{
    void (*mRun)(void *);
    void (*mDrop)(void *);
    void *mItem;
    Work *mNext = nullptr;
};

/// A list in order of arrival. It is always taken as a whole, so that the loader thread seldom waits.
struct WorkList
{
    Work *mFirst = nullptr;
    Work *mLast = nullptr;
};

ReentrantLock sLock;
WorkList sHanded; // under the lock
Work *sTaken;     // main thread only; comes before the list
}

void HandToMainThread(void (*run)(void *), void (*drop)(void *), void *item)
{
    void *memory = AllocHeap(sizeof(Work));
    if (!memory)
    {
        drop(item);
        return;
    }
    Work *work = new (memory) Work{run, drop, item};
    ScopedLock lock(sLock);
    (sHanded.mLast ? sHanded.mLast->mNext : sHanded.mFirst) = work;
    sHanded.mLast = work;
}

/// Returns null if there is none.
static Work *TakeWork()
{
    if (!sTaken)
    {
        ScopedLock lock(sLock);
        sTaken = sHanded.mFirst;
        sHanded = {};
    }
    Work *work = sTaken;
    if (work)
    {
        sTaken = work->mNext;
    }
    return work;
}

bool RunHandedWork(u32 microseconds)
{
    const u64 end = ReadPerformanceCounter() + microseconds * (kTicksPerSecond / 1'000'000);
    while (Work *work = TakeWork())
    {
        const Work copy = *work;
        FreeHeap(work);
        copy.mRun(copy.mItem);
        if (ReadPerformanceCounter() >= end)
        {
            ScopedLock lock(sLock);
            return !sTaken && !sHanded.mFirst;
        }
    }
    return true;
}

void DropHandedWork()
{
    while (Work *work = TakeWork())
    {
        const Work copy = *work;
        FreeHeap(work);
        copy.mDrop(copy.mItem);
    }
}
}
