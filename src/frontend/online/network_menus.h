#pragma once

// The menus of games with others. There are two of a kind: for friends who fight together, and for those who play
// against each other. Which of them the player has entered decides what a search finds and what a host can choose.
//
// Main thread.

#include "resources/levels/game_modes.h"

namespace Kovra
{
/// False in the menus of somebody who plays alone.
bool IsAdversarialMenuActive();
/// Of those that a host can choose there.
GameMode GetFirstMode();

/// Whoever was invited, or comes by the command line, may not have seen the menu of his lobby.
void TakeMenusOfLobby(GameMode mode);

/// The menu to which the player comes back from a game: that from which he has begun it.
const char *GetMenuToReturnTo();

void RegisterNetworkMenuCommands();
}
