#pragma once

// Each content pack says with a "DLRU" chunk which category of blueprints describes it.

#include "core/types.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

struct PackRecord
{
    NameHash mCategory = 0;
    i32 mValue = 0; // the attribute "Value" of the pack
};

/// In the order of their files.
Span<const PackRecord> GetPackRecords();

/// Takes the values from the blueprints; the last step of loading the packs' files.
void RefreshDlcRecordValues();

void ClearPackRecords();

bool ReadPackRecordChunk(const ChunkHeader &header, Stream &stream);
void WritePackRecordChunk(Stream &stream, NameHash category);
}
