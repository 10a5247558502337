#include "resources/text/text_table.h"

#include "core/streams/primitives.h"

namespace Kovra
{
static constexpr u32 kNone = ~0u;

bool TextTable::Reserve(u32 count, u32 length)
{
    u32 bucketCount = 1;
    while (bucketCount < count)
    {
        bucketCount *= 2;
    }
    mBlock = static_cast<char16_t *>(AllocHeapArray(sizeof(char16_t), length + 1));
    if (!mBlock || !mEntries.ReserveArray(count) || !mBuckets.ReserveArray(bucketCount))
    {
        return false;
    }
    while (mBuckets.AppendToArray(kNone))
    {
    }
    return true;
}

void TextTable::Read(Stream &stream, u32 count, u32 size)
{
    u32 left = CheckStreamCount(stream, size, 1) / sizeof(char16_t);
    if (!Reserve(count, left))
    {
        stream.Fail("no memory for texts");
    }
    char16_t *text = mBlock;
    for (u32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        const NameHash key = ReadStreamU32(stream);
        const u32 length = ReadStreamU32(stream); // with the zero
        if (length > left)
        {
            return stream.Fail("a text is longer than its table");
        }
        if (!ReadStreamBytes(stream, length * sizeof(char16_t), text))
        {
            return;
        }
        if (length > 0)
        {
            text[length - 1] = 0;
        }
        u32 &bucket = mBuckets[key & (mBuckets.GetCount() - 1)];
        mEntries.AppendToArray({key, bucket, length > 0 ? text : u""});
        bucket = i;
        text += length;
        left -= length;
    }
}

const char16_t *TextTable::Find(NameHash key) const
{
    if (key == 0 || mBuckets.IsEmpty())
    {
        return nullptr;
    }
    for (u32 i = mBuckets[key & (mBuckets.GetCount() - 1)]; i != kNone; i = mEntries[i].mNext)
    {
        if (mEntries[i].mKey == key)
        {
            return mEntries[i].mText;
        }
    }
    return nullptr;
}
}
