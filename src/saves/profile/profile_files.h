#pragma once

// The player's profile as files. It is read when the program starts; what changes is stored beside the game, each file
// whole or not at all (cloud_file.h).
//
//     PlayerProfile.prf          gLocalOptions
//     generalgamesettings.cld    gPlayerProfile
//     localstats.cld             gCareer
//     achievements.cld           gWonAchievements, gLastingStatistics
//     gamecomp.cld               gGameCounts
//     playerprofile.cld          the version of those
//
// Main thread.

#include "saves/profile/lasting_statistics.h"
#include "saves/profile/statistics_table.h"

namespace Kovra
{
enum class ProfileFile : u32
{
    LocalOptions = 1,
    Settings = 2,
    Statistics = 4,
    Achievements = 8,
    GameCounts = 16,
};

/// In all his games: in the campaign and with friends, and against others.
extern StatisticsTable gCareer[2];

/// By their numbers (game/achievements/achievements.h).
inline constexpr u32 kAchievementCount = 35;
extern bool gWonAchievements[kAchievementCount];
/// Those with a name are stored (lasting_statistics.h).
extern i32 gLastingStatistics[kLastingStatisticCount];

/// How many games with others he has begun, and how many of them he has stayed in. It says how good a host he makes.
struct GameCompletionRecord
{
    u32 mHosted = 0;
    u32 mBegun = 0;
    u32 mFinished = 0;

    /// From 0 to 1; one half for who hasn't played yet.
    f32 GetCompletionRatio() const;
};
extern GameCompletionRecord gGameCounts[2]; // of ranked games, and of others

/// Start-up: reads the files. What is missing has its first values; what is damaged is set aside.
void StartProfileStore();
/// Again, in place of what is in memory. What is still to be stored is stored first.
void LoadProfile();

/// Stored with the next SaveProfile.
void ChangeProfile(ProfileFile file);
bool IsProfileChanged();
/// Stores the files that have changed. What can't be written is tried again the next time.
void SaveProfile();
}
