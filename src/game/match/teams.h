#pragma once

// The players of a match: for whom each of them plays, and where he begins. Teams are 0 and 1; in a match of each
// against all others nobody has one.
//
// Main thread. On the host, unless it says otherwise.

#include "core/text/name_hash.h"
#include "core/types.h"

namespace Kovra
{
class StartPoint;
struct PlayerInfoRecord;

inline constexpr u32 kMatchTeams = 2;
inline constexpr f32 kTeamChangePause = 30; // seconds between two changes of a player

/// Integer of the character that a start point makes: whose team begins there. Others don't count in matches.
inline constexpr NameHash kStartTeamAttribute = HashName("StartTeam");
inline constexpr i32 kStartAlone = 2; // where each plays for himself

/// Any machine. kNoTeam for whoever isn't there.
i32 GetPlayerTeam(EntityId player);
/// Any machine.
u32 CountTeamMembers(i32 team);

/// To who comes: where fewer play, unless he has a team already, from the lobby.
void GiveTeam(PlayerInfoRecord &record);

/// Any machine: the other team has fewer members, and he hasn't changed lately.
bool CanChangeTeam(EntityId player);
/// Any machine: the player of this one asks the host for it.
void AskForOtherTeam();

/// Of his team, away from his rivals. Null when the level has none.
const StartPoint *ChooseMatchStart(EntityId player);

void StartTeams();
/// Each frame of a match. After a while of uneven teams somebody changes sides.
void BalanceTeams();
}
