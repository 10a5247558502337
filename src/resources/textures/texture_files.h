#pragma once

// Textures in chunk files: their images, and the lists by which other level data refers to them.

#include "core/types.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;
struct DdsImage;
struct Resource;

/// Loads the image, unless the texture already has one.
bool LoadTextureResource(const Resource &resource, Stream &stream);
/// `name` is the one that materials use: "\GUI\logo.dds". options: TextureLoadOptions.
void WriteTextureResource(Stream &stream, const char *name, const DdsImage &image, u32 options = 0, u32 flags = 0);

/// Reads the level's texture list, which GetLevelTexture uses.
bool ReadTextureListChunk(const ChunkHeader &header, Stream &stream);
void WriteTextureListChunk(Stream &stream, Span<const char *const> names);

/// Reads one word of flags for each texture of that list.
bool ReadTextureFlagsChunk(const ChunkHeader &header, Stream &stream);
void WriteTextureFlagsChunk(Stream &stream, Span<const u32> flags);
}
