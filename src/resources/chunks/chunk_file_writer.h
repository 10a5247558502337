#pragma once

#include "core/streams/memory_stream.h"

namespace Kovra
{
/// A chunk file in memory. Chunk writers use it as a Stream between BeginChunk and EndChunk.
class ChunkFileWriter : public MemoryStream
{
public:
    ChunkFileWriter() { Write(8, "Kovra   "); }

    /// Ends the file and returns its content. Nothing may be written afterwards.
    Span<const u8> Finish()
    {
        const u32 end = 0;
        Write(4, &end);
        return GetData();
    }
};
}
