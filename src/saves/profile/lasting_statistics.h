#pragma once

// Statistics by the ids that results, boards and the career page use, 1000 to 1102. Ten of them have a name of their
// own: what the player has done in all games that he has played to their end. They are a part of his profile.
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

/// "PLACEHOLDER" for those without one; null for ids that don't exist.
const char *GetLastingStatisticName(u32 id);

/// Unknown ids are 0, and nothing is set.
i32 GetLastingStatistic(u32 id);
void SetLastingStatistic(u32 id, i32 value);
/// Stops at the largest number.
void AddLastingStatistic(u32 id, u32 amount);
void ResetLastingStatistics();

/// Start-up: "Dravik2.Stats.".
void RegisterLastingStatistics();
}
