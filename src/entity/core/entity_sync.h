#pragma once

// Which entities send their state to their client halves, and how often. Every new entity is in the table and sends at
// each pass; a class that only sends changes marks them.

#include "core/types.h"

namespace Kovra
{
class BaseEntity;
template <class T>
class DynamicArray;

enum class SyncMode : u8
{
    EveryPass,
    CountDown, // sends so many times, then leaves the table; in a network game it goes on as Periodic
    Periodic,  // every 20 seconds
};

/// everyPass: until it leaves the table. Otherwise as for a change.
void AddToSyncTable(BaseEntity &entity, bool everyPass);
/// The state is sent at the next pass, and a few more times in a network game.
void MarkSyncEntryChanged(BaseEntity &entity);
/// False when it wasn't there.
bool RemoveFromSyncTable(BaseEntity &entity);
// An inactive entity leaves the table, and comes back as it was unless somebody has removed it meanwhile.
void PauseSync(BaseEntity &entity);
void ResumeSync(BaseEntity &entity);
bool IsInSyncTable(const BaseEntity &entity);
u32 GetSyncTableCount();

/// Once a frame while a game runs on this host. `full`, at a network tick: all entities of the table send. Otherwise
/// some of those that this frame has time for.
void UpdateEntitySync(bool full);

/// Sends a player who has just come the state of all entities.
void ReplicateLiveEntities(EntityId player);
/// The same for one; nothing when it has gone.
void ReplicateEntity(EntityId id, EntityId player);
/// False without memory.
bool CollectEntityIds(DynamicArray<EntityId> &ids);
}
