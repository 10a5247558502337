#pragma once

// What a shot does happens when its bullet arrives. Until then its messages wait here: for the time of the flight, or,
// while a bullet camera shows the shot, until that has come to the point of the path.
//
// A message is taken out before it is posted, so that whoever gets it may fire, and may end the bullet camera.
//
// Main thread.

#include "entity/messages/message_ids.h"

namespace Kovra
{
struct EntityMessage;

inline constexpr u32 kAllSegments = ~0u;
inline constexpr i32 kNoShot = -1;

/// Takes the message over. delay: seconds of game time. segment: the point of the bullet's path. shot: its serial.
/// Without memory it is posted at once.
void QueueShotMessage(EntityMessage *message, f32 delay, u32 segment, i32 shot);

/// Once a frame. Those of heldShot stay.
void TickShotMessages(i32 heldShot);
/// Posts those that happen up to this point.
void ReleaseShotMessages(u32 lastSegment, i32 shot);
/// Drops them. segment 0: anywhere.
void RemoveShotMessages(MessageId id, i32 shot, u32 segment);
/// Drops all: the level ends.
void ClearShotMessages();
u32 CountShotMessages(i32 shot);
}
