#pragma once

// Small GUI images are packed into shared textures. Each is a tile, drawn by the hash of its name.

#include "core/containers/dynamic_string.h"
#include "core/types.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

struct TextureTile
{
    DynamicString mTextureName;
    i32 mTexture;
    f32 mFirstU; // two opposite corners
    f32 mFirstV;
    f32 mSecondU;
    f32 mSecondV;
    f32 mWidth; // of the whole texture, in pixels
    f32 mHeight;
    u32 mGroup; // of the load set that loaded it
};

/// Returns null if the tile is unknown. Main thread; valid until the tile is released.
const TextureTile *FindTextureTile(NameHash key);

/// If two tiles have the same key, the first one stays.
bool AddTextureTile(NameHash key, TextureTile tile);

/// Main thread. Releases the tiles in this range of load groups, and the textures in the same range that no other tile
/// uses.
void ReleaseTilesInGroupRange(u32 lowest, u32 highest);

/// For reports. Writes a line of text for each tile in a texture.
void DumpTextureTiles(i32 texture, Stream &stream);

bool ReadTextureTileChunk(const ChunkHeader &header, Stream &stream);

struct TextureTileData
{
    const char *mName;
    f32 mLeft; // in pixels of the texture
    f32 mTop;
    f32 mRight;
    f32 mBottom;
};
void WriteTextureTileChunk(Stream &stream, const char *texture, f32 width, f32 height,
                           Span<const TextureTileData> tiles);
}
