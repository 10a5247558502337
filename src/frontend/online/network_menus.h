#pragma once

// The multiplayer menus. There are two sets: one for co-op games, and one for matches. The set that the player has
// entered decides what a search finds and what a host can choose.
//
// Main thread.

#include "resources/levels/game_modes.h"

namespace Kovra
{
/// Returns true in the menus for matches; false for co-op and single player.
bool IsAdversarialMenuActive();
/// Returns the first mode that a host can choose there.
GameMode GetFirstMode();

/// Enters the menus for a lobby of this mode. For players who were invited, or join by the command line.
void TakeMenusOfLobby(GameMode mode);

/// Returns the menu to which the player comes back from a game: the one from which he has started it.
const char *GetMenuToReturnTo();

void RegisterNetworkMenuCommands();
}
