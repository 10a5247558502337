#pragma once

// Stores the player's profile in files. They are read when the program starts; changes are saved in the background,
// each file completely or not at all (cloud_file.h).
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

/// The player's totals: in the campaign and co-op games, and in adversarial games.
extern StatisticsTable gCareer[2];

/// Indexed by the achievements' numbers (game/achievements/achievements.h).
inline constexpr u32 kAchievementCount = 35;
extern bool gWonAchievements[kAchievementCount];
/// Only those with a name are stored (lasting_statistics.h).
extern i32 gLastingStatistics[kLastingStatisticCount];

/// How many multiplayer games the player has begun and finished. Used to choose a reliable host.
struct GameCompletionRecord
{
    u32 mHosted = 0;
    u32 mBegun = 0;
    u32 mFinished = 0;

    /// From 0 to 1; 0.5 for new players.
    f32 GetCompletionRatio() const;
};
extern GameCompletionRecord gGameCounts[2]; // ranked games, other games

/// Start-up: reads the files. Missing ones are replaced by defaults, damaged ones are set aside.
void StartProfileStore();
/// Saves pending changes, then reads all files again.
void LoadProfile();

/// Marks a file to be written by the next SaveProfile.
void ChangeProfile(ProfileFile file);
bool IsProfileChanged();
/// Saves the changed files. Those that can't be written are tried again next time.
void SaveProfile();
}
