#pragma once

// The pages of a lobby: "Frontend.Lobby.". They show what the lobby's list of members says at that moment
// (net/lobby/member_list.h); nothing is kept here but the row that the player looks at.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// Of the lobby that the player is in. 0: none.
u32 GetLobbyPageId();

/// Each frame of the menus: who has come into a lobby gets to its page, who is in none any more to the menu before it.
void FollowLobby();
/// The menus open anew.
void ForgetLobbyPage();

void RegisterLobbyPages();
}
