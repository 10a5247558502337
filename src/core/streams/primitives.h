#pragma once

// A read past the end fails the stream, and so does a write that finds no room. A failed stream gives only zeros, so
// that no count, flag or type from damaged data leads on. Readers look at HasFailed() once, at their end.

#include "core/streams/stream.h"

namespace Kovra
{
class DynamicString;
template <class T>
class DynamicArray;

/// Zeros the whole destination when the stream holds less.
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
/// Goes on to the next multiple of 4 of the stream's position.
void AlignStreamRead(Stream &stream);

/// The one way to take a count from data. A count whose elements, each of at least `leastSize` bytes, can't fit into
/// what is left fails the stream and gives 0, so no memory is taken for it.
[[nodiscard]] u32 ReadStreamCount(Stream &stream, u32 leastSize);
/// The same for a count that stood in a chunk's header.
[[nodiscard]] u32 CheckStreamCount(Stream &stream, u32 count, u32 leastSize);

/// Wrap it around the reading of a record that may hold records of its own kind, and return when the stream has failed.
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

/// At most `capacity` - 1 characters are kept, the whole stored text is consumed. False: no text was stored, which is
/// something else than an empty one. Null and 0 only consume it.
bool ReadStreamString(Stream &stream, char *text, u32 capacity);

/// Keeps at most 2047 characters. No stored text takes the string's text away.
void ReadStreamString(Stream &stream, DynamicString &string);
/// Appends a version of 1, a count and so many words. False, and the array may have some of them, when the data is
/// something else or there is no memory.
bool ReadWordArray(Stream &stream, DynamicArray<u32> &array);

void WriteStreamBytes(Stream &stream, u32 size, const void *source);
void WriteStreamU32(Stream &stream, u32 value);
void WriteStreamI32(Stream &stream, i32 value);
void WriteStreamU16(Stream &stream, u16 value);
void WriteStreamU8(Stream &stream, u8 value);
void WriteStreamBool(Stream &stream, bool value);
void WriteStreamF32(Stream &stream, f32 value);
/// Zeros up to the next multiple of 4 of the stream's position.
void AlignStreamWrite(Stream &stream);
/// Null writes the mark for no text.
void WriteStreamString(Stream &stream, const char *text);
void WriteWordArray(Stream &stream, const DynamicArray<u32> &array);
}
