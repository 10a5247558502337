#pragma once

// The lists of all entities and client objects, and what happens to them each frame.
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

/// Null when there is none, when it is marked for destruction, and while the world is being torn down.
BaseEntity *FindEntity(EntityId id);
ClientObject *FindClientObject(EntityId id);

/// Whether it goes at the end of this frame.
bool IsClientObjectLeaving(EntityId id);

// Without objects marked for destruction, and nothing while the world is being torn down. Objects may come and go.
EntityRange<BaseEntity> WalkEntities();
EntityRange<ClientObject> WalkClientObjects();
/// Placed objects that aren't hidden.
EntityRange<PlacedClientObject> WalkShownObjects();

u32 GetEntityCount();
u32 GetClientObjectCount();

/// Delayed links, active entities, client objects, then what was marked for destruction goes.
void UpdateEntities();

/// Once after a level was read: blueprints, then first states.
void ReapplyAllEntityStates();
/// Calls OnLevelStarted of all client objects, and of later ones as they come.
void StartClientObjects();
bool HasLevelStarted();

/// Deletes every entity and client object.
void TearDownWorld();
bool IsWorldBeingTornDown();

/// Deletes what is marked for destruction now. UpdateEntities does it at its end.
void FlushDestroyQueue();

/// What other subsystems do for entities. Each owner enters its function at start-up; null: nobody does it.
struct EntityHooks
{
    // Network game. Times are those of the game clock.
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
