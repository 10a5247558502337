#pragma once

// The lists of all entities and client objects, and their update each frame.
//
//     InitEntityClasses();       // start-up (entity_class.h)
//     ReapplyAllEntityStates();  // when a level has been read
//     UpdateEntities();          // each frame
//     TearDownWorld();           // before the next level and at shut-down
//     ShutdownEntityClassTables();

#include "entity/core/entity_list.h"

namespace Kovra
{
class BaseEntity;
class ClientObject;
class PlacedClientObject;

/// Return null if there is no such object or it is marked for destruction, and while the world is being torn down.
BaseEntity *FindEntity(EntityId id);
ClientObject *FindClientObject(EntityId id);

/// Whether the object will be deleted at the end of this frame.
bool IsClientObjectLeaving(EntityId id);

// Skip objects marked for destruction, and visit nothing while the world is being torn down. Objects may be added and
// removed during a walk.
EntityRange<BaseEntity> WalkEntities();
EntityRange<ClientObject> WalkClientObjects();
/// Placed objects that aren't hidden.
EntityRange<PlacedClientObject> WalkShownObjects();

u32 GetEntityCount();
u32 GetClientObjectCount();

/// Sends delayed links, updates active entities, then client objects, and deletes what was marked for destruction.
void UpdateEntities();

/// Called once after a level is read. Applies blueprints, then first states.
void ReapplyAllEntityStates();
/// Calls OnLevelStarted for all client objects, and from then on for each new one.
void StartClientObjects();
bool HasLevelStarted();

/// Deletes every entity and client object.
void TearDownWorld();
bool IsWorldBeingTornDown();

/// Deletes objects marked for destruction now, rather than at the end of UpdateEntities.
void FlushDestroyQueue();

/// Services of other subsystems. Each owner sets its function at start-up; null if there is none.
struct EntityHooks
{
    // For network games. Times are in seconds of the game clock.
    void (*mClientCreated)(EntityId id);
    void (*mClientDestroyed)(EntityId id, f32 time);
    void (*mAgeDestroyedIds)(); // each frame
    void (*mForgetReplication)(EntityId id);
};
extern EntityHooks gEntityHooks;

// For the constructors and destructors of the base classes.
struct EntityLists
{
    EntityList mEntities{0};
    EntityList mUpdatedEntities{1};
    EntityList mClientObjects{0};
    EntityList mUpdatedClientObjects{1};
    EntityList mPlacedObjects{2};
    EntityList mShownObjects{3};
};
EntityLists &GetEntityLists();
void JoinAllEntities(BaseEntity &entity);
void LeaveAllEntities(BaseEntity &entity);
void JoinAllClientObjects(ClientObject &object);
void LeaveAllClientObjects(ClientObject &object);
void QueueForDestroy(EntityObject &object);
void RemoveFromDestroyQueue(EntityObject &object);
}
