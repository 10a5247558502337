#pragma once

// Objects don't poll. Who wants to act later schedules an event for itself; who works in each frame enters itself into
// the update list. All are held by reference: who has gone isn't found any more.

#include "physics/body_id.h"
#include "world/world_object.h"

namespace Kovra
{
/// For HandleEvent, after so many seconds of the game. The latest of several at the same time comes first. Nothing
/// happens when 1024 are pending.
void ScheduleObjectEvent(f32 delay, const ObjectReference &object, u32 event);
/// True when there were some.
bool RemoveObjectEvents(const ObjectReference &object);

/// Whether something is about to go off that does so once. Checkpoints don't hold such events, and wait.
bool AreBlastsPending();

/// True when it is there afterwards.
bool AddToUpdateList(const ObjectReference &object);
bool IsInUpdateList(const ObjectReference &object);
void RemoveFromUpdateList(const ObjectReference &object);

/// The object follows the free body after each physics step. Models do this themselves.
void AddToBodySyncList(BodyId body, const ObjectReference &object);
void RemoveFromBodySyncList(BodyId body);

/// At the end of UpdateWorldObjects, once: the rules of its compounds run.
void MarkClientForRefresh(EntityId container);
void MarkEntityForRefresh(EntityId container);

/// What the layer asks of containers, which enter it at start-up. Null: there are none.
struct ContainerHooks
{
    void (*mRefreshClient)(EntityId container);
    void (*mRefreshEntity)(EntityId container);
    /// Something that the rules of its state at this path wait for has happened.
    void (*mTriggerEntityRules)(EntityId container, u32 path, u32 trigger);

    // See physics_blocks.h.
    /// Calls visit(container, path, argument) for each part that holds a block.
    void (*mVisitBlockHolders)(void (*visit)(EntityId container, u32 path, void *argument), void *argument);
    void (*mReleaseBlock)(EntityId container, u32 path);
};
extern ContainerHooks gContainerHooks;
}
