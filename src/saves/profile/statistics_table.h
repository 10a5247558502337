#pragma once

#include "core/types.h"

namespace Kovra
{
class Stream;

/// A player's counters, indexed by Statistic (game/characters/game_statistics.h).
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
    /// Adds the other table's counters. Records keep the larger value.
    void Merge(const StatisticsTable &other);

    u32 mCounters[kCounterCount] = {};
    f32 mFloats[kFloatCount] = {};
};

bool IsRecordCounter(u32 counter);

/// Writes the table encrypted, with a hash.
void WriteStatsBlock(Stream &stream, const StatisticsTable &table);
/// Returns false and an empty table if the block is damaged.
bool ReadStatsBlock(Stream &stream, StatisticsTable &outTable);
}
