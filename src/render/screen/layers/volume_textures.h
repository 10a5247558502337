#pragma once

// Tables of colours for ColourLutLayer: what each colour becomes. A level brings them.

#include "platform/graphics/graphics.h"

namespace Kovra
{
class ChunkFileWriter;

/// Start-up.
void StartVolumeTextures();
/// When a level ends, and at shut-down.
void ClearVolumeTextures();

/// Main thread. Null when there is none. The id is HashNameNoExtension of its name.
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
