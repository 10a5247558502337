#pragma once

// The shortest way into a game with others: the best one that is open is joined, and where there is none the player
// opens his own (online/lobby/automatch.h). "Frontend.Browse.FindQuickmatch", "Network.Matchmaking."
//
// Main thread.

namespace Kovra
{
void RegisterQuickMatch();
void DeleteQuickMatchBox();
/// Each frame in the menus: a player in his own game goes on looking for others.
void UpdateQuickMatch();
/// He waits in it, and may move to a game with more players.
bool IsLookingForPlayers();
}
