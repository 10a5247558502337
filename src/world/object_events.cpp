#include "world/object_events.h"

#include "core/containers/hash_table.h"
#include "core/containers/sorted_array.h"
#include "core/time/frame_timer.h"
#include "physics/physics.h"
#include "world/container_record.h"
#include "world/object_store.h"
#include "world/physics_blocks.h"
#include "world/world_objects.h"

#include <algorithm>

namespace Kovra
{
namespace
{
struct ObjectEvent
{
    f32 mKey; // when it is due, in scaled time
    ObjectReference mObject;
    u32 mEvent;
};

struct ListEntry
{
    u64 mKey; // container and path
    bool mIsGone;
};

constexpr u32 kMostEvents = 1024;

SortedArray<ObjectEvent> sEvents;
SortedArray<ListEntry> sUpdated;
constinit HashTable<ObjectReference> sBodies{4096}; // whose objects follow them
DynamicArray<BodyId> sMoving;                       // of those, in the last frame
constinit HashTable<bool> sChangedClients{64};
constinit HashTable<bool> sChangedEntities{64};
}

ContainerHooks gContainerHooks;

static constexpr u64 GetListKey(const ObjectReference &object)
{
    return u64(object.mContainer) << 32 | object.mPath;
}

// Events

void ScheduleObjectEvent(f32 delay, const ObjectReference &object, u32 event)
{
    if (object.mPath != kNoPath && sEvents.GetCount() < kMostEvents && sEvents.ReserveArray(kMostEvents))
    {
        sEvents.InsertSortedEntry({gFrameTimer.mScaledTime + delay, object, event});
    }
}

bool RemoveObjectEvents(const ObjectReference &object)
{
    ObjectEvent *end = std::remove_if(
        sEvents.begin(), sEvents.end(), [&object](const ObjectEvent &event) { return event.mObject == object; });
    const u32 left = u32(end - sEvents.GetData());
    const bool hadSome = left != sEvents.GetCount();
    sEvents.TruncateArray(left);
    return hadSome;
}

bool AreBlastsPending()
{
    return std::any_of(sEvents.begin(),
                       sEvents.end(),
                       [](const ObjectEvent &event)
                       {
                           const WorldObject *object = ResolveObjectReference(event.mObject);
                           return object && object->GoesOffOnce(event.mEvent);
                       });
}

/// Events without a delay are handled in the same frame. If objects keep scheduling them, the rest waits for the next
/// frame.
static void RunDueObjectEvents()
{
    const f32 now = gFrameTimer.mScaledTime;
    for (u32 i = 0; i < kMostEvents && !sEvents.IsEmpty() && sEvents[0].mKey <= now; ++i)
    {
        const ObjectEvent event = sEvents[0];
        sEvents.RemoveArrayElements(0);
        if (WorldObject *object = ResolveObjectReference(event.mObject))
        {
            object->HandleEvent(event.mEvent);
        }
    }
}

// Objects that are updated in each frame

bool AddToUpdateList(const ObjectReference &object)
{
    if (ListEntry *entry = sUpdated.FindSortedEntry(GetListKey(object)))
    {
        entry->mIsGone = false;
        return true;
    }
    return object.mPath != kNoPath && sUpdated.GrowArray() && sUpdated.InsertSortedEntry({GetListKey(object), false});
}

/// The entry itself goes with the next walk.
void RemoveFromUpdateList(const ObjectReference &object)
{
    if (ListEntry *entry = sUpdated.FindSortedEntry(GetListKey(object)))
    {
        entry->mIsGone = true;
    }
}

static void UpdateListedObjects()
{
    // Updates may add and remove any entry, so the next one is looked for by its key.
    for (u32 i = 0; i < sUpdated.GetCount();)
    {
        const u64 key = sUpdated[i].mKey;
        WorldObject *object = sUpdated[i].mIsGone ? nullptr : ResolveObjectReference({u32(key >> 32), u32(key)});
        if (!object)
        {
            sUpdated.RemoveArrayElements(i);
            continue;
        }
        object->Update();
        i = sUpdated.GetLowerBound(key + 1);
    }
}

// Bodies

void AddToBodySyncList(BodyId body, const ObjectReference &object)
{
    sBodies.RemoveHashEntry(u32(body));
    sBodies.InsertHashEntry(u32(body), object);
}

void RemoveFromBodySyncList(BodyId body)
{
    sBodies.RemoveHashEntry(u32(body));
}

static void SyncObjectOfBody(BodyId body)
{
    const ObjectReference *followed = sBodies.FindHashEntry(u32(body));
    if (WorldObject *object = followed ? ResolveObjectReference(*followed) : nullptr)
    {
        object->SyncFromBody();
    }
}

void UpdateObjectPlaces()
{
    // One that has come to rest is drawn between its last two steps, and is followed once more.
    for (BodyId body : sMoving)
    {
        SyncObjectOfBody(body);
    }
    sMoving.TruncateArray(0);
    for (BodyId body : GetAwakeBodies())
    {
        if (sBodies.FindHashEntry(u32(body)))
        {
            SyncObjectOfBody(body);
            sMoving.GrowAndAppend(body);
        }
    }
}

void ForgetObject(const ObjectReference &object)
{
    if (object.mPath != kNoPath)
    {
        RemoveFromUpdateList(object);
        RemoveObjectEvents(object);
    }
}

// Containers

void MarkClientForRefresh(EntityId container)
{
    sChangedClients.InsertHashEntry(container, true);
}

void MarkEntityForRefresh(EntityId container)
{
    sChangedEntities.InsertHashEntry(container, true);
}

/// A refresh may mark others, and itself, for the next frame.
static void Refresh(HashTable<bool> &containers, void (*refresh)(EntityId container))
{
    if (containers.IsEmpty())
    {
        return;
    }
    DynamicArray<EntityId> marked;
    for (auto &entry : containers)
    {
        marked.GrowAndAppend(entry.mKey);
    }
    containers.ClearHashTable();
    for (EntityId container : marked)
    {
        if (refresh)
        {
            refresh(container);
        }
    }
}

static void RefreshMarkedContainers()
{
    Refresh(sChangedClients, gContainerHooks.mRefreshClient);
    Refresh(sChangedEntities, gContainerHooks.mRefreshEntity);
}

static void ClearObjectLists()
{
    sEvents.TruncateArray(0);
    sUpdated.TruncateArray(0);
    sBodies.ClearHashTable();
    sMoving.TruncateArray(0);
    sChangedClients.ClearHashTable();
    sChangedEntities.ClearHashTable();
}

// The task

void UpdateWorldObjects()
{
    AssignPhysicsBlocks();
    RunDueObjectEvents();
    UpdateListedObjects();
    RefreshMarkedContainers();
}

void ResetWorldObjects()
{
    ClearObjectLists();
    FreeReplacedTemplates();
}

void ShutdownWorldObjects()
{
    ClearObjectLists();
    ClearObjectTemplates();
    sEvents.ClearBuffer();
    sUpdated.ClearBuffer();
    sBodies.DestroyHashTable();
    sMoving.ClearBuffer();
}
}
