#pragma once

// Statistics by the ids that results, boards and the career page use, 1000 to 1102. The ten with a name are the
// player's totals over all games played to the end. They are stored in the profile.
//
//     AddLastingStatistic(1004, kills);
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
enum LastingStatistic : u32
{
    kPlayedTime = 1000, // seconds
    kFirstLasting = kPlayedTime,
    kCurrentExperience,
    kTotalExperience,
    kPlayerRank,
    kLastingKills,
    kLastingDeaths,
    kKilledPlayers,
    kTimeLeftBonus,
    kDogTags,
    kGamesPlayed,
    kLastLasting = 1102,
};
inline constexpr u32 kLastingStatisticCount = kLastLasting + 1 - kFirstLasting;
inline constexpr u32 kNamedStatisticCount = kGamesPlayed + 1 - kFirstLasting;

/// Returns "PLACEHOLDER" for ids without a name and null for unknown ids.
const char *GetLastingStatisticName(u32 id);

/// Unknown ids read as 0 and can't be set.
i32 GetLastingStatistic(u32 id);
void SetLastingStatistic(u32 id, i32 value);
/// Clamps the sum to the largest number.
void AddLastingStatistic(u32 id, u32 amount);
void ResetLastingStatistics();

/// Start-up: registers "Dravik2.Stats.".
void RegisterLastingStatistics();
}
