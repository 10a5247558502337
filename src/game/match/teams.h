#pragma once

// The players' teams and start points in a match. Teams are 0 and 1; in matches of everyone against everyone players
// have no team.
//
// Main thread. On the host, unless a comment says otherwise.

#include "core/text/name_hash.h"
#include "core/types.h"

namespace Kovra
{
class StartPoint;
struct PlayerInfoRecord;

inline constexpr u32 kMatchTeams = 2;
inline constexpr f32 kTeamChangePause = 30; // seconds between two changes by the same player

/// Integer attribute of the character that a start point names: the team that starts there. Matches ignore start points
/// without it.
inline constexpr NameHash kStartTeamAttribute = HashName("StartTeam");
inline constexpr i32 kStartAlone = 2; // value for matches without teams

/// Any machine. Returns kNoTeam for unknown players.
i32 GetPlayerTeam(EntityId player);
/// Any machine.
u32 CountTeamMembers(i32 team);

/// Puts a joining player into the smaller team, unless he has already chosen one in the lobby.
void GiveTeam(PlayerInfoRecord &record);

/// Any machine. Returns true if the other team has fewer members and the player hasn't changed teams lately.
bool CanChangeTeam(EntityId player);
/// Any machine: asks the host to move the local player to the other team.
void AskForOtherTeam();

/// Chooses a start point of the player's team, away from his rivals. Returns null if the level has none.
const StartPoint *ChooseMatchStart(EntityId player);

void StartTeams();
/// Call it each frame of a match. Moves a player to the smaller team if the teams stay uneven for a while.
void BalanceTeams();
}
