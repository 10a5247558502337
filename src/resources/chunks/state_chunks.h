#pragma once

// A saved state is a chunk file in memory: what a checkpoint keeps of a running level. The owner of each part of it
// enters the writer of his chunk here and the reader with SetStateChunkReader.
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

/// Writes its chunk, or several, or nothing when there is nothing to keep.
using StateChunkWriter = void (*)(Stream &stream);

/// Start-up only. Null takes the writer out again. False when the type isn't in the table or has another writer.
bool SetStateChunkWriter(u32 type, StateChunkWriter writer);

/// In place of what the buffer holds. False when a writer has failed or there was no room: the buffer is then of no
/// use.
[[nodiscard]] bool WriteState(BufferStream &buffer);

/// Whether there are only chunks of known types, one behind the other up to the last. False also for an empty buffer.
[[nodiscard]] bool IsStateWhole(BufferStream &buffer);

/// Hands all chunks to their readers. False when it can't go on to the end; what was read before stays.
[[nodiscard]] bool ReadState(BufferStream &buffer);

/// Reads the first chunk alone. False, and nothing is read, when it has another type.
[[nodiscard]] bool ReadFirstStateChunk(BufferStream &buffer, u32 type);
}
