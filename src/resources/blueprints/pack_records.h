#pragma once

// Each content pack has a "DLRU" chunk that names the category of blueprints describing it.

#include "core/types.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

struct PackRecord
{
    NameHash mCategory = 0;
    i32 mValue = 0; // attribute "Value" of the pack
};

/// Returns the packs in the order of their files.
Span<const PackRecord> GetPackRecords();

/// Updates the values from the blueprints. Last step of loading the packs' files.
void RefreshDlcRecordValues();

void ClearPackRecords();

bool ReadPackRecordChunk(const ChunkHeader &header, Stream &stream);
void WritePackRecordChunk(Stream &stream, NameHash category);
}
