#pragma once

// Names that pages of matches and their data share.

#include "core/types.h"

namespace Kovra::MatchNames
{
inline constexpr const char *kEndPage = "MatchEnd";
inline constexpr const char *kVotePage = "Vote";       // to call a vote, and to answer
inline constexpr const char *kPlayersPage = "Players"; // who plays, and who is muted
inline constexpr const char *kChatLines = "ChatLines"; // the list on the HUD and in lobbies
inline constexpr const char *kDeathTile = "death";     // a picture, in place of a weapon's
// Beside a player's name, in lobbies and on the scoreboard.
inline constexpr const char *kMutedTile = "player_muted";
inline constexpr const char *kSpeaksTile = "player_speaks";
inline constexpr const char *kHostTile = "player_hosts";
inline constexpr char kTeamQuestion[] = "Question.Team";
}
