#pragma once

// The effects of a shot take place when its bullet arrives. Until then its messages wait here: for the time of the
// flight, or, while a bullet camera shows the shot, until that has come to the point of the path.
//
// A message is removed before it is posted, so that its receiver may fire, and may end the bullet camera.
//
// Main thread.

#include "entity/messages/message_ids.h"

namespace Kovra
{
struct EntityMessage;

inline constexpr u32 kAllSegments = ~0u;
inline constexpr i32 kNoShot = -1;

/// Takes ownership of the message. delay: seconds of game time. segment: the point of the bullet's path. shot: its
/// serial. If out of memory, the message is posted at once.
void QueueShotMessage(EntityMessage *message, f32 delay, u32 segment, i32 shot);

/// Once a frame: posts the messages whose time has come, but not those of heldShot.
void TickShotMessages(i32 heldShot);
/// Posts the messages of a shot up to this point of its path.
void ReleaseShotMessages(u32 lastSegment, i32 shot);
/// Drops the messages of a kind. segment 0: at any point.
void RemoveShotMessages(MessageId id, i32 shot, u32 segment);
/// Drops all messages. Call it when the level ends.
void ClearShotMessages();
u32 CountShotMessages(i32 shot);
}
