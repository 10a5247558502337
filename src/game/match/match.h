#pragma once

// A match between players: when it begins and ends, and who has won.
//
//   match.h                               course and result
//   teams.h                               the players' teams and start points
//   flags.h, tags.h                       what is carried in some modes
//   game/characters/match_score.h         what a kill is worth
//
// The host decides. All other machines know the standings (PlayerInfoRecord::mScore) and the time, and compute the rest
// from them.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
struct PlayerInfoRecord;
enum class GameMode : u8;
enum class GameOutcome : u32;

/// Shown while the player holds its key.
inline constexpr NameHash kScoreboardPage = 0xAF6AD6B0;

/// Call it at start-up.
void StartMatches();
/// Host: places the flags and opens the zones. Call it when the level's world runs.
void PlaceMatchThings();
/// Call it each frame of a level. Does nothing outside matches.
void UpdateMatch();

/// Returns true from the end of the warm-up until the match is over.
bool IsMatchRunning();
i32 GetTeamScore(u32 team);
/// Returns false if everyone plays for himself, as in the mode with one rifleman and his hunters.
bool HasTeamScores();
/// Returns the leading team, 0 or 1. Returns kNoTeam for a draw, or if there are no teams.
i32 ComputeTeamResult();
/// Counts the players who are ahead of this one in a match without teams: 0 for the leader.
u32 GetMatchPlace(EntityId player);

/// Returns false for modes that end in a draw, whatever the rules say.
bool CanHaveSuddenDeath(GameMode mode);
/// If two teams are level when time is up, they play on until one leads. Returns the game-clock time at which this ends
/// at the latest, or 0 if there is no sudden death.
f32 GetSuddenDeathEnd();

/// Host: returns why the match is over, or None.
GameOutcome EvaluateGameOutcome();
}
