#pragma once

// Colour lookup tables for ColourLutLayer. They are loaded with a level.

#include "platform/graphics/graphics.h"

namespace Kovra
{
class ChunkFileWriter;

/// Start-up.
void StartVolumeTextures();
/// Call it when a level ends and at shut-down.
void ClearVolumeTextures();

/// Returns null if there is none. id: HashNameNoExtension of its name. Main thread.
TextureView *FindVolumeTexture(u32 id);

/// size^3 colours as BGRA bytes: blue counts up slowest, red fastest.
struct VolumeTextureData
{
    u32 mId;
    u32 mSize;
    const u32 *mTexels;
};
void WriteVolumeTextureChunk(ChunkFileWriter &file, Span<const VolumeTextureData> textures);
}
