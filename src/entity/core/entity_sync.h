#pragma once

// The sync table holds the entities that send their state to their client halves, and how often they do. New entities
// join it and send at each pass. Classes that only send changes mark them.

#include "core/types.h"

namespace Kovra
{
class BaseEntity;
template <class T>
class DynamicArray;

enum class SyncMode : u8
{
    EveryPass,
    CountDown, // sends a number of times, then leaves the table, or becomes Periodic in a network game
    Periodic,  // every 5 seconds
};

/// everyPass: sends at each pass until it leaves the table. Otherwise like MarkSyncEntryChanged.
void AddToSyncTable(BaseEntity &entity, bool everyPass);
/// Sends the state at the next pass, and a few more times in a network game.
void MarkSyncEntryChanged(BaseEntity &entity);
/// Returns false if the entity wasn't in the table.
bool RemoveFromSyncTable(BaseEntity &entity);
// Inactive entities leave the table and return to it with the same mode, unless they were removed meanwhile.
void PauseSync(BaseEntity &entity);
void ResumeSync(BaseEntity &entity);
bool IsInSyncTable(const BaseEntity &entity);
u32 GetSyncTableCount();

/// Called once a frame while this machine hosts a game. `full` is set at network ticks: all entities in the table send.
/// Otherwise each frame visits a part of them.
void UpdateEntitySync(bool full);

/// Sends the state of all entities to a player who has just joined.
void ReplicateLiveEntities(EntityId player);
/// Sends the state of one entity. Does nothing if it no longer exists.
void ReplicateEntity(EntityId id, EntityId player);
/// Returns false if out of memory.
bool CollectEntityIds(DynamicArray<EntityId> &ids);
}
