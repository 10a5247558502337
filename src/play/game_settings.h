#pragma once

// What kind of game runs, and how far its match has come. The front end writes the settings, almost everybody reads
// them.
//
// Main thread.

#include "core/text/name_hash.h"
#include "resources/levels/game_modes.h"

namespace Kovra
{
/// What a host may choose. The defaults are those of the campaign.
struct GameRuleOptions
{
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

    // Names of blueprints: "easy", "medium", "hard".
    NameHash mDifficulty = HashName("medium"); // 0: each of the others on its own
    NameHash mAiDifficulty = HashName("medium");
    NameHash mWeaponDifficulty = HashName("medium");
    NameHash mTacticalDifficulty = HashName("medium");
};

/// Takes the three from the preset's blueprint, when there is one.
void SetDifficultyPreset(GameRuleOptions &options, NameHash preset);
// One of them, which leaves the preset.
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

struct GameSettings
{
    GameMode mMode = GameMode::Solo;
    bool mIsHosting = true;          // this machine owns the game; always so in single player
    bool mIsCampaign = true;         // one player's campaign, no multiplayer game
    bool mIsNetworked = false;       // other machines take part
    bool mIsAdversarial = false;     // players against each other
    bool mIsCompetitiveCoop = false; // friends who count their points
    bool mIsBenchmark = false;
    u32 mLocalPlayerCount = 1;
    u32 mMaximumPlayerCount = 1; // of a networked game
    u32 mMatchTimeLimit = 0;     // minutes, 0 for none
    GameRuleOptions mOptions;
};
extern GameSettings gGameSettings;

bool IsMultiplayerGame();
bool IsCoopMultiplayerGame();
bool IsAdversarialGame();
/// Who plays against whom, by the mode.
void ApplyGameModeFlags();

/// When the match begins, after its warm-up, in seconds of the game clock. 0 until that is known.
void SetLevelTimer(f32 time);
f32 GetLevelTimer();

/// Seconds until the warm-up of an adversarial game is over.
f32 GetMatchTimeLeft();
bool IsMatchTimeRemaining();
/// Seconds since the match began.
f32 GetMatchTimeElapsed();

/// Before the first frame.
void ResetGameSettings();
}
