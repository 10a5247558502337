#pragma once

// Coronas that a level places without a lamp, such as distant lights and glints. They are in its "CRNA" chunk.
//
// Main thread.

#include "render/glow/coronas.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

/// Same layout as in data files.
struct PlacedCorona
{
    enum Options : u32
    {
        Directional = 1,
        StaysFarAway = 2,
        StaysNear = 4,
    };

    Vector3 mColour{1, 1, 1};
    f32 mSize = 0.5f;
    i32 mTexture = kNoTexture; // index in the level's list; once read, that of the texture
    Vector3 mPosition;
    Vector3 mDirection{0, 0, 1};
    u32 mOptions = Directional;
    f32 mOffset = 0;
};

/// Start-up: registers the reader.
void StartPlacedCoronas();
/// Call it when a level is unloaded.
void ClearPlacedCoronas();

bool ReadPlacedCoronas(const ChunkHeader &header, Stream &stream);
void WritePlacedCoronas(Stream &file, Span<const PlacedCorona> coronas);

/// Recreates their coronas if all were freed.
void SyncPlacedCoronas();
}
