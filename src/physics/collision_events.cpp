/*
 * Keeps one static list of events that callers append to, view in place as a span, and empty.
 */
#include "physics/collision_events.h"

#include "core/containers/dynamic_array.h"

namespace Kovra
{
static DynamicArray<CollisionEvent> sEvents;

Span<const CollisionEvent> GetCollisionEvents()
{
    return sEvents;
}

void QueueCollisionEvent(const CollisionEvent &event)
{
    sEvents.GrowAndAppend(event);
}

void ResetEventList()
{
    sEvents.TruncateArray(0);
}
}
