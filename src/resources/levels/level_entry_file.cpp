#include "core/cipher/block_cipher.h"
#include "core/cipher/byte_hash.h"
#include "core/cipher/cipher_keys.h"
#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "resources/chunks/chunk_file.h"
#include "resources/levels/level_catalogue.h"

#include <cstring>

// A "dlcl" chunk holds a checksum, the length of a record, then the record itself, enciphered.

namespace Kovra
{
static constexpr u32 kNewestVersion = 2;
static constexpr u32 kRecordSize = 32; // whole blocks of the cipher
static constexpr u32 kLargestRecord = 2048;

static bool ReadRecord(Stream &record)
{
    ReadStreamU32(record);
    const u32 version = ReadStreamU32(record);
    LevelEntry level;
    level.mId = ReadStreamU32(record);
    level.mTextCategory = ReadStreamU32(record);
    level.mCategory = ReadStreamU32(record);
    level.mName = ReadStreamU32(record);
    const bool isDefault = version > 1 && ReadStreamBool(record);
    return !record.HasFailed() && AddLevelEntry(level, isDefault);
}

bool ReadLevelEntryChunk(const ChunkHeader &, Stream &stream)
{
    const u16 checksum = ReadStreamU16(stream);
    const u32 size = ReadStreamCount(stream, 1);
    u8 bytes[kLargestRecord];
    if (size > sizeof(bytes) || !ReadStreamBytes(stream, size, bytes))
    {
        return false;
    }
    DecipherBlocks(bytes, size, GetCipherKey(CipherKeyUse::Content));
    MemoryStream record(bytes, size);
    return PacketChecksum16(bytes, size, false) == checksum && ReadRecord(record);
}

void WriteLevelEntryChunk(Stream &stream, const LevelEntry &level, bool isDefault)
{
    MemoryStream record;
    WriteStreamU32(record, 0);
    WriteStreamU32(record, kNewestVersion);
    WriteStreamU32(record, level.mId);
    WriteStreamU32(record, level.mTextCategory);
    WriteStreamU32(record, level.mCategory);
    WriteStreamU32(record, level.mName);
    WriteStreamBool(record, isDefault);

    u8 bytes[kRecordSize] = {};
    std::memcpy(bytes, record.GetData().mData, record.GetData().mCount);
    const u16 checksum = PacketChecksum16(bytes, sizeof(bytes), false);
    EncipherBlocks(bytes, sizeof(bytes), GetCipherKey(CipherKeyUse::Content));

    BeginChunk(stream, ChunkCode("dlcl"), 0, 0);
    WriteStreamU16(stream, checksum);
    WriteStreamU32(stream, sizeof(bytes));
    WriteStreamBytes(stream, sizeof(bytes), bytes);
    EndChunk(stream);
}
}
