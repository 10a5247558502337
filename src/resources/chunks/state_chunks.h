#pragma once

// A saved state is a chunk file in memory: what a checkpoint keeps of a running level. The owner of each part registers
// the chunk's writer here, and its reader with SetStateChunkReader.
//
//     if (WriteState(buffer)) ...
//
//     if (IsStateWhole(buffer))
//     {
//         ... empty the world ...
//         ReadState(buffer);
//     }
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
class BufferStream;
class Stream;

/// Writes one or more chunks, or nothing if there is nothing to save.
using StateChunkWriter = void (*)(Stream &stream);

/// Start-up only. Null removes the writer. Returns false if the type isn't in the table or has another writer.
bool SetStateChunkWriter(u32 type, StateChunkWriter writer);

/// Replaces the buffer's content by the current state. Returns false if a writer failed or there was no room: the
/// content is then unusable.
[[nodiscard]] bool WriteState(BufferStream &buffer);

/// Whether the buffer holds a complete list of chunks, all of known types. False for an empty buffer.
[[nodiscard]] bool IsStateWhole(BufferStream &buffer);

/// Passes all chunks to their readers. Returns false if it has to stop before the end; what was read before stays.
[[nodiscard]] bool ReadState(BufferStream &buffer);

/// Reads only the first chunk. Returns false, and reads nothing, if it has another type.
[[nodiscard]] bool ReadFirstStateChunk(BufferStream &buffer, u32 type);
}
