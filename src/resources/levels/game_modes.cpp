/*
 * Answers questions about game modes from one constant table, which has a row for each mode and an
 * empty one at the end. GetGameModeTraits uses the mode's number as index, while the two searches
 * go the other way, from a name's hash or a typed text to the number. Nothing here changes at run
 * time.
 */
#include "resources/levels/game_modes.h"

#include "core/text/name_hash.h"

#include <cstring>
#include <strings.h>

namespace Kovra
{
/// In the order of GameMode.
static constexpr GameModeTraits kModes[] = {
    {.mName = "coop_campaign", .mScoreRules = 0xFF0B69C2},
    {.mName = "coop_waves", .mFewestPlayers = 2, .mScoreRules = 0xB790814B},
    {.mName = "coop_bombing_run", .mFewestPlayers = 2, .mScoreRules = 0x44B6ABCC},
    {.mName = "coop_sniper_teams", .mFewestPlayers = 2, .mScoreRules = 0xD38F6C7B},
    {.mName = "team_deathmatch",
     .mShortName = "TDM",
     .mCanBeChosen = true,
     .mHasTeams = true,
     .mHasTeamScores = true,
     .mScoreLimit = 40,
     .mScoreStep = 5,
     .mScoreRules = 0xB30E96F3},
    {.mName = "deathmatch",
     .mShortName = "DM",
     .mCanBeChosen = true,
     .mScoreLimit = 20,
     .mScoreStep = 5,
     .mScoreRules = 0xF7FAAFD1},
    {.mName = "team_distance_king",
     .mShortName = "TDK",
     .mCanBeChosen = true,
     .mHasTeams = true,
     .mHasTeamScores = true,
     .mScoreLimit = 5000,
     .mScoreStep = 500,
     .mScoreRules = 0x0AD96BAE},
    {.mName = "distance_king",
     .mShortName = "DK",
     .mCanBeChosen = true,
     .mScoreLimit = 1500,
     .mScoreStep = 100,
     .mScoreRules = 0xC522C50C},
    {.mName = "keep_the_flag",
     .mShortName = "CTF",
     .mCanBeChosen = true,
     .mHasTeams = true,
     .mHasTeamScores = true,
     .mHasFlags = true,
     .mFewestPlayers = 2,
     .mRespawnTime = 10,
     .mScoreLimit = 3,
     .mScoreStep = 1,
     .mScoreRules = 0x3D9DE438},
    {.mName = "tag_harvest",
     .mShortName = "TH",
     .mCanBeChosen = true,
     .mHasTags = true,
     .mScoreLimit = 24,
     .mScoreStep = 3,
     .mScoreRules = 0x6518F7C4},
    {.mName = "team_tag_harvest",
     .mShortName = "TTH",
     .mCanBeChosen = true,
     .mHasTeams = true,
     .mHasTeamScores = true,
     .mHasTags = true,
     .mScoreLimit = 48,
     .mScoreStep = 3,
     .mScoreRules = 0x0C81F4E2},
    {.mName = "domination",
     .mShortName = "DOM",
     .mHasTeams = true,
     .mHasTeamScores = true,
     .mScoreLimit = 600,
     .mScoreStep = 100,
     .mScoreRules = 0x64ED096E},
    {.mName = "attackdefense",
     .mShortName = "1CTF",
     .mHasTeams = true,
     .mHasTeamScores = true,
     .mHasFlags = true,
     .mRespawnTime = 10,
     .mScoreLimit = 4,
     .mScoreStep = 1,
     .mScoreRules = 0x01437EF8},
    {.mName = "rifle_versus_machine_gun",
     .mShortName = "RVM",
     .mHasTeams = true,
     .mFewestPlayers = 2,
     .mScoreLimit = 20,
     .mScoreStep = 5,
     .mScoreRules = 0xD6B7FE2E},
    {.mName = "solo"},
    {.mName = "dlc"},
    {},
};
static constexpr u32 kModeCount = static_cast<u32>(GameMode::Unknown);
// This checks only the number of rows. Their order must follow the enum by hand, or modes would
// silently get each other's traits.
static_assert(sizeof(kModes) / sizeof(kModes[0]) == kModeCount + 1, "Each mode has a row");

const GameModeTraits &GetGameModeTraits(GameMode mode)
{
    // Unknown and any number above it, such as 200, lead to the empty last row, so the index stays
    // within the table.
    return kModes[mode < GameMode::Unknown ? static_cast<u32>(mode) : kModeCount];
}

// Hashes the names row by row until one fits. If none does, the counter stops at kModeCount, which
// is the number of Unknown, so the cast needs no special case.
GameMode FindGameModeIndex(NameHash name)
{
    u32 mode = 0;
    while (mode < kModeCount && HashName(kModes[mode].mName) != name)
    {
        ++mode;
    }
    return static_cast<GameMode>(mode);
}

const char *GetGameModeName(GameMode mode)
{
    return GetGameModeTraits(mode).mName;
}

const char *GetGameTypeShortName(GameMode mode)
{
    return GetGameModeTraits(mode).mShortName;
}

// Only as many characters as the short name has are compared, so "tdm 20" gives TeamDeathmatch.
// The first row that fits wins: a new short name "DMX" in a row after "DM" would not be reached.
GameMode ParseGameTypeName(const char *text)
{
    for (u32 mode = 0; mode < kModeCount; ++mode)
    {
        const GameModeTraits &row = kModes[mode];
        const size_t length = std::strlen(row.mShortName);
        // Comparing zero characters counts as equal, so without the length test the first co-op
        // row would match any text.
        if (length != 0 && strncasecmp(text, row.mShortName, length) == 0)
        {
            // A match ends the search even if the mode can't be chosen: "dom" gives Solo.
            return row.mCanBeChosen ? static_cast<GameMode>(mode) : GameMode::Solo;
        }
    }
    return GameMode::Solo;
}
}
