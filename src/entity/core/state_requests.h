#pragma once

// A machine that lacks a client object asks the entity's owner for the data to create it.

#include "core/types.h"

namespace Kovra
{
struct EntityMessage;

/// Does nothing for ids below 1000.
void RequestEntityState(EntityId id, u16 classId);

/// Call for a message to a missing client object. Sends at most one request every second or two for each entity.
void RequestClassState(const EntityMessage &message);

/// Called at level reset.
void ResetStateRequests();
}
