#pragma once

// The rules of a lobby's game, as sent to its members and to players who search. The host builds them from
// gGameSettings (play/game_settings.h) and the selected level; members apply them there.
//
// Main thread.

#include "play/game_settings.h"

namespace Kovra
{
/// Sent to other machines: the layout must not change.
struct LobbySettingsBlock
{
    /// Bits of mSwitches.
    enum Switch : u32
    {
        IsDedicated = 1u << 0,
        IsInProgress = 1u << 1,
        HasNoSpectatorCam = 1u << 2,
        DeathCam = 1u << 3,
        BulletCam = 1u << 4,
        ShowsPlayersKiller = 1u << 5,
        SniperRifles = 1u << 6,
        SubMachineGuns = 1u << 7,
        Pistols = 1u << 8,
        Items = 1u << 9, // grenades as well
        TripMines = 1u << 10,
        LandMines = 1u << 11,
        Explosives = 1u << 12,
        AimAssist = 1u << 13,
        BulletDrop = 1u << 14,
        BulletTrails = 1u << 15,
        ForcesRespawn = 1u << 16,
        FriendlyFire = 1u << 17,
        InfinitePistolAmmo = 1u << 18,
        OneShotKills = 1u << 19,
        HeadShotsOnly = 1u << 20,
        SingleBulletReload = 1u << 21,
        ScopeGlint = 1u << 22,
        Tagging = 1u << 23,
        ZoomsOutToReload = 1u << 24,
        SuddenDeath = 1u << 25,
        UsesSimulatedPlayers = 1u << 26,
        BalancesTeams = 1u << 27,
        HasFixedFlags = 1u << 28,
        IsUndeadGame = 1u << 31,
    };

    // The lobby's six attributes, by which games are searched
    u16 mVersion = 0;
    u8 mIsRanked : 1 = 0;
    u8 mIsQuickMatch : 1 = 0;
    u8 mUnused = 0;
    u32 mGameMode = 0;   // GameMode
    u32 mQuickMatch = 0; // filter value of quick matches
    u32 mPlayerLimit = 0;
    NameHash mLevel = 0;
    u32 mAllowsJoining = 0; // while the game runs

    u8 mTimeLimit = 0;  // minutes, 0: none
    u8 mWarmupTime = 0; // seconds
    i8 mWindStrength = 0;
    u8 mRespawnTime = 0; // seconds
    u32 mSimulatedPlayers : 3 = 0;
    u32 mFlagRespawnTime : 5 = 0, mFlagCaptureTime : 5 = 0; // seconds
    u32 mScoreLimit : 14 = 0;
    u32 mUnusedToo : 5 = 0;
    // Domination; times in seconds
    u32 mHasTotalDomination : 4 = 0;
    u32 mZoneRespawnDelay : 5 = 0;
    u32 mZoneActiveTime : 10 = 0;
    u32 mZoneMaximumScore : 13 = 0;
    NameHash mDifficulty = 0;
    NameHash mAiDifficulty = 0; // domination, which has no AI: the time to reset a zone << 16 | the time to capture it
    NameHash mWeaponDifficulty = 0;
    NameHash mTacticalDifficulty = 0;
    u32 mSwitches = 0;
};
static_assert(sizeof(LobbySettingsBlock) == 56);

u32 GetTeamCountForGameType(GameMode mode);
u32 GetMinPlayersForGameType(GameMode mode);

/// Builds the block from this machine's game settings and selected level.
LobbySettingsBlock BuildLobbySettingsBlock(bool allowsJoining);
/// Applies another machine's settings, and clamps invalid values. Returns false if this machine lacks the level; the
/// rules apply anyway.
bool ApplyLobbySettingsBlock(const LobbySettingsBlock &block);
}
