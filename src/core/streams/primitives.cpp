#include "core/streams/primitives.h"

#include "core/containers/dynamic_string.h"
#include "core/streams/stored_arrays.h"

#include <cstring>

namespace Kovra
{
// Texts are stored with their final zero, filled up with zeros to a multiple of 4 bytes. This word stands for no text.
static constexpr u32 kNoTextMark = 0x00FFFF00;

bool ReadStreamBytes(Stream &stream, u32 size, void *destination)
{
    if (size == 0)
    {
        return !stream.HasFailed();
    }
    if (!stream.HasFailed() && stream.Read(size, destination) == size)
    {
        return true;
    }
    stream.Fail("read past the end");
    std::memset(destination, 0, size);
    return false;
}

void SkipStreamBytes(Stream &stream, u32 size)
{
    if (size > 0 && !stream.HasFailed() && stream.Skip(size) != size)
    {
        stream.Fail("skipped past the end");
    }
}

void AlignStreamRead(Stream &stream)
{
    SkipStreamBytes(stream, (0 - stream.GetPosition()) & 3);
}

u32 CheckStreamCount(Stream &stream, u32 count, u32 leastSize)
{
    if (u64(count) * (leastSize ? leastSize : 1) > stream.GetReadableBytes())
    {
        stream.Fail("a count is larger than its data");
    }
    return stream.HasFailed() ? 0 : count;
}

u32 ReadStreamCount(Stream &stream, u32 leastSize)
{
    return CheckStreamCount(stream, ReadStreamU32(stream), leastSize);
}

bool ReadStreamString(Stream &stream, char *text, u32 capacity)
{
    u32 length = 0;
    bool isText = true;
    for (bool isFirst = true, hasEnded = false; !hasEnded; isFirst = false)
    {
        // A stream that ends inside the text gives zeros, which end it.
        const u32 word = ReadStreamU32(stream);
        isText &= !isFirst || word != kNoTextMark;
        for (u32 i = 0; i < 4 && !hasEnded; ++i)
        {
            const char c = static_cast<char>(word >> (8 * i));
            hasEnded = c == '\0';
            if (!hasEnded && length + 1 < capacity)
            {
                text[length++] = c;
            }
        }
    }
    if (capacity > 0)
    {
        text[length] = '\0';
    }
    return isText;
}

void ReadStreamString(Stream &stream, DynamicString &string)
{
    char text[2048];
    const bool isText = ReadStreamString(stream, text, sizeof(text));
    if (!string.AssignText(isText ? text : nullptr))
    {
        stream.Fail("no memory for a text");
    }
}

bool ReadWordArray(Stream &stream, DynamicArray<u32> &array)
{
    if (ReadStreamU32(stream) != 1)
    {
        return false;
    }
    const u32 count = ReadStreamCount(stream, 4);
    if (stream.HasFailed() || !array.ReserveArray(array.GetCount() + count))
    {
        return false;
    }
    ReadStreamNumbers<u32>(stream, count, [&](u32 word) { array.AppendToArray(word); });
    return true;
}

void WriteStreamBytes(Stream &stream, u32 size, const void *source)
{
    if (size > 0 && stream.Write(size, source) != size)
    {
        stream.Fail("no room to write");
    }
}

void WriteStreamU32(Stream &stream, u32 value)
{
    WriteStreamBytes(stream, sizeof(value), &value);
}

void WriteStreamI32(Stream &stream, i32 value)
{
    WriteStreamBytes(stream, sizeof(value), &value);
}

void WriteStreamU16(Stream &stream, u16 value)
{
    WriteStreamBytes(stream, sizeof(value), &value);
}

void WriteStreamU8(Stream &stream, u8 value)
{
    WriteStreamBytes(stream, sizeof(value), &value);
}

void WriteStreamBool(Stream &stream, bool value)
{
    WriteStreamU8(stream, value ? 1 : 0);
}

void WriteStreamF32(Stream &stream, f32 value)
{
    WriteStreamBytes(stream, sizeof(value), &value);
}

static void WriteZeros(Stream &stream, u32 count)
{
    const u32 zero = 0;
    WriteStreamBytes(stream, count, &zero);
}

void AlignStreamWrite(Stream &stream)
{
    WriteZeros(stream, (0 - stream.GetPosition()) & 3);
}

void WriteStreamString(Stream &stream, const char *text)
{
    if (!text)
    {
        WriteStreamU32(stream, kNoTextMark);
        return;
    }
    const u32 size = static_cast<u32>(std::strlen(text)) + 1;
    WriteStreamBytes(stream, size, text);
    WriteZeros(stream, (0 - size) & 3);
}

void WriteWordArray(Stream &stream, const DynamicArray<u32> &array)
{
    WriteStreamU32(stream, 1);
    WriteStreamU32(stream, array.GetCount());
    WriteStreamBytes(stream, array.GetCount() * 4, array.GetData());
}
}
