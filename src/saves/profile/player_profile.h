#pragma once

// What belongs to the player wherever he plays: how far he has come, what he has found, how hard he likes it, and his
// choices on the pages of the game. Whoever changes something tells profile_files.h, which stores it:
//
//     gPlayerProfile.mFoundBottles[place] = true;
//     ChangeProfile(ProfileFile::Settings);
//
// To store something new, write and read it in player_profile.cpp and raise kVersion there. Without that, every file
// that players have is taken for damaged.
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

    NameHash mPreset = HashName("medium"); // 0: a mix of one's own
    NameHash mAi = HashName("medium");
    NameHash mWeapons = HashName("medium");
    NameHash mTactics = HashName("medium");
};

/// Belongs to a game that can be continued.
struct SavedDifficulty
{
    DifficultyChoice mChoice;
    i32 mSpawnerPlayers = 0; // 1 to 4; 0: the game was saved by a version that didn't store its difficulty
};

/// Hashes of levels' names, 0 for none.
struct CampaignProgress
{
    bool operator==(const CampaignProgress &other) const = default;

    NameHash mLastAlone = 0;
    NameHash mFarthestAlone = 0;
    NameHash mLastTogether = 0;
    NameHash mFarthestTogether = 0;
    // Behind the one that was won last: where the campaign goes on when there is no checkpoint
    NameHash mContinuedAlone = 0;
    NameHash mContinuedTogether = 0;
    u32 mContinuedMission = 0; // alone: 0 in the campaign, else the single mission that it follows, from 1 on
    u32 mUnused[2] = {};
};

/// "Frontend.Options.Game."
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

/// Which games the list of servers shows.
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

/// What he takes into a level (game/characters/loadout.h). Its layout can't change: machines tell it to each other.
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
    /// Levels name what is found by numbers from here on. Those below belonged to other missions.
    static constexpr u32 kFirstBottle = 20;
    static constexpr u32 kFirstGold = 25;

    bool mFoundBottles[kFirstBottle + kBottleCount] = {};
    bool mFoundGold[kFirstGold + kGoldCount] = {};
    CampaignProgress mProgress;
    // By four players, the second at the highest difficulty
    bool mChaptersTogether[kMissionCount] = {};
    bool mChaptersTogetherElite[kMissionCount] = {};
    u32 mBestScores[kMissionCount] = {}; // of the missions

    GamePreferences mOptions;
    u32 mBulletCamFrequency = 3;          // 0 never to 4 always
    DifficultyChoice mDifficulty;         // of the campaign
    DifficultyChoice mDifficultyTogether; // with friends
    DifficultyChoice mMissionDifficulty;  // of a single mission
    i32 mSpawnerPlayers = 1;              // enemies are scaled for this many, 1 to 4
    SavedDifficulty mCheckpointDifficulty;
    SavedDifficulty mNextDifficulty; // of mProgress.mContinuedAlone
    NameHash mNewWeapons[32] = {};   // that he hasn't looked at yet. 0 ends the list
    NameHash mFoundWeapons[32] = {}; // he may choose them before a mission. The same
    LobbyFilterSettings mServerFilter;

    bool mHasLoadout = false; // else he takes what his character has
    Loadout mLoadout;

    // Kept as they are: nothing asks for them.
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
/// Of versions from 12 to 48. What the version doesn't have yet stays as it is in `profile`; unless the result is Read,
/// all does.
ProfileRead ReadProfileBody(PlayerProfile &profile, Stream &stream);
}
