#pragma once

#include "core/types.h"

namespace Kovra
{
/// How a level is played. Modes up to CoopSniperTeams are co-op, the match modes after them are adversarial. Add new
/// match modes after the last one. Lobbies, packets and statistics carry these numbers, so it also needs a new protocol
/// version (platform/network/packet_channel.h).
enum class GameMode : u8
{
    CoopCampaign,
    CoopWaves,
    CoopBombingRun,
    CoopSniperTeams,
    TeamDeathmatch,
    Deathmatch,
    TeamDistanceKing,
    DistanceKing,
    KeepTheFlag,
    TagHarvest,
    TeamTagHarvest,
    Domination,
    AttackDefend,
    RifleVersusMachineGun,
    Solo, // the single-player campaign; in lobbies also "none of these"
    ExtraContent,
    Unknown,
};
inline constexpr GameMode kFirstMatchMode = GameMode::TeamDeathmatch;
inline constexpr GameMode kLastMatchMode = GameMode::RifleVersusMachineGun;

constexpr bool IsAdversarialMode(GameMode mode)
{
    return mode >= kFirstMatchMode && mode <= kLastMatchMode;
}

/// Properties of a game mode. The table in game_modes.cpp has a row for each mode.
struct GameModeTraits
{
    const char *mName = "";      // in data
    const char *mShortName = ""; // on the console; "" for modes that aren't matches
    bool mCanBeChosen = false;   // can be selected by its short name
    bool mHasTeams = false;
    bool mHasTeamScores = false; // otherwise each player has his own score
    bool mHasFlags = false;
    bool mHasTags = false;
    u32 mFewestPlayers = 1;
    u32 mRespawnTime = 5;     // seconds, unless the host chooses another
    u32 mScoreLimit = 0;      // unless the host chooses another; reached in ten to fifteen minutes
    u32 mScoreStep = 1000;    // step in which the host changes the limit
    NameHash mScoreRules = 0; // blueprint with the scores for players' actions
};
/// Attribute of mScoreRules: points that a player loses by killing a friend.
inline constexpr NameHash kTeamKillPenalty = 0x4D1DA5E0;
/// Returns empty traits for Unknown.
const GameModeTraits &GetGameModeTraits(GameMode mode);

inline bool IsTeamGameType(GameMode mode)
{
    return GetGameModeTraits(mode).mHasTeams;
}

constexpr bool IsDeathMatchGameType(GameMode mode)
{
    return mode == GameMode::TeamDeathmatch || mode == GameMode::Deathmatch;
}

constexpr bool IsDistanceKingGameType(GameMode mode)
{
    return mode == GameMode::TeamDistanceKing || mode == GameMode::DistanceKing;
}

/// Finds a mode by the hash of its name in data. Returns Unknown if there is none.
GameMode FindGameModeIndex(NameHash name);
/// Returns the mode's name in data. Must not be called for Unknown.
const char *GetGameModeName(GameMode mode);

/// Returns a name such as "TDM", or "" if the mode isn't a match mode.
const char *GetGameTypeShortName(GameMode mode);

/// Returns the mode whose short name the text begins with, ignoring letter case. Returns Solo if there is none, or if
/// it can't be chosen.
GameMode ParseGameTypeName(const char *text);
}
