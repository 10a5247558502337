/*
 * Keeps one record for each content pack, added as the packs' chunks are read. Reading stores only
 * the category; the value stays 0 until RefreshDlcRecordValues takes it from the blueprints, which
 * must be loaded by then.
 */
#include "resources/blueprints/pack_records.h"

#include "core/containers/dynamic_array.h"
#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "resources/blueprints/blueprint_queries.h"
#include "resources/chunks/chunk_file.h"

namespace Kovra
{
static DynamicArray<PackRecord> sRecords;

Span<const PackRecord> GetPackRecords()
{
    return sRecords;
}

void RefreshDlcRecordValues()
{
    for (PackRecord &record : sRecords)
    {
        const Blueprint *pack = FindNthBlueprint(record.mCategory, record.mCategory, false, 0);
        record.mValue = GetBlueprintInteger(pack, HashName("Value"), 0);
    }
}

void ClearPackRecords()
{
    sRecords.ClearBuffer();
}

bool ReadPackRecordChunk(const ChunkHeader &header, Stream &stream)
{
    const NameHash category = ReadStreamU32(stream);
    // Checked after the read, so that a chunk too short to hold the category is refused before
    // anything is added.
    if (header.mVersion != 0 || stream.HasFailed())
    {
        return false;
    }
    for (const PackRecord &record : sRecords)
    {
        if (record.mCategory == category)
        {
            return true; // the files of a pack may be read twice
        }
    }
    return sRecords.GrowArray() && sRecords.AppendToArray({category});
}

void WritePackRecordChunk(Stream &stream, NameHash category)
{
    BeginChunk(stream, ChunkCode("DLRU"), 0, 0);
    WriteStreamU32(stream, category);
    EndChunk(stream);
}
}
