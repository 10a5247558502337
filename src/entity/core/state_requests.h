#pragma once

// A machine that misses a client object asks the entity's owner for what it is made from.

#include "core/types.h"

namespace Kovra
{
struct EntityMessage;

/// Nothing happens for ids below 1000.
void RequestEntityState(EntityId id, u16 classId);

/// For a message about a client object that isn't there: at most once in a second or two for each entity.
void RequestClassState(const EntityMessage &message);

/// At level reset.
void ResetStateRequests();
}
