#include "platform/graphics/objects.h"

#include "platform/graphics/device.h"
#include "platform/graphics/frames.h"
#include "platform/graphics/list.h"

#include <atomic>
#include <cstdio>

namespace Kovra
{
namespace
{
struct RetiredBuffer
{
    VkBuffer mBuffer;
    DeviceMemory mMemory;
    u64 mLastUse;
};
}

/// Every object stands in one of two lists: those that somebody holds, and those that wait for their last frame, in the
/// order of release.
struct ObjectList
{
    void Add(GraphicsObject *object)
    {
        object->mPrevious = mLast;
        object->mNext = nullptr;
        (mLast ? mLast->mNext : mFirst) = object;
        mLast = object;
        ++mCount;
    }

    void Remove(GraphicsObject *object)
    {
        (object->mPrevious ? object->mPrevious->mNext : mFirst) = object->mNext;
        (object->mNext ? object->mNext->mPrevious : mLast) = object->mPrevious;
        --mCount;
    }

    /// Deletes the first object if its last frame is done, or all frames are.
    bool DeleteFirst(bool allDone);

    /// Frees the objects' parts in the device. The objects themselves stay with their holders.
    void FreeDeviceParts();

    GraphicsObject *mFirst = nullptr;
    GraphicsObject *mLast = nullptr;
    u32 mCount = 0;
};

static ReentrantLock sLock;
static ObjectList sHeld;
static ObjectList sReleased;
static List<RetiredBuffer> sRetiredBuffers;

GraphicsObject::GraphicsObject()
{
    ScopedLock lock(sLock);
    sHeld.Add(this);
}

GraphicsObject::~GraphicsObject() = default;

void GraphicsObject::AddReference()
{
    std::atomic_ref<u32>(mReferences).fetch_add(1, std::memory_order_relaxed);
}

void GraphicsObject::Release()
{
    if (std::atomic_ref<u32>(mReferences).fetch_sub(1, std::memory_order_acq_rel) == 1)
    {
        ScopedLock lock(sLock);
        sHeld.Remove(this);
        mLastUse = GetCurrentFrame();
        if (gVulkan.mDevice)
        {
            sReleased.Add(this);
            return;
        }
    }
    else
    {
        return;
    }
    delete this; // it has outlived the device
}

bool ObjectList::DeleteFirst(bool allDone)
{
    GraphicsObject *object;
    {
        ScopedLock lock(sLock);
        object = mFirst;
        if (!object || !(allDone || gVulkan.mFrames.IsFinished(object->mLastUse)))
        {
            return false;
        }
        Remove(object);
    }
    delete object; // may release others, which wait in their turn
    return true;
}

void ObjectList::FreeDeviceParts()
{
    for (GraphicsObject *object = mFirst; object; object = object->mNext)
    {
        std::fprintf(stderr, "Graphics: a %s was not released\n", object->GetKindName());
        object->FreeDeviceParts();
    }
}

static bool FreeFirstBuffer(bool allDone)
{
    RetiredBuffer buffer;
    {
        ScopedLock lock(sLock);
        if (sRetiredBuffers.GetCount() == 0 || !(allDone || gVulkan.mFrames.IsFinished(sRetiredBuffers[0].mLastUse)))
        {
            return false;
        }
        buffer = sRetiredBuffers[0];
        sRetiredBuffers.Remove(0);
    }
    DestroyVulkanBuffer(buffer.mBuffer, buffer.mMemory);
    return true;
}

static void Collect(bool allDone)
{
    while (sReleased.DeleteFirst(allDone))
    {
    }
    while (FreeFirstBuffer(allDone))
    {
    }
}

void CollectObjects()
{
    Collect(false);
}

void FreeAllObjects()
{
    Collect(true);
    ScopedLock lock(sLock);
    sHeld.FreeDeviceParts();
}

void RetireBuffer(VkBuffer buffer, const DeviceMemory &memory)
{
    ScopedLock lock(sLock);
    sRetiredBuffers.Add({buffer, memory, GetCurrentFrame()});
}

u32 GraphicsDevice::GetLiveObjectCount()
{
    ScopedLock lock(sLock);
    return sHeld.mCount;
}
}
