#pragma once

// What the player is told while a lobby is opened, joined or left, and why he is out of it; and the way from page to
// page that follows from it: who has got into a lobby sees its page, who isn't in one any more the menu before it.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
enum class DisconnectReason : u32;

/// One of the search's results, by its row. A game with a password asks for it first.
void JoinGame(u32 row, bool needsPassword);

/// Why there is no lobby.
void ShowLobbyFailure(DisconnectReason reason);

/// Asks before the lobby is left.
void AskToLeaveLobby();

void RegisterLobbyBoxes();
void DeleteLobbyBoxes();
}
