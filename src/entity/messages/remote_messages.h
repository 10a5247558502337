#pragma once

// Functions that only matter when other machines play: for their messages, and for messages that must reach them.

#include "core/types.h"

namespace Kovra
{
class EntityObject;
struct EntityMessage;

/// Like SendEntityMessage, for events that are sent only once and so must not be lost on the way to another machine.
void SendReliably(const EntityObject &sender, EntityMessage *message, u32 address = kNoEntity);

/// Host only: whether another machine may send this message. Called by PostReceivedMessage, which has already set the
/// sender. Set by net/. If null, no messages are accepted.
extern bool (*gMayBeSent)(const EntityMessage &message);

/// Host only: called for messages to all machines or players, to repeat them to players who join later. Set by net/.
/// Null if nobody can join.
extern void (*gNoteToldToAll)(const EntityMessage &message);
}
