#pragma once

// Quick match: joins the best open game, or hosts one if there is none (net/lobby/automatch.h). On its page the player
// can choose a mode and a map. "Frontend.QuickMatch.", "Frontend.Browse.FindQuickmatch", "Network.Matchmaking."
//
// Main thread.

namespace Kovra
{
inline constexpr const char *kQuickMatchPage = "QuickMatch";
inline constexpr const char *kQuickMissionPage = "QuickMission"; // for co-op

void RegisterQuickMatch();
void DeleteQuickMatchBox();
/// Call each frame in the menus. A player in his own game goes on looking for others.
void UpdateQuickMatch();
/// Returns true while the player waits in his own game, from which he may move to one with more players.
bool IsLookingForPlayers();
}
