#pragma once

// What machines that have joined a game may say to its host. Whatever has no row in the table of sender_rules.cpp is
// refused, and reported once for each machine and message.
//
// A row says to whom a message may go, and whose business it must be. Whether what it asks for is possible is for its
// handler to say: that of a character asks guest_requests.h.

namespace Kovra
{
struct EntityMessage;

/// A step of start-up: the router of messages asks from now on.
void StartSenderRules();
/// For a message whose sender is known.
bool MaySendToHost(const EntityMessage &message);
}
