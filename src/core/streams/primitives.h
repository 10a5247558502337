#pragma once

// Reads past the end and writes without room fail the stream. A failed stream returns only zeros, so that counts, flags
// and types from damaged data do no harm. Readers check HasFailed() once, at their end.

#include "core/streams/stream.h"

namespace Kovra
{
class DynamicString;
template <class T>
class DynamicArray;

/// Fills the whole destination with zeros if the stream holds fewer bytes.
bool ReadStreamBytes(Stream &stream, u32 size, void *destination);

template <typename Value>
Value ReadStreamValue(Stream &stream)
{
    Value value;
    if (stream.HasFailed() || stream.Read(sizeof(Value), &value) != sizeof(Value)) [[unlikely]]
    {
        stream.Fail("read past the end");
        return Value{};
    }
    return value;
}

inline u32 ReadStreamU32(Stream &stream)
{
    return ReadStreamValue<u32>(stream);
}
inline i32 ReadStreamI32(Stream &stream)
{
    return ReadStreamValue<i32>(stream);
}
inline u16 ReadStreamU16(Stream &stream)
{
    return ReadStreamValue<u16>(stream);
}
inline u8 ReadStreamU8(Stream &stream)
{
    return ReadStreamValue<u8>(stream);
}
/// Any byte but 0 is true.
inline bool ReadStreamBool(Stream &stream)
{
    return ReadStreamValue<u8>(stream) != 0;
}
inline f32 ReadStreamF32(Stream &stream)
{
    return ReadStreamValue<f32>(stream);
}

void SkipStreamBytes(Stream &stream, u32 size);
/// Skips to the next position that is a multiple of 4.
void AlignStreamRead(Stream &stream);

/// Always read counts with this function. If `count` elements of at least `leastSize` bytes can't fit into the
/// remaining data, it fails the stream and returns 0, so that no memory is allocated for them.
[[nodiscard]] u32 ReadStreamCount(Stream &stream, u32 leastSize);
/// Checks a count that was read from a chunk's header in the same way.
[[nodiscard]] u32 CheckStreamCount(Stream &stream, u32 count, u32 leastSize);

/// Use it while reading a record that may contain records of its own kind, and return if the stream has failed.
class RecordScope
{
public:
    explicit RecordScope(Stream &stream) : mStream(stream)
    {
        if (++stream.mRecordDepth > kDeepest)
        {
            stream.Fail("records are nested too deep");
        }
    }
    ~RecordScope() { --mStream.mRecordDepth; }
    RecordScope(const RecordScope &) = delete;
    RecordScope &operator=(const RecordScope &) = delete;

private:
    static constexpr u8 kDeepest = 64;
    Stream &mStream;
};

/// Keeps at most `capacity` - 1 characters, but consumes the whole stored text. Returns false if no text was stored,
/// which differs from an empty one. With null and 0 it only consumes the text.
bool ReadStreamString(Stream &stream, char *text, u32 capacity);

/// Keeps at most 2047 characters. If no text was stored, the string has none.
void ReadStreamString(Stream &stream, DynamicString &string);
/// Appends an array that is stored as a version of 1, a count and the words. Returns false if the data is invalid or
/// out of memory; some words may have been appended.
bool ReadWordArray(Stream &stream, DynamicArray<u32> &array);

void WriteStreamBytes(Stream &stream, u32 size, const void *source);
void WriteStreamU32(Stream &stream, u32 value);
void WriteStreamI32(Stream &stream, i32 value);
void WriteStreamU16(Stream &stream, u16 value);
void WriteStreamU8(Stream &stream, u8 value);
void WriteStreamBool(Stream &stream, bool value);
void WriteStreamF32(Stream &stream, f32 value);
/// Writes zeros up to the next position that is a multiple of 4.
void AlignStreamWrite(Stream &stream);
/// Null writes the mark for a missing text.
void WriteStreamString(Stream &stream, const char *text);
void WriteWordArray(Stream &stream, const DynamicArray<u32> &array);
}
