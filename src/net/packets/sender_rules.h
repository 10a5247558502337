#pragma once

// Decides which messages guests may send to the host of a game. Messages without a row in the table of sender_rules.cpp
// are refused, and reported once for each machine and message.
//
// A row says to whom a message may be addressed, and whose entities it may concern. Whether the request itself is valid
// is up to its handler: characters use guest_requests.h.

namespace Kovra
{
struct EntityMessage;

/// A step of start-up: makes the message router apply the rules.
void StartSenderRules();
/// The message's sender must be set.
bool MaySendToHost(const EntityMessage &message);
}
