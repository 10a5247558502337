/*
 * Moves textures between chunk files and the texture table. An image is loaded under its name,
 * while the level's list chunk gives names to numbered places and the flags chunk then adds a word
 * to the texture at each place. The list must therefore be read before the flags.
 */
#include "resources/textures/texture_files.h"

#include "core/streams/primitives.h"
#include "core/text/format.h"
#include "resources/chunks/chunk_file.h"
#include "resources/stores/resource_chunks.h"
#include "resources/textures/dds.h"
#include "resources/textures/texture_loading.h"
#include "resources/textures/texture_table.h"

#include <cstring>

namespace Kovra
{
static constexpr char kFolder[] = "\\Graphics"; // in front of each stored name

bool LoadTextureResource(const Resource &resource, Stream &stream)
{
    const char *stored = resource.mName + std::strspn(resource.mName, " ");
    constexpr size_t kFolderLength = sizeof(kFolder) - 1;
    // Drops the nine characters of the folder without comparing them, so "\Graphics\GUI\logo.dds"
    // becomes "\GUI\logo.dds". A name too short to have more than the folder gives null.
    const i32 texture = AcquireTextureIndex(std::strlen(stored) > kFolderLength ? stored + kFolderLength : nullptr);
    // Done before the check below, so that flags are also added to a texture whose image is
    // already there.
    AddTextureFlags(texture, resource.mType);
    if (!BeginTextureLoad(texture))
    {
        return SkipChunk(stream);
    }
    Ref<TextureView> view;
    const bool isRead = LoadTextureView(stream, resource.mSize, texture, resource.mFlags, view);
    // Also needed after a failure: the null view marks the texture as failed.
    EndTextureLoad(texture, view);
    return isRead;
}

void WriteTextureResource(Stream &stream, const char *name, const DdsImage &image, u32 options, u32 flags)
{
    char stored[256];
    FormatString(stored, sizeof(stored), "%s%s", kFolder, name);
    // The two words cross over here: `mType` carries the texture flags and `mFlags` the load
    // options, just as LoadTextureResource reads them.
    const u32 body =
        BeginResource(stream, {.mKind = ResourceKind::Texture, .mType = flags, .mName = stored, .mFlags = options});
    WriteDds(stream, image);
    EndResource(stream, body);
}

bool ReadTextureListChunk(const ChunkHeader &header, Stream &stream)
{
    const u32 count = CheckStreamCount(stream, header.mMore[0], 4);
    // Comes first because SetLevelTexture stores nothing at places beyond the list's length.
    MakeLevelTextureList(count);
    for (u32 place = 0; place < count; ++place)
    {
        char name[200];
        ReadStreamString(stream, name, sizeof(name));
        SetLevelTexture(place, name);
    }
    return !stream.HasFailed();
}

void WriteTextureListChunk(Stream &stream, Span<const char *const> names)
{
    BeginChunk(stream, ChunkCode("TEXT"), 0, 0);
    WriteStreamU32(stream, names.mCount);
    for (const char *name : names)
    {
        WriteStreamString(stream, name);
    }
    EndChunk(stream);
}

bool ReadTextureFlagsChunk(const ChunkHeader &header, Stream &stream)
{
    constexpr u32 kKnownInOldFiles = 0xFB9D8DAF;
    const u32 count = CheckStreamCount(stream, header.mMore[0], 4);
    for (u32 place = 0; place < count; ++place)
    {
        const u32 flags = ReadStreamU32(stream);
        AddTextureFlags(GetLevelTexture(place), header.mVersion <= 1 ? flags & kKnownInOldFiles : flags);
    }
    return !stream.HasFailed();
}

void WriteTextureFlagsChunk(Stream &stream, Span<const u32> flags)
{
    BeginChunk(stream, ChunkCode("TXFL"), 2, 0);
    WriteStreamU32(stream, flags.mCount);
    for (const u32 word : flags)
    {
        WriteStreamU32(stream, word);
    }
    EndChunk(stream);
}
}
