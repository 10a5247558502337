#pragma once

// The player's profile on any machine: campaign progress, collectibles, difficulty and the choices on the pages of the
// game. After changing something, tell profile_files.h to store it:
//
//     gPlayerProfile.mFoundBottles[index] = true;
//     ChangeProfile(ProfileFile::Settings);
//
// To store something new, write and read it in player_profile.cpp and raise kVersion there. Otherwise every existing
// file of the players counts as damaged.
//
// Main thread.

#include "core/text/name_hash.h"

namespace Kovra
{
class Stream;

/// Names of blueprints: "easy", "medium", "hard".
struct DifficultyChoice
{
    bool operator==(const DifficultyChoice &other) const = default;

    NameHash mPreset = HashName("medium"); // 0: custom
    NameHash mAi = HashName("medium");
    NameHash mWeapons = HashName("medium");
    NameHash mTactics = HashName("medium");
};

/// Difficulty of a game that can be continued.
struct SavedDifficulty
{
    DifficultyChoice mChoice;
    i32 mSpawnerPlayers = 0; // 1 to 4; 0: the game was saved by a version that didn't store its difficulty
};

/// Hashes of level names, 0 for none.
struct CampaignProgress
{
    bool operator==(const CampaignProgress &other) const = default;

    NameHash mLastAlone = 0;
    NameHash mFarthestAlone = 0;
    NameHash mLastTogether = 0;
    NameHash mFarthestTogether = 0;
    // The level after the one won last: the campaign continues there if there is no checkpoint
    NameHash mContinuedAlone = 0;
    NameHash mContinuedTogether = 0;
    u32 mContinuedMission = 0; // alone: 0 in the campaign, else the single mission that the level follows, from 1 on
    u32 mUnused[2] = {};
};

/// The options below "Frontend.Options.Game."
struct GamePreferences
{
    bool mHasSubtitles = true;
    bool mHasDialogueSubtitles = true;
    bool mHasTutorials = true;
    bool mVibrates = true;
    bool mHasAdversarialBulletCams = true;
    bool mHasCoopBulletCams = true;
    bool mShowsObjectiveMarkers = true;
    bool mKeepsScopeZoom = false;
};

/// Filter of the server browser.
struct LobbyFilterSettings
{
    static constexpr u32 kSwitchCount = 16;
    static constexpr u32 kRuleCount = 23;

    LobbyFilterSettings();

    bool mSwitches[kSwitchCount]; // in the order of the page
    u32 mRules[kRuleCount] = {};  // 0: any, 1: with, 2: without
};

struct LoadoutItem
{
    bool operator==(const LoadoutItem &other) const = default;

    NameHash mItem = 0;
    u8 mCount = 0;
};

/// The equipment a player takes into a level (game/characters/loadout.h). Sent between machines, so its layout can't
/// change.
struct Loadout
{
    static constexpr u32 kWeaponCount = 3; // a rifle, a pistol, and another
    static constexpr u32 kThingCount = 6;

    bool operator==(const Loadout &other) const = default;

    NameHash mWeapons[kWeaponCount] = {}; // 0: none
    LoadoutItem mThings[kThingCount];     // item 0 ends the list
};

struct PlayerProfile
{
    static constexpr u32 kMissionCount = 5;
    static constexpr u32 kBottlesInMission = 4;
    static constexpr u32 kGoldInMission = 5;
    static constexpr u32 kBottleCount = kMissionCount * kBottlesInMission;
    static constexpr u32 kGoldCount = kMissionCount * kGoldInMission;
    /// Levels number their collectibles from here on. Lower numbers belonged to other missions.
    static constexpr u32 kFirstBottle = 20;
    static constexpr u32 kFirstGold = 25;

    bool mFoundBottles[kFirstBottle + kBottleCount] = {};
    bool mFoundGold[kFirstGold + kGoldCount] = {};
    CampaignProgress mProgress;
    // Won by four players; the second also at the highest difficulty
    bool mChaptersTogether[kMissionCount] = {};
    bool mChaptersTogetherElite[kMissionCount] = {};
    u32 mBestScores[kMissionCount] = {}; // for each mission

    GamePreferences mOptions;
    u32 mBulletCamFrequency = 3;          // 0 never to 4 always
    DifficultyChoice mDifficulty;         // of the campaign
    DifficultyChoice mDifficultyTogether; // with friends
    DifficultyChoice mMissionDifficulty;  // of a single mission
    i32 mSpawnerPlayers = 1;              // enemies are scaled for this number of players, 1 to 4
    SavedDifficulty mCheckpointDifficulty;
    SavedDifficulty mNextDifficulty; // of mProgress.mContinuedAlone
    NameHash mNewWeapons[32] = {};   // that the player hasn't looked at yet. 0 ends the list
    NameHash mFoundWeapons[32] = {}; // that can be chosen before a mission. 0 ends the list
    LobbyFilterSettings mServerFilter;

    bool mHasLoadout = false; // otherwise the player gets the character's own equipment
    Loadout mLoadout;

    // Unused, but stored as they were read.
    bool mFlags[9] = {};
    u32 mFlagCount = 9;
    bool mLastFlag = false;
    bool mListFlag = false;
    bool mExtraFlags[3] = {};
};
extern PlayerProfile gPlayerProfile;

void WriteProfileBody(const PlayerProfile &profile, Stream &stream);

enum class ProfileRead : u8
{
    Read,
    OtherOwner,
    Damaged,
};
/// Reads versions 12 to 48. Fields that an older version lacks stay unchanged in `profile`; all do unless the result is
/// Read.
ProfileRead ReadProfileBody(PlayerProfile &profile, Stream &stream);
}
