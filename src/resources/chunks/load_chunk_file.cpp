#include "core/streams/stream.h"
#include "core/text/name_hash.h"
#include "resources/chunks/chunk_file.h"
#include "resources/files/data_stream.h"

namespace Kovra
{
namespace
{
/// The files that a thread is reading, the innermost first.
struct OpenFile
{
    NameHash mPath;
    const OpenFile *mOuter;
};
}

static thread_local const OpenFile *sOpenFiles;

static bool IsBeingRead(NameHash path)
{
    for (const OpenFile *file = sOpenFiles; file; file = file->mOuter)
    {
        if (file->mPath == path)
        {
            return true;
        }
    }
    return false;
}

bool LoadChunkFile(const char *path)
{
    return LoadChunkFileWithDigest(path, nullptr);
}

bool LoadChunkFileWithDigest(const char *path, u8 *outDigest)
{
    const OpenFile file = {HashName(path), sOpenFiles};
    Stream *stream = path && !IsBeingRead(file.mPath) ? OpenDataStream(path, outDigest != nullptr) : nullptr;
    if (!stream)
    {
        return false;
    }
    sOpenFiles = &file;
    const bool isChunkFile = ReadChunks(*stream, path);
    sOpenFiles = file.mOuter;
    CloseDataStream(stream, outDigest);
    return isChunkFile;
}
}
