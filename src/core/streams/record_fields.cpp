#include "core/streams/record_fields.h"

namespace Kovra
{
u32 RecordFields::Version(u32 newest)
{
    const u32 version = Value(newest);
    if (version > newest)
    {
        Fail("a record is newer than this program");
    }
    return version;
}

void RecordFields::Expect(u32 number)
{
    if (Value(number) != number)
    {
        Fail("a record of an unknown form");
    }
}

u32 RecordFields::Count(u32 count, u32 leastSize)
{
    count = Value(count);
    return mIsReading ? CheckStreamCount(mStream, count, leastSize) : count;
}

void RecordFields::Unused(u32 bytes)
{
    if (mIsReading)
    {
        return SkipStreamBytes(mStream, bytes);
    }
    for (; bytes > 0; --bytes)
    {
        WriteStreamU8(mStream, 0);
    }
}

void RecordFields::UnusedTexts(u32 count, const char *written)
{
    for (; count > 0; --count)
    {
        mIsReading ? void(ReadStreamString(mStream, nullptr, 0)) : WriteStreamString(mStream, written);
    }
}

void RecordFields::Transfer(const DynamicString &text)
{
    mIsReading ? ReadStreamString(mStream, Edit(text)) : WriteStreamString(mStream, text.GetText());
}

void RecordFields::TransferFloats(const f32 *values, u32 count)
{
    if (!mIsReading)
    {
        return WriteStreamBytes(mStream, count * sizeof(f32), values);
    }
    ReadStreamBytes(mStream, count * sizeof(f32), const_cast<f32 *>(values));
    for (u32 i = 0; i < count; ++i)
    {
        if (!__builtin_isfinite(values[i])) [[unlikely]]
        {
            const_cast<f32 &>(values[i]) = 0;
            Fail("a number isn't finite");
        }
    }
}
}
