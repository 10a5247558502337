#include "game/objects/deferred_spawns.h"

#include "core/containers/dynamic_array.h"
#include "game/objects/body_piece.h"

#include <utility>

namespace Kovra
{
static constexpr u32 kMostObjects = 32;

static DynamicArray<DeferredSpawn> sRequests;
static SpawnedObject *sFirstObject;

void RequestSpawn(const DeferredSpawn &request)
{
    if (sRequests.GetCount() == kMostObjects)
    {
        sRequests.RemoveArrayElements(0);
    }
    if (sRequests.ReserveArray(kMostObjects))
    {
        sRequests.AppendToArray(request);
    }
}

SpawnedObject::SpawnedObject(f32 lifetime) : mLifetime(lifetime), mNext(sFirstObject)
{
    sFirstObject = this;
}

SpawnedObject::~SpawnedObject()
{
    SpawnedObject **link = &sFirstObject;
    while (*link != this)
    {
        link = &(*link)->mNext;
    }
    *link = mNext;
}

void CapSpawnedObjects()
{
    u32 count = sRequests.GetCount();
    SpawnedObject *shortest = nullptr;
    for (SpawnedObject *object = sFirstObject; object; object = object->mNext)
    {
        if (object->mIsPersistent || object->mIsExpired)
        {
            continue;
        }
        ++count;
        if (!shortest || object->mLifetime < shortest->mLifetime)
        {
            shortest = object;
        }
    }
    if (count > kMostObjects && shortest)
    {
        shortest->mIsExpired = true;
        shortest->Expire();
    }
}

void SpawnRequestedObjects()
{
    // Requests that arrive while these are carried out wait for the next frame.
    DynamicArray<DeferredSpawn> requests = std::move(sRequests);
    for (const DeferredSpawn &request : requests)
    {
        CreateBodyPiece(request);
    }
}

void ForgetSpawnRequests()
{
    sRequests.ClearBuffer();
}
}
