#pragma once

// The phonons of a level in its file ("SDPH"), behind their events.

#include "audio/space/phonons.h"

namespace Kovra
{
struct ChunkHeader;

struct PhononData
{
    u32 mGuid = kNoEntity; // kNoEntity: gets a new one
    NameHash mEvent = 0;
    PhononSettings mSettings;
    const VolumeShapeSet *mShapes = nullptr;
};

/// Main thread. The first phonon of a GUID stays.
bool ReadPhononChunk(const ChunkHeader &header, Stream &stream);
void WritePhononChunk(Stream &stream, Span<const PhononData> phonons);
}
