/*
 * Converts the list of streamed textures between its chunk and the streaming store. Both
 * directions use the same order: number of files, number of textures, paths, then one entry per
 * texture. Reading also accepts versions 0 and 1, which lack some of these fields, and registers
 * the files before the textures that refer to them.
 */
#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "platform/system/working_folder.h"
#include "resources/chunks/chunk_file.h"
#include "resources/textures/streaming.h"
#include "resources/textures/streaming_store.h"

namespace Kovra
{
static constexpr u32 kMostFiles = 4;

bool ReadTextureStreamChunk(const ChunkHeader &header, Stream &stream)
{
    const bool hasOptions = header.mVersion >= 1;
    const bool hasFiles = header.mVersion >= 2; // else there is one
    const u32 fileCount = hasFiles ? ReadStreamU32(stream) : 1;
    // Once the files are open, AddStreamingFile takes no new ones. The second test keeps the array
    // below within its bounds.
    if (HasStreamingBegun() || fileCount > kMostFiles)
    {
        return false;
    }
    // The size of one entry: 12 bytes in version 0, 16 in version 1 and 20 in version 2.
    const u32 count = ReadStreamCount(stream, 12 + 4 * hasOptions + 4 * hasFiles);
    // Translates the chunk's file numbers into those of the store, which differ if an earlier
    // chunk has added files. -1 marks a file that was refused.
    i32 files[kMostFiles];
    for (u32 file = 0; file < fileCount; ++file)
    {
        char path[256];
        ReadStreamString(stream, path, sizeof(path));
        files[file] = AddStreamingFile(GetPathInWorkingFolder(path));
    }
    for (u32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        StreamedTexture texture;
        texture.mKey = ReadStreamU32(stream);
        texture.mOffset = ReadStreamU32(stream);
        texture.mSize = ReadStreamU32(stream);
        texture.mOptions = hasOptions ? ReadStreamU32(stream) : 0;
        const u32 file = hasFiles ? ReadStreamU32(stream) : 0;
        // Skips just this entry, whose fields have all been read, so the next one starts at the
        // right place.
        if (stream.HasFailed() || file >= fileCount || files[file] < 0)
        {
            continue;
        }
        texture.mFile = static_cast<u32>(files[file]);
        // Fails when the table is full; the entries added so far stay.
        if (!AddStreamedTexture(texture))
        {
            return false;
        }
    }
    return !stream.HasFailed();
}

void WriteTextureStreamChunk(Stream &stream, Span<const char *const> files, Span<const StreamedTextureData> textures)
{
    if (files.mCount > kMostFiles)
    {
        stream.Fail("too many streaming files");
        return;
    }
    BeginChunk(stream, ChunkCode("TXST"), 2, 0);
    WriteStreamU32(stream, files.mCount);
    WriteStreamU32(stream, textures.mCount);
    for (const char *file : files)
    {
        WriteStreamString(stream, file);
    }
    for (const StreamedTextureData &texture : textures)
    {
        // The name is stored as a hash without its extension, which becomes mKey on reading.
        WriteStreamU32(stream, HashNameNoExtension(texture.mName));
        WriteStreamU32(stream, texture.mOffset);
        WriteStreamU32(stream, texture.mSize);
        WriteStreamU32(stream, texture.mOptions);
        WriteStreamU32(stream, texture.mFile);
    }
    EndChunk(stream);
}
}
