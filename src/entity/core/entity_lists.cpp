#include "entity/core/entity_lists.h"

#include "core/threads/main_thread.h"
#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"
#include "entity/core/entity_record.h"
#include "entity/core/machine_table.h"
#include "entity/core/shown_changes.h"
#include "entity/messages/event_links.h"
#include "entity/messages/network/missing_clients.h"

namespace Kovra
{
namespace
{
/// Objects by id, chained through themselves. Two may have the same id for a while; the later one is found.
class IdTable
{
public:
    ~IdTable() { Clear(); }

    void Add(EntityObject &object);
    void Remove(EntityObject &object);
    EntityObject *Find(EntityId id, bool marked = false) const;
    void Clear();

private:
    void Grow();
    EntityObject *&GetBucket(EntityId id) const { return mBuckets[id & (mBucketCount - 1)]; }

    EntityObject *mFirstBucket = nullptr;
    EntityObject **mBuckets = &mFirstBucket;
    u32 mBucketCount = 1; // a power of two
    u32 mCount = 0;
};

void IdTable::Add(EntityObject &object)
{
    if (++mCount > mBucketCount)
    {
        Grow();
    }
    EntityObject *&bucket = GetBucket(object.GetId());
    object.mPlaces.mNextWithId = bucket;
    bucket = &object;
}

void IdTable::Remove(EntityObject &object)
{
    EntityObject **link = &GetBucket(object.GetId());
    while (*link != &object)
    {
        link = &(*link)->mPlaces.mNextWithId;
    }
    *link = object.mPlaces.mNextWithId;
    --mCount;
}

EntityObject *IdTable::Find(EntityId id, bool marked) const
{
    EntityObject *object = GetBucket(id);
    while (object && (object->GetId() != id || object->IsMarkedForDestroy() != marked))
    {
        object = object->mPlaces.mNextWithId;
    }
    return object;
}

void IdTable::Grow()
{
    const u32 count = mBucketCount < 1024 ? 1024 : mBucketCount * 4;
    auto **buckets = static_cast<EntityObject **>(AllocHeapArray(sizeof(EntityObject *), count));
    if (!buckets)
    {
        return; // only slower
    }
    __builtin_memset(buckets, 0, sizeof(EntityObject *) * count);
    EntityObject **oldBuckets = mBuckets;
    const u32 oldCount = mBucketCount;
    mBuckets = buckets;
    mBucketCount = count;
    for (u32 i = 0; i < oldCount; ++i)
    {
        // The latest stays in front of others with its id: turn the chain round, then put each in front.
        EntityObject *reversed = nullptr;
        for (EntityObject *object = oldBuckets[i]; object;)
        {
            EntityObject *next = object->mPlaces.mNextWithId;
            object->mPlaces.mNextWithId = reversed;
            reversed = object;
            object = next;
        }
        while (EntityObject *object = reversed)
        {
            reversed = object->mPlaces.mNextWithId;
            EntityObject *&bucket = GetBucket(object->GetId());
            object->mPlaces.mNextWithId = bucket;
            bucket = object;
        }
    }
    if (oldBuckets != &mFirstBucket)
    {
        FreeHeap(oldBuckets);
    }
}

void IdTable::Clear()
{
    if (mBuckets != &mFirstBucket)
    {
        FreeHeap(mBuckets);
        mBuckets = &mFirstBucket;
        mBucketCount = 1;
    }
}

EntityLists sLists;
IdTable sEntityIds;
IdTable sClientObjectIds;

EntityObject *sDestroyQueue; // chained through the objects, the latest first
bool sIsFlushing;

bool sIsTearingDown;
bool sHasLevelStarted;
}

EntityHooks gEntityHooks;
ShownChanges gShownChanges;

EntityLists &GetEntityLists()
{
    return sLists;
}

BaseEntity *FindEntity(EntityId id)
{
    return id == kNoEntity || sIsTearingDown ? nullptr : static_cast<BaseEntity *>(sEntityIds.Find(id));
}

ClientObject *FindClientObject(EntityId id)
{
    return id == kNoEntity || sIsTearingDown ? nullptr : static_cast<ClientObject *>(sClientObjectIds.Find(id));
}

bool IsClientObjectLeaving(EntityId id)
{
    return sClientObjectIds.Find(id, true) != nullptr;
}

EntityRange<BaseEntity> WalkEntities()
{
    return EntityRange<BaseEntity>(sLists.mEntities);
}

EntityRange<ClientObject> WalkClientObjects()
{
    return EntityRange<ClientObject>(sLists.mClientObjects);
}

EntityRange<PlacedClientObject> WalkShownObjects()
{
    return EntityRange<PlacedClientObject>(sLists.mShownObjects);
}

u32 GetEntityCount()
{
    return sLists.mEntities.GetCount();
}

u32 GetClientObjectCount()
{
    return sLists.mClientObjects.GetCount();
}

bool IsWorldBeingTornDown()
{
    return sIsTearingDown;
}

bool HasLevelStarted()
{
    return sHasLevelStarted;
}

void JoinAllEntities(BaseEntity &entity)
{
    CheckMainThread();
    sLists.mEntities.Join(entity);
    sEntityIds.Add(entity);
}

void LeaveAllEntities(BaseEntity &entity)
{
    sEntityIds.Remove(entity);
    sLists.mEntities.Leave(entity);
}

void JoinAllClientObjects(ClientObject &object)
{
    CheckMainThread();
    sLists.mClientObjects.Join(object);
    sClientObjectIds.Add(object);
}

void LeaveAllClientObjects(ClientObject &object)
{
    sClientObjectIds.Remove(object);
    sLists.mClientObjects.Leave(object);
}

void QueueForDestroy(EntityObject &object)
{
    object.mPlaces.mDestroyStep = DestroyStep::Queued;
    object.mPlaces.mNextToDestroy = sDestroyQueue;
    sDestroyQueue = &object;
}

void RemoveFromDestroyQueue(EntityObject &object)
{
    if (object.mPlaces.mDestroyStep == DestroyStep::None)
    {
        return;
    }
    EntityObject **link = &sDestroyQueue;
    while (*link != &object)
    {
        link = &(*link)->mPlaces.mNextToDestroy;
    }
    *link = object.mPlaces.mNextToDestroy;
}

/// Shuts down queued objects before any of them is deleted. Objects that a Shutdown marks are added at the front and
/// are shut down too.
static void ShutDownQueuedObjects()
{
    while (sDestroyQueue->mPlaces.mDestroyStep == DestroyStep::Queued)
    {
        for (EntityObject *object = sDestroyQueue; object && object->mPlaces.mDestroyStep == DestroyStep::Queued;
             object = object->mPlaces.mNextToDestroy)
        {
            object->mPlaces.mDestroyStep = DestroyStep::ShutDown;
            object->Shutdown();
        }
    }
}

void FlushDestroyQueue()
{
    if (sIsFlushing)
    {
        return; // the flush that runs takes everything
    }
    sIsFlushing = true;
    while (sDestroyQueue)
    {
        ShutDownQueuedObjects();
        EntityObject *object = sDestroyQueue;
        sDestroyQueue = object->mPlaces.mNextToDestroy;
        object->mPlaces.mDestroyStep = DestroyStep::None;
        delete object;
    }
    sIsFlushing = false;
}

static void UpdateObjects(EntityList &list)
{
    for (EntityObject *object : EntityRange<EntityObject>(list))
    {
        if (object->IsActive())
        {
            object->Update();
        }
    }
}

void UpdateEntities()
{
    UpdateDelayedLinks();
    if (RunsEntities())
    {
        UpdateObjects(sLists.mUpdatedEntities);
    }
    UpdateObjects(sLists.mUpdatedClientObjects);
    FlushDestroyQueue();
    if (IsNetworkGame() && gEntityHooks.mAgeDestroyedIds)
    {
        gEntityHooks.mAgeDestroyedIds();
    }
}

void ReapplyAllEntityStates()
{
    for (BaseEntity *entity : WalkEntities())
    {
        ApplyObjectBlueprint(*entity);
    }
    for (BaseEntity *entity : WalkEntities())
    {
        entity->ReapplyState();
    }
}

void StartClientObjects()
{
    sHasLevelStarted = true;
    for (ClientObject *object : WalkClientObjects())
    {
        object->OnLevelStarted();
    }
}

static void DestroyAll(EntityList &list)
{
    while (list.GetCount() != 0)
    {
        for (EntityObject *object : EntityRange<EntityObject>(list, false))
        {
            object->MarkForDestroy();
        }
        FlushDestroyQueue();
    }
}

void TearDownWorld()
{
    sIsTearingDown = true;
    FlushDestroyQueue();
    DestroyAll(sLists.mClientObjects);
    DestroyAll(sLists.mEntities);
    // An entity's end may have made client objects.
    DestroyAll(sLists.mClientObjects);
    ForgetClientRecords();
    FlushDestroyedIds();
    sIsTearingDown = false;
    sHasLevelStarted = false;
}
}
