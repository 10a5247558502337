#pragma once

#include "core/types.h"

namespace Kovra
{
/// How a level is played. Lobbies, packets and statistics carry these numbers. Up to CoopSniperTeams players fight
/// together, from TeamDeathmatch to RifleVersusMachineGun against each other.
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

constexpr bool IsAdversarialMode(GameMode mode)
{
    return mode >= GameMode::TeamDeathmatch && mode <= GameMode::RifleVersusMachineGun;
}

/// In two teams.
constexpr bool IsTeamGameType(GameMode mode)
{
    return mode == GameMode::TeamDeathmatch || mode == GameMode::TeamDistanceKing || mode == GameMode::KeepTheFlag ||
           (mode >= GameMode::TeamTagHarvest && mode <= GameMode::RifleVersusMachineGun);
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
