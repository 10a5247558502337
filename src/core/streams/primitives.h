#pragma once

// Every read past the end gives zeros and fails the stream. Readers look at HasFailed() once, at their end.

#include "core/streams/stream.h"

namespace Kovra
{
bool ReadStreamBytes(Stream &stream, u32 size, void *destination);
u32 ReadStreamU32(Stream &stream);
u16 ReadStreamU16(Stream &stream);
u8 ReadStreamU8(Stream &stream);
bool ReadStreamBool(Stream &stream);
f32 ReadStreamF32(Stream &stream);
void SkipStreamBytes(Stream &stream, u32 size);
/// Goes on to the next multiple of 4 of the stream's position.
void AlignStreamRead(Stream &stream);

/// The one way to take a count from data. A count whose elements, each of at least `leastSize` bytes, can't fit into
/// what is left fails the stream and gives 0, so no memory is taken for it.
[[nodiscard]] u32 ReadStreamCount(Stream &stream, u32 leastSize);
/// The same for a count that stood in a chunk's header.
[[nodiscard]] u32 CheckStreamCount(Stream &stream, u32 count, u32 leastSize);

/// Wrap it around the reading of a record that may hold records of its own kind.
class RecordScope
{
public:
    explicit RecordScope(Stream &stream) : mStream(stream)
    {
        if (++stream.mRecordDepth > kDeepest)
            stream.Fail("records are nested too deep");
    }
    ~RecordScope() { --mStream.mRecordDepth; }
    RecordScope(const RecordScope &) = delete;
    RecordScope &operator=(const RecordScope &) = delete;

private:
    static constexpr u8 kDeepest = 64;
    Stream &mStream;
};

/// At most `capacity` - 1 characters are kept, the whole stored text is consumed. False: no text was stored.
bool ReadStreamString(Stream &stream, char *text, u32 capacity);

void WriteStreamU32(Stream &stream, u32 value);
void WriteStreamU16(Stream &stream, u16 value);
void WriteStreamU8(Stream &stream, u8 value);
void WriteStreamF32(Stream &stream, f32 value);
void AlignStreamWrite(Stream &stream);
/// Null writes the mark for no text.
void WriteStreamString(Stream &stream, const char *text);
}
