#include "core/cipher/block_cipher.h"
#include "core/cipher/byte_hash.h"
#include "core/cipher/cipher_keys.h"
#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "resources/chunks/chunk_file.h"
#include "resources/levels/level_catalogue.h"

#include <cstring>

// A "dlcl" chunk holds a checksum, the length of a record, then the record itself, enciphered.

namespace Kovra
{
static constexpr u32 kNewestVersion = 2;
static constexpr u32 kRecordSize = 32; // whole blocks of the cipher
static constexpr u32 kLargestRecord = 2048;

static void TransferEntry(RecordFields &fields, const LevelEntry &level, const bool &isDefault)
{
    fields.Unused(4);
    const u32 version = fields.Value(kNewestVersion);
    fields(level.mId, level.mTextCategory, level.mCategory, level.mName);
    fields.If(version > 1, isDefault);
}

static bool ReadEntry(Stream &record)
{
    LevelEntry level;
    bool isDefault = false;
    RecordFields fields(record, true);
    TransferEntry(fields, level, isDefault);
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
    return PacketChecksum16(bytes, size, false) == checksum && ReadEntry(record);
}

void WriteLevelEntryChunk(Stream &stream, const LevelEntry &level, bool isDefault)
{
    MemoryStream record;
    RecordFields fields(record, false);
    TransferEntry(fields, level, isDefault);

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
