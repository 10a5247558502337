#include "saves/profile/statistics_table.h"

#include "core/cipher/byte_hash.h"
#include "core/cipher/cipher_keys.h"
#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
struct StoredTable
{
    u32 mCounterCount = StatisticsTable::kCounterCount;
    u32 mFloatCount = StatisticsTable::kFloatCount;
    StatisticsTable mTable;
    u32 mUnused[2] = {};
};
static_assert(sizeof(StoredTable) == 296);
}

bool IsRecordCounter(u32 counter)
{
    return counter == 6 || counter == 42 || counter == 61;
}

void StatisticsTable::Merge(const StatisticsTable &other)
{
    for (u32 i = 0; i < kCounterCount; ++i)
    {
        const u32 value = other.mCounters[i];
        mCounters[i] = IsRecordCounter(i) ? std::max(mCounters[i], value) : mCounters[i] + value;
    }
    for (u32 i = 0; i < kFloatCount; ++i)
    {
        mFloats[i] = i == FarthestKill ? std::max(mFloats[i], other.mFloats[i]) : mFloats[i] + other.mFloats[i];
    }
}

void WriteStatsBlock(Stream &stream, const StatisticsTable &table)
{
    StoredTable stored;
    stored.mTable = table;
    const u32 hash = HashBytes31(&stored, sizeof stored);
    EncipherBlocks(&stored, sizeof stored, GetCipherKey(CipherKeyUse::Content));
    WriteStreamU32(stream, 1); // version
    WriteStreamU32(stream, sizeof stored);
    stream.Write(sizeof stored, &stored);
    WriteStreamU32(stream, hash);
}

/// More values than the table has are dropped.
static void ReadValues(Stream &stream, StatisticsTable &outTable)
{
    const u32 counters = ReadStreamU32(stream);
    const u32 floats = ReadStreamU32(stream);
    for (u32 i = 0; i < counters && !stream.HasFailed(); ++i)
    {
        const u32 value = ReadStreamU32(stream);
        if (i < StatisticsTable::kCounterCount)
        {
            outTable.mCounters[i] = value;
        }
    }
    for (u32 i = 0; i < floats && !stream.HasFailed(); ++i)
    {
        const f32 value = ReadStreamF32(stream);
        if (i < StatisticsTable::kFloatCount && std::isfinite(value))
        {
            outTable.mFloats[i] = value;
        }
    }
}

bool ReadStatsBlock(Stream &stream, StatisticsTable &outTable)
{
    constexpr u32 kLargest = 2048;
    outTable = {};
    const u32 version = ReadStreamU32(stream);
    const u32 size = version <= 1 ? ReadStreamU32(stream) : kLargest + 1;
    u8 bytes[kLargest];
    if (size > kLargest || !ReadStreamBytes(stream, size, bytes))
    {
        return false;
    }
    const u32 hash = ReadStreamU32(stream);
    if (version == 0) // nothing that could be used
    {
        return !stream.HasFailed();
    }
    DecipherBlocks(bytes, size, GetCipherKey(CipherKeyUse::Content));
    if (stream.HasFailed() || hash != HashBytes31(bytes, size))
    {
        return false;
    }
    MemoryStream values(bytes, size);
    ReadValues(values, outTable);
    if (values.HasFailed())
    {
        outTable = {};
    }
    return !values.HasFailed();
}
}
