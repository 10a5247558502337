#pragma once

// What the data and the pages of matches call each other.

namespace Kovra::MatchNames
{
inline constexpr char kScoreboardPage[] = "Scoreboard"; // while the player holds the key
inline constexpr char kEndPage[] = "MatchEnd";
inline constexpr char kDeathTile[] = "death"; // a picture, in place of a weapon's
inline constexpr char kTeamQuestion[] = "Question.Team";
}
