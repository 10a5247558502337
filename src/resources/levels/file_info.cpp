#include "resources/levels/file_info.h"

#include "core/streams/primitives.h"
#include "core/text/format.h"
#include "resources/chunks/chunk_file.h"
#include "resources/levels/file_paths.h"
#include "resources/text/languages.h"

namespace Kovra
{
static constexpr u32 kHasLanguageFile = 1;

bool ReadFileInfoChunk(const ChunkHeader &header, Stream &stream)
{
    if (header.mFourth & kHasLanguageFile)
    {
        // The language's own file may have the chunk too. LoadChunkFile refuses what is being read.
        char extension[8];
        char path[260];
        FormatString(extension, sizeof(extension), ".%s", GetLanguageCode());
        if (ReplaceFileExtension(GetChunkFileName(), extension, path, sizeof(path)))
        {
            LoadChunkFile(path);
        }
    }
    // How long loading may take in each frame, which the loader decides by itself.
    SkipStreamBytes(stream, header.mVersion == 1 ? 8 : 4);
    return true;
}

void WriteFileInfoChunk(Stream &stream, bool hasLanguageFile)
{
    BeginChunk(stream, ChunkCode("FNFO"), 0, hasLanguageFile ? kHasLanguageFile : 0);
    WriteStreamU32(stream, 0);
    EndChunk(stream);
}
}
