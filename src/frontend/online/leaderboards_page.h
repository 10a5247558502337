#pragma once

// The page of the leaderboards: the best players, or those around oneself, among all or among friends.

namespace Kovra
{
void RegisterLeaderboardCommands();

/// A mission is won: the player's values go onto its board, together with those that are there.
void EnterGameOnBoards();
}
