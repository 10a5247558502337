#include "core/memory/aligned.h"
#include "core/streams/maths_io.h"
#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"

#include <gtest/gtest.h>

#include <string>

namespace Kovra
{
static std::string GetBytes(const MemoryStream &stream)
{
    return {reinterpret_cast<const char *>(stream.GetData().mData), stream.GetData().mCount};
}

TEST(MemoryStream, ReadsNothingPastTheEnd)
{
    const u8 bytes[10] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10};
    MemoryStream stream(bytes, 10);
    u8 read[12] = {};
    EXPECT_EQ(stream.Read(11, read), 0u);
    EXPECT_EQ(stream.Skip(0xFFFFFFFF), 0u);
    EXPECT_EQ(read[0], 0);
    EXPECT_EQ(stream.PeekWord(), 0x04030201u);
    EXPECT_EQ(stream.Read(10, read), 10u);
    EXPECT_EQ(stream.Read(0, read), 0u);
    EXPECT_EQ(stream.Read(1, read), 0u);
    EXPECT_EQ(stream.PeekWord(), 0u);
    EXPECT_EQ(stream.Write(1, read), 0u);
    EXPECT_FALSE(stream.HasFailed());
}

TEST(MemoryStream, GrowsWhenWrittenAndReadsItsOwnData)
{
    MemoryStream stream;
    for (u32 i = 0; i < 1000; ++i)
    {
        WriteStreamU32(stream, i);
    }
    const u32 patch = 77;
    EXPECT_EQ(stream.WriteAt(4, &patch, 8), 4u);
    EXPECT_EQ(stream.WriteAt(4, &patch, 4001), 0u);
    EXPECT_EQ(stream.GetPosition(), 4000u);
    EXPECT_FALSE(stream.SetPosition(4001));
    EXPECT_TRUE(stream.SetPosition(0));
    for (u32 i = 0; i < 1000; ++i)
    {
        ASSERT_EQ(ReadStreamU32(stream), i == 2 ? 77 : i);
    }

    // Without memory the old data stays and the write is refused.
    std::string block(100000, 'x');
    FailAllocationAfter(0);
    EXPECT_EQ(stream.Write(100000, block.data()), 0u);
    EXPECT_EQ(stream.GetData().mCount, 4000u);
    EXPECT_EQ(stream.Write(100000, block.data()), 100000u);
    EXPECT_EQ(stream.GetData().mCount, 104000u);
}

TEST(StreamPrimitives, TextsAreFilledUpToWholeWords)
{
    MemoryStream stream;
    for (const char *text : {"abc", "abcd", "", static_cast<const char *>(nullptr)})
    {
        WriteStreamString(stream, text);
    }
    EXPECT_EQ(GetBytes(stream), std::string("abc\0abcd\0\0\0\0\0\0\0\0\0\xff\xff\0", 20));

    const std::string longText(3000, 'y');
    WriteStreamString(stream, longText.c_str());
    WriteStreamU32(stream, 42);

    stream.SetPosition(0);
    char text[2048];
    EXPECT_TRUE(ReadStreamString(stream, text, 3));
    EXPECT_STREQ(text, "ab");
    EXPECT_TRUE(ReadStreamString(stream, nullptr, 0));
    EXPECT_TRUE(ReadStreamString(stream, text, sizeof(text)));
    EXPECT_STREQ(text, "");
    EXPECT_FALSE(ReadStreamString(stream, text, sizeof(text)));
    EXPECT_STREQ(text, "");
    EXPECT_TRUE(ReadStreamString(stream, text, sizeof(text)));
    EXPECT_EQ(std::string(text).size(), 2047u);
    EXPECT_EQ(ReadStreamU32(stream), 42u);
    EXPECT_FALSE(stream.HasFailed());
}

TEST(StreamPrimitives, BadDataFailsTheStreamAndGivesZeros)
{
    MemoryStream unfinishedText("abcdef", 6);
    char text[16];
    EXPECT_TRUE(ReadStreamString(unfinishedText, text, sizeof(text)));
    EXPECT_STREQ(text, "abcd");
    EXPECT_TRUE(unfinishedText.HasFailed());

    const u32 words[] = {3, 7, 0x40000001};
    MemoryStream counts(words, sizeof(words));
    EXPECT_EQ(ReadStreamCount(counts, 2), 3u);
    EXPECT_FALSE(counts.HasFailed());
    EXPECT_EQ(ReadStreamCount(counts, 1), 0u);
    EXPECT_TRUE(counts.HasFailed());
    EXPECT_EQ(ReadStreamCount(counts, 4), 0u); // 4 * 0x40000001 is 4 in 32 bits

    MemoryStream shortVector(words, 8);
    const Vector3 vector = ReadVector3(shortVector);
    EXPECT_EQ(vector, Vector3());
    EXPECT_TRUE(shortVector.HasFailed());

    MemoryStream nested(words, 12);
    u32 depth = 0;
    const auto readNested = [&](auto &&self) -> void
    {
        RecordScope scope(nested);
        ++depth;
        if (!nested.HasFailed())
        {
            self(self);
        }
    };
    readNested(readNested);
    EXPECT_EQ(depth, 65u);
    EXPECT_EQ(nested.mRecordDepth, 0);
}
}
