#pragma once

#include "core/types.h"

namespace Kovra
{
/// How a level is played. Up to CoopSniperTeams players fight together, in matches against each other. A new match mode
/// goes behind the last one. Lobbies, packets and statistics carry these numbers, so it also needs a new protocol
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
    Solo, // the campaign alone; in lobbies also "none of these"
    ExtraContent,
    Unknown,
};
inline constexpr GameMode kFirstMatchMode = GameMode::TeamDeathmatch;
inline constexpr GameMode kLastMatchMode = GameMode::RifleVersusMachineGun;

constexpr bool IsAdversarialMode(GameMode mode)
{
    return mode >= kFirstMatchMode && mode <= kLastMatchMode;
}

/// What a mode is played with. The table in game_modes.cpp has a row for each.
struct GameModeTraits
{
    const char *mName = "";      // in data
    const char *mShortName = ""; // on the console; "" for modes that aren't matches
    bool mCanBeChosen = false;   // by its short name
    bool mHasTeams = false;
    bool mHasTeamScores = false; // else each player has his own
    bool mHasFlags = false;
    bool mHasTags = false;
    u32 mFewestPlayers = 1;
    u32 mRespawnTime = 5;     // seconds, unless the host chooses another
    u32 mScoreLimit = 0;      // the same; a match reaches it in ten to fifteen minutes
    u32 mScoreStep = 1000;    // by which the host changes it
    NameHash mScoreRules = 0; // the blueprint of what its players' deeds count
};
/// Empty for Unknown.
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

/// By the hash of the name that data has for it. Unknown when there is none.
GameMode FindGameModeIndex(NameHash name);
/// The name itself, for data. Not for Unknown.
const char *GetGameModeName(GameMode mode);

/// "TDM". "" for modes that aren't played against each other.
const char *GetGameTypeShortName(GameMode mode);

/// The mode whose short name the text begins with, in any letters. Solo when there is none, or when it can't be chosen.
GameMode ParseGameTypeName(const char *text);
}
