#pragma once

// Message boxes while a lobby is opened, joined or left, and for the reason why the player is out of it. FollowLobby
// (lobby_pages.h) opens the pages that follow from it.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
enum class DisconnectReason : u32;

/// Joins a game from the search results. row: its index there. If it has a password, asks for that first.
void JoinGame(u32 row, bool needsPassword);

/// Shows why there is no lobby.
void ShowLobbyFailure(DisconnectReason reason);

/// Asks before the lobby is left.
void AskToLeaveLobby();

void RegisterLobbyBoxes();
void DeleteLobbyBoxes();
}
