#pragma once

// The pages of a lobby: "Frontend.Lobby.". They show the lobby's present list of members (net/lobby/member_list.h);
// only the row that the player has selected is kept here.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// Returns the page of the lobby that the player is in. 0: none.
u32 GetLobbyPageId();

/// Call each frame of the menus. Opens the lobby's page when the player has joined one, and the menu before it when he
/// has left.
void FollowLobby();
/// Call when the menus open again.
void ForgetLobbyPage();

void RegisterLobbyPages();
}
