#pragma once

// Coronas that a level has by themselves, without a lamp: far lights, glints. They stand in its "CRNA" chunk.
//
// Main thread.

#include "render/glow/coronas.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

/// As in data files.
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
    i32 mTexture = kNoTexture; // its place in the level's list; once read, its index
    Vector3 mPosition;
    Vector3 mDirection{0, 0, 1};
    u32 mOptions = Directional;
    f32 mOffset = 0;
};

/// Start-up: enters the reader.
void StartPlacedCoronas();
/// When a level goes.
void ClearPlacedCoronas();

bool ReadPlacedCoronas(const ChunkHeader &header, Stream &stream);
void WritePlacedCoronas(Stream &file, Span<const PlacedCorona> coronas);

/// Gives them their coronas again, if all were freed.
void SyncPlacedCoronas();
}
