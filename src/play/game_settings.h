#pragma once

// The kind of game that runs and the time of its match. The front end writes the settings, almost all other code reads
// them.
//
// Main thread.

#include "core/text/name_hash.h"
#include "resources/levels/game_modes.h"

namespace Kovra
{
/// Options that a host can choose. The defaults are those of the campaign.
struct GameRuleOptions
{
    bool operator==(const GameRuleOptions &other) const = default;

    bool mBulletCam = true;
    bool mDeathCam = true;
    bool mShowsPlayersKiller = false;
    bool mSpectatorCam = true;
    bool mSniperRifles = true;
    bool mSubMachineGuns = true;
    bool mPistols = true;
    bool mItems = true;
    bool mTripMines = true;
    bool mLandMines = true;
    bool mExplosives = true;
    bool mAimAssist = true;
    bool mBulletDrop = true;
    bool mBulletTrails = true;
    bool mForcesRespawn = true;
    bool mFriendlyFire = false;
    bool mInfinitePistolAmmo = true;
    bool mOneShotKills = false;
    bool mHeadShotsOnly = false;
    bool mSingleBulletReload = true;
    bool mScopeGlint = true;
    bool mTagging = false;
    bool mZoomsOutToReload = true;
    bool mBalancesTeams = true;
    bool mIsUndeadGame = true;
    bool mSuddenDeath = false;
    bool mUsesSimulatedPlayers = false;
    bool mHasFixedFlags = false;
    i32 mWindStrength = -1; // 0 to 3; -1: the level's own
    i32 mSimulatedPlayers = 0;
    // Seconds
    i32 mRespawnTime = 5;
    i32 mWarmupTime = 0;
    i32 mScoreLimit = 0; // of a match; 0: only the time limit ends it

    // Names of blueprints: "easy", "medium", "hard".
    NameHash mDifficulty = HashName("medium"); // 0: custom, the three below are set one by one
    NameHash mAiDifficulty = HashName("medium");
    NameHash mWeaponDifficulty = HashName("medium");
    NameHash mTacticalDifficulty = HashName("medium");
};

/// Sets the preset and takes the three difficulties from its blueprint, if there is one.
void SetDifficultyPreset(GameRuleOptions &options, NameHash preset);
// Sets a single difficulty, which makes the preset custom.
void SetAIDifficulty(GameRuleOptions &options, NameHash value);
void SetWeaponDifficulty(GameRuleOptions &options, NameHash value);
void SetTacticalDifficulty(GameRuleOptions &options, NameHash value);

/// Attributes of the presets.
namespace DifficultyAttribute
{
inline constexpr NameHash kCategory = HashName("Difficulty");
inline constexpr NameHash kAi = HashName("AI");
inline constexpr NameHash kWeapons = HashName("Weapons");
inline constexpr NameHash kTactics = HashName("Tactics");
}

/// Rules of GameMode::Domination.
struct DominationRules
{
    bool operator==(const DominationRules &other) const = default;

    i32 mMaximumScore = 100;
    i32 mActiveTime = 60;  // seconds, at most
    i32 mRespawnDelay = 5; // seconds
    i32 mHasTotalDomination = 1;
    i32 mResetTime = 2;    // seconds
    i32 mCaptureTime = 10; // seconds
};

/// Rules of the modes with flags, in seconds.
struct FlagRules
{
    bool operator==(const FlagRules &other) const = default;

    f32 mRespawnTime = 5;   // until a dropped flag returns, and between two turns
    i32 mDefenceTime = 180; // that a flag has to be defended
    i32 mCaptureTime = 10;  // that the carrier has to hold it
};

/// Everything that a host decides about a game. Menus edit a copy, the lobby sends it to all players.
struct HostSettings
{
    bool operator==(const HostSettings &other) const = default;

    static constexpr u32 kTextSize = 128;

    GameMode mMode = GameMode::Solo;
    NameHash mLevel = 0;         // argument of GetLevelPath
    u32 mMaximumPlayerCount = 1; // of a networked game
    u32 mMatchTimeLimit = 0;     // minutes, 0 for none
    GameRuleOptions mOptions;
    DominationRules mDomination;
    FlagRules mFlags;
    char16_t mLobbyName[kTextSize] = u"";
    char16_t mPassword[kTextSize] = u"";
};

struct GameSettings : HostSettings
{
    bool mIsHosting = true;          // this machine owns the game; always true in single player
    bool mIsCampaign = true;         // single-player campaign
    bool mIsNetworked = false;       // other machines take part
    bool mIsAdversarial = false;     // players against each other
    bool mIsCompetitiveCoop = false; // friends who compete for points
    bool mIsBenchmark = false;
    u32 mLocalPlayerCount = 1;
};
extern GameSettings gGameSettings;

bool IsMultiplayerGame();
bool IsCoopMultiplayerGame();
bool IsAdversarialGame();
/// Sets mIsAdversarial and the like from the mode.
void ApplyGameModeFlags();

/// Sets when the match begins, after its warm-up, in seconds of the game clock. 0 until that is known.
void SetLevelTimer(f32 time);
f32 GetLevelTimer();

/// Seconds until the warm-up of an adversarial game is over.
f32 GetMatchTimeLeft();
bool IsMatchTimeRemaining();
/// Seconds since the match began.
f32 GetMatchTimeElapsed();

/// Restores the defaults. Call before the first frame.
void ResetGameSettings();
}
