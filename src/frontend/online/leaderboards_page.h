#pragma once

// The page of the leaderboards: the best players, or those around the player, among all or among friends.

namespace Kovra
{
void RegisterLeaderboardCommands();

/// Call when a mission is won or a match is over. Enters the player's results on its leaderboard, combined with his
/// earlier ones.
void EnterGameOnBoards();
}
