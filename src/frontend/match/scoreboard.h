#pragma once

// The players of a match by their teams, the best first, as pages show them. Without teams all stand in the first list.
//
// Main thread.

#include "game/characters/match_score.h"
#include "game/match/teams.h"

namespace Kovra
{
struct ScoreRow
{
    EntityId mPlayer = kNoEntity;
    MemberScoreBlock mScore;
    char16_t mName[33] = {};
};

struct TeamList
{
    static constexpr u32 kMostRows = 12;

    ScoreRow mRows[kMostRows];
    u32 mCount = 0;
    i32 mPoints = 0; // of the team
};
const TeamList &GetTeamList(u32 team);

/// Returns true if `row` ranks above `other`: more points; else more kills, fewer deaths, a longer shot; else the
/// higher id.
bool IsBetter(const ScoreRow &row, const ScoreRow &other);

void RegisterScoreboards();
/// Call each frame of play. When the match is over the lists stay as they were, even if players leave.
void UpdateTeamLists();
/// Call for a new match, in which nobody has changed sides yet.
void ResetTeamNotices();

/// Returns the best of all players, or null if nobody has any points.
const ScoreRow *FindBestPlayer();

/// Returns the winner as pages number it: 0 or 1; kNoTeam for a draw, and without teams.
i32 GetBoardWinner();
/// Returns true if nobody is ahead of this machine's player, or of his team.
bool IsLocalNotBehind();
}
