#include "render/core/render_lock.h"

#include "core/threads/lock.h"

namespace Kovra
{
// A lock goes to whoever asks first, and a thread that gives it back and asks again at once is always first. So who
// waits for the lock holds the door: nobody can pass.
static ReentrantLock sDoor;
static ReentrantLock sLock;

static thread_local u32 sDepth = 0;

void EnterRenderLock()
{
    if (sDepth++ == 0)
    {
        sDoor.Lock();
        sLock.Lock();
        sDoor.Unlock();
    }
}

void LeaveRenderLock()
{
    if (sDepth > 0 && --sDepth == 0)
    {
        sLock.Unlock();
    }
}

bool HoldsRenderLock()
{
    return sDepth > 0;
}
}
