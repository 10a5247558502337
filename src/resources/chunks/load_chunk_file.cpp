/*
 * Opens a data file, passes it to ReadChunks and closes it whatever the result. Refusing a path
 * already being read keeps files that name each other from loading endlessly.
 */
#include "core/streams/stream.h"
#include "resources/chunks/chunk_file.h"
#include "resources/files/data_stream.h"

namespace Kovra
{
bool LoadChunkFile(const char *path)
{
    return LoadChunkFileWithDigest(path, nullptr);
}

bool LoadChunkFileWithDigest(const char *path, u8 *outDigest)
{
    Stream *stream = path && !IsReadingChunkFile(path) ? OpenDataStream(path, outDigest != nullptr) : nullptr;
    if (!stream)
    {
        return false;
    }
    const bool isChunkFile = ReadChunks(*stream, path);
    CloseDataStream(stream, outDigest);
    return isChunkFile;
}
}
