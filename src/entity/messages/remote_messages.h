#pragma once

// What only counts when other machines play: their messages, and those that must reach them.

#include "core/types.h"

namespace Kovra
{
class EntityObject;
struct EntityMessage;

/// SendEntityMessage for what happens once: nothing says it again when it is lost on its way to another machine.
void SendReliably(const EntityObject &sender, EntityMessage *message, u32 address = kNoEntity);

/// Host: whether another machine may send this; PostReceivedMessage asks, and has noted who it is. Owner: net/. Null:
/// nothing is taken.
extern bool (*gMayBeSent)(const EntityMessage &message);

/// Host: sees what is told to all machines or players, for those who join later. Owner: net/. Null: nobody will.
extern void (*gNoteToldToAll)(const EntityMessage &message);
}
