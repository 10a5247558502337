/*
 * Keeps the tiles of packed GUI textures in one table by name hash, guarded by sLock. TTXT chunks
 * fill it, with each tile tagged with the group of the current load. Releasing a range of groups
 * takes two passes: the first removes tiles and notes their textures, the second releases those
 * textures that no remaining tile needs.
 */
#include "resources/textures/tiles.h"

#include "core/containers/hash_table.h"
#include "core/streams/primitives.h"
#include "core/text/format.h"
#include "core/text/name_hash.h"
#include "core/threads/lock.h"
#include "core/threads/main_thread.h"
#include "resources/chunks/chunk_file.h"
#include "resources/loading/load_context.h"
#include "resources/textures/texture_table.h"

namespace Kovra
{
static ReentrantLock sLock;
static HashTable<TextureTile> sTiles(64);

const TextureTile *FindTextureTile(NameHash key)
{
    const ScopedLock lock(sLock);
    return sTiles.FindHashEntry(key);
}

bool AddTextureTile(NameHash key, TextureTile tile)
{
    const ScopedLock lock(sLock);
    return sTiles.InsertHashEntry(key, std::move(tile)) != nullptr;
}

void ReleaseTilesInGroupRange(u32 lowest, u32 highest)
{
    CheckMainThread();
    const auto isInRange = [=](u32 group) { return group >= lowest && group <= highest; };
    // Storing the index plus 1 lets the zeroed array mean "none": texture 5 is kept as 6, and an
    // untouched 0 turns into -1, which is kNoTexture, in the second pass.
    i32 released[kMaxTextures] = {}; // by place: the texture and 1
    bool isUsed[kMaxTextures] = {};
    {
        const ScopedLock lock(sLock);
        for (auto &entry : sTiles)
        {
            const TextureTile &tile = entry.mValue;
            const bool isLeaving = isInRange(tile.mGroup);
            const i32 place = GetTexturePlace(tile.mTexture);
            if (place != kNoTexture && isLeaving)
            {
                released[place] = tile.mTexture + 1;
            }
            else if (place != kNoTexture)
            {
                isUsed[place] = true;
            }
            // Also done for tiles without a place, so a tile whose texture is unknown or already
            // released doesn't stay behind.
            if (isLeaving)
            {
                sTiles.RemoveHashEntry(entry.mKey);
            }
        }
    }
    for (u32 place = 0; place < kMaxTextures; ++place)
    {
        const i32 texture = released[place] - 1;
        // The cast turns the negative groups into huge numbers: kGroupFree (-1) becomes
        // 4294967295, which lies outside a range such as 3 to 3 but inside 0 to ~0u.
        if (texture != kNoTexture && !isUsed[place] && isInRange(static_cast<u32>(GetTextureGroup(texture))) &&
            !IsTextureShared(texture))
        {
            ReleaseTextureIndex(texture);
        }
    }
}

void DumpTextureTiles(i32 texture, Stream &stream)
{
    char line[320];
    const auto print = [&](const char *format, auto... arguments)
    { WriteStreamBytes(stream, FormatString(line, sizeof(line), format, arguments...), line); };
    const ScopedLock lock(sLock);
    if (sTiles.GetCount() == 0)
    {
        print("TextureTile:\t\t\tNone\n");
    }
    for (const auto &entry : sTiles)
    {
        const DynamicString &name = entry.mValue.mTextureName;
        if (entry.mValue.mTexture == texture)
        {
            print("TiledTexture:\t(0x%08x)\t%s\n", entry.mKey, name.IsEmpty() ? "" : name.GetText());
        }
    }
}

// In texture coordinates: a size of 256 gives 0.5 / 256 = 0.001953125. A size of 0 gives no offset
// instead of a division by zero.
static f32 GetHalfTexel(f32 size)
{
    return size > 0 ? 0.5f / size : 0;
}

bool ReadTextureTileChunk(const ChunkHeader &header, Stream &stream)
{
    const bool hasKeys = header.mVersion >= 2;
    char name[256];
    ReadStreamString(stream, name, sizeof(name));
    const u32 textureKey = hasKeys ? ReadStreamU32(stream) : 0;
    for (u32 left = CheckStreamCount(stream, header.mMore[0], 7 * 4); left > 0; --left)
    {
        TextureTile tile = {.mTextureName = DynamicString(name), .mGroup = GetLoadContext().mGroup};
        tile.mFirstU = ReadStreamF32(stream);
        tile.mFirstV = ReadStreamF32(stream);
        tile.mSecondU = ReadStreamF32(stream);
        tile.mSecondV = ReadStreamF32(stream);
        tile.mWidth = ReadStreamF32(stream);
        tile.mHeight = ReadStreamF32(stream);
        // Before version 3 both corners lie half a texel further along. With a width of 256, a U
        // of 0.501953125 becomes 0.5.
        if (header.mVersion < 3)
        {
            tile.mFirstU -= GetHalfTexel(tile.mWidth);
            tile.mSecondU -= GetHalfTexel(tile.mWidth);
            tile.mFirstV -= GetHalfTexel(tile.mHeight);
            tile.mSecondV -= GetHalfTexel(tile.mHeight);
        }
        char tileName[256];
        ReadStreamString(stream, tileName, sizeof(tileName));
        // Version 1 has no stored hashes, so the key is made from the tile's name and the tile
        // gets no texture index.
        const NameHash key = hasKeys ? ReadStreamU32(stream) : HashName(tileName);
        tile.mTexture = hasKeys ? GetTextureIndex(textureKey) : kNoTexture;
        // Checked before the tile is added, so a half-read one never gets into the table. Tiles
        // added before the failure stay.
        if (stream.HasFailed())
        {
            return false;
        }
        AddTextureTile(key, std::move(tile));
    }
    return !stream.HasFailed();
}

void WriteTextureTileChunk(Stream &stream, const char *texture, f32 width, f32 height,
                           Span<const TextureTileData> tiles)
{
    BeginChunk(stream, ChunkCode("TTXT"), 3, 0);
    WriteStreamU32(stream, tiles.mCount);
    WriteStreamString(stream, texture);
    WriteStreamU32(stream, HashNameNoExtension(texture));
    // The order of fields must match ReadTextureTileChunk. Pixels become fractions of the texture:
    // a left edge of 64 in a width of 256 is written as 0.25.
    for (const TextureTileData &tile : tiles)
    {
        WriteStreamF32(stream, tile.mLeft / width);
        WriteStreamF32(stream, tile.mTop / height);
        WriteStreamF32(stream, tile.mRight / width);
        WriteStreamF32(stream, tile.mBottom / height);
        WriteStreamF32(stream, width);
        WriteStreamF32(stream, height);
        WriteStreamString(stream, tile.mName);
        WriteStreamU32(stream, HashName(tile.mName));
    }
    EndChunk(stream);
}
}
