#pragma once

// Textures in chunk files: their pictures, and the lists by which other data of a level names them.

#include "core/types.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;
struct DdsImage;
struct Resource;

/// Loads the picture, unless the texture has one.
bool LoadTextureResource(const Resource &resource, Stream &stream);
/// The name is the one that materials use: "\GUI\logo.dds". options: TextureLoadOptions.
void WriteTextureResource(Stream &stream, const char *name, const DdsImage &image, u32 options = 0, u32 flags = 0);

/// The textures of a level. It makes the list of GetLevelTexture.
bool ReadTextureListChunk(const ChunkHeader &header, Stream &stream);
void WriteTextureListChunk(Stream &stream, Span<const char *const> names);

/// One word of flags for each texture of that list.
bool ReadTextureFlagsChunk(const ChunkHeader &header, Stream &stream);
void WriteTextureFlagsChunk(Stream &stream, Span<const u32> flags);
}
