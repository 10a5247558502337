#pragma once

// Helpers of the readers and writers of all four kinds of records.

#include "core/maths/curve.h"
#include "core/streams/record_fields.h"
#include "core/text/name_hash.h"
#include "resources/chunks/chunk_file.h"

namespace Kovra
{
/// Writes a chunk up to the record's own fields. End it with EndChunk.
inline void BeginTemplateChunk(Stream &file, const char (&type)[5], u32 version, const char *name)
{
    BeginChunk(file, ChunkCode(type), version, 0);
    WriteStreamU32(file, HashName(name));
    WriteStreamString(file, name);
}
}
