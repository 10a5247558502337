#pragma once

// The shortest way into a game with others: the best one that is open is joined, and where there is none the player
// opens his own (net/lobby/automatch.h). On its page he says which mode and which place he wants, if he minds.
// "Frontend.QuickMatch.", "Frontend.Browse.FindQuickmatch", "Network.Matchmaking."
//
// Main thread.

namespace Kovra
{
inline constexpr const char *kQuickMatchPage = "QuickMatch";
inline constexpr const char *kQuickMissionPage = "QuickMission"; // the same for games with friends

void RegisterQuickMatch();
void DeleteQuickMatchBox();
/// Each frame in the menus: a player in his own game goes on looking for others.
void UpdateQuickMatch();
/// He waits in it, and may move to a game with more players.
bool IsLookingForPlayers();
}
