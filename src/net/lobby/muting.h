#pragma once

// Players whose voice and texts this machine's player has muted. Muting lasts until the program ends: also in later
// games, and for players who leave and return.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
struct LobbyMember;

bool IsMutedPlayer(u64 user);
/// Ignored for this machine's own player.
void SetMuted(LobbyMember &member, bool isMuted);
}
