#pragma once

#include "core/types.h"

namespace Kovra
{
class Stream;

/// What a player has done: counters by the numbers of Statistic (game/characters/game_statistics.h).
struct StatisticsTable
{
    static constexpr u32 kCounterCount = 67;
    static constexpr u32 kFloatCount = 3;
    enum Float : u32
    {
        Way,          // metres
        FarthestKill, // metres
        HeldBreath,   // minutes
    };

    bool operator==(const StatisticsTable &other) const = default;
    /// Both together. Of records the larger one counts.
    void Merge(const StatisticsTable &other);

    u32 mCounters[kCounterCount] = {};
    f32 mFloats[kFloatCount] = {};
};

bool IsRecordCounter(u32 counter);

/// Enciphered, with a hash.
void WriteStatsBlock(Stream &stream, const StatisticsTable &table);
/// False, and an empty table, when it is damaged.
bool ReadStatsBlock(Stream &stream, StatisticsTable &outTable);
}
