#pragma once

// Whom the player of this machine doesn't want to hear, neither his voice nor his texts. It holds until the program
// ends: in the next game, too, and for those who leave and come back.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
struct LobbyMember;

bool IsMutedPlayer(u64 user);
/// Nobody mutes himself.
void SetMuted(LobbyMember &member, bool isMuted);
}
