#pragma once

// A match of players against each other: when it begins and ends, and who has won.
//
//   match.h                               course and result
//   teams.h                               who plays for whom, and where he begins
//   flags.h, tags.h                       what is carried in some modes
//   game/characters/match_score.h         what a kill is worth
//
// The host decides. All others know the standings (PlayerInfoRecord::mScore) and the time, and work out the rest as he
// does.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
struct PlayerInfoRecord;
enum class GameOutcome : u32;

/// Open while the player holds its key.
inline constexpr NameHash kScoreboardPage = 0xAF6AD6B0;

/// Start-up.
void StartMatches();
/// Host: the level's world runs.
void PlaceMatchThings();
/// Each frame of a level. Nothing in other games.
void UpdateMatch();

/// After the warm-up, until it is over.
bool IsMatchRunning();
i32 GetTeamScore(u32 team);
/// One rifleman and those who hunt him play for themselves.
bool HasTeamScores();
/// 0 or 1; kNoTeam for a draw, and where there are no teams.
i32 ComputeTeamResult();
/// How many players stand before him in a match without teams, from 0 on.
u32 GetMatchPlace(EntityId player);

/// Two teams that are level when the time is up go on until one leads, but no longer than this: by the game clock. 0:
/// they don't.
f32 GetSuddenDeathEnd();

/// Host: why the match is over, or None.
GameOutcome EvaluateGameOutcome();
}
