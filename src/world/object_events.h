#pragma once

// Objects don't poll. To act later, an object schedules an event for itself; to work in each frame, it adds itself to
// the update list. Both hold references: deleted objects are skipped.

#include "physics/body_id.h"
#include "world/world_object.h"

namespace Kovra
{
/// Calls HandleEvent after `delay` seconds of game time. Of several events at the same time, the latest comes first.
/// Drops the event if 1024 are pending.
void ScheduleObjectEvent(f32 delay, const ObjectReference &object, u32 event);
/// Returns true if there were any.
bool RemoveObjectEvents(const ObjectReference &object);

/// Returns true if something that goes off only once is pending. Checkpoints don't store such events, and wait for
/// them.
bool AreBlastsPending();

/// Returns true if the object is in the list afterwards.
bool AddToUpdateList(const ObjectReference &object);
void RemoveFromUpdateList(const ObjectReference &object);

/// Makes the object follow the free body after each physics step. Models call it themselves.
void AddToBodySyncList(BodyId body, const ObjectReference &object);
void RemoveFromBodySyncList(BodyId body);

/// Runs the rules of the container's compounds once, at the end of UpdateWorldObjects.
void MarkClientForRefresh(EntityId container);
void MarkEntityForRefresh(EntityId container);

/// Callbacks into containers, which register them at start-up. Null: there are none.
struct ContainerHooks
{
    void (*mRefreshClient)(EntityId container);
    void (*mRefreshEntity)(EntityId container);
    /// Runs the rules of the state at this path that wait for the trigger.
    void (*mTriggerEntityRules)(EntityId container, u32 path, u32 trigger);

    // See physics_blocks.h.
    /// Calls visit(container, path, argument) for each part that holds a block.
    void (*mVisitBlockHolders)(void (*visit)(EntityId container, u32 path, void *argument), void *argument);
    void (*mReleaseBlock)(EntityId container, u32 path);
};
extern ContainerHooks gContainerHooks;
}
