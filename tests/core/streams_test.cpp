#include "core/containers/dynamic_array.h"
#include "core/containers/dynamic_string.h"
#include "core/memory/aligned.h"
#include "core/streams/buffered_stream.h"
#include "core/streams/maths_io.h"
#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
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

    // If out of memory, the old data stays and the write fails.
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
    EXPECT_EQ(ReadStreamU32(counts), 0u); // a failed stream gives only zeros
    EXPECT_EQ(counts.GetBytesLeft(), 4u);
    const u32 wrapping[] = {0x40000001, 0};
    MemoryStream wrap(wrapping, sizeof(wrapping));
    EXPECT_EQ(ReadStreamCount(wrap, 4), 0u); // 4 * 0x40000001 is 4 in 32 bits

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

namespace
{
/// Returns a text in pieces, and less of it than promised if `mDamagedAt` is set.
class TextSource : public BufferedStream
{
public:
    explicit TextSource(const std::string &text) : BufferedStream(mBytes), mText(text) {}
    size_t mDamagedAt = ~size_t(0);

protected:
    u32 Fetch(u32 size, void *destination) override
    {
        size = static_cast<u32>(std::min<size_t>(size, std::min(mText.size(), mDamagedAt) - mOffset));
        mText.copy(static_cast<char *>(destination), size, mOffset);
        mOffset += size;
        return size;
    }
    u32 GetSourceLeft() const override { return static_cast<u32>(mText.size() - mOffset); }

private:
    const std::string &mText;
    u32 mOffset = 0;
    u8 mBytes[kUsualBuffer];
};
}

TEST(BufferedStream, GivesTheSameAsMemory)
{
    std::minstd_rand random(1);
    std::string text(300000, ' ');
    for (char &c : text)
    {
        c = static_cast<char>(random());
    }
    for (u32 run = 0; run < 50; ++run)
    {
        TextSource source(text);
        MemoryStream memory(text.data(), static_cast<u32>(text.size()));
        std::string expected(text.size(), ' ');
        std::string read(text.size(), ' ');
        while (memory.GetBytesLeft() > 0)
        {
            const u32 size = random() % (random() % 8 ? 9 : 60000);
            if (random() % 4 == 0)
            {
                ASSERT_EQ(source.Skip(size), memory.Skip(size));
            }
            ASSERT_EQ(source.PeekWord(), memory.PeekWord());
            const u32 count = memory.Read(size, expected.data());
            ASSERT_EQ(source.Read(size, read.data()), count);
            ASSERT_EQ(expected.compare(0, count, read, 0, count), 0);
            ASSERT_EQ(source.GetPosition(), memory.GetPosition());
            ASSERT_EQ(source.GetBytesLeft(), memory.GetBytesLeft());
            if (count == 0 && size > 0)
            {
                break;
            }
        }
    }
}

TEST(BufferedStream, DamagedSourceEnds)
{
    const std::string text(100000, 'x');
    TextSource source(text);
    source.mDamagedAt = 70000;
    char block[50000];
    EXPECT_EQ(source.Read(50000, block), 50000u);
    EXPECT_EQ(source.Read(50000, block), 0u);
    EXPECT_EQ(source.GetBytesLeft(), 0u);
    EXPECT_EQ(source.Read(1, block), 0u);
    EXPECT_EQ(source.Skip(1), 0u);
    EXPECT_EQ(source.PeekWord(), 0u);
}

TEST(MemoryStream, CursorLeavesTheRestToTheCaller)
{
    const u32 words[] = {1, 2, 3};
    Span<const u8> rest(reinterpret_cast<const u8 *>(words), sizeof(words));
    {
        CursorStream stream(rest);
        EXPECT_EQ(ReadStreamU32(stream), 1u);
        EXPECT_EQ(stream.PeekWord(), 2u);
        EXPECT_EQ(stream.Write(4, words), 0u);
    }
    EXPECT_EQ(rest.mCount, 8u);
    {
        CursorStream stream(rest);
        EXPECT_EQ(ReadStreamU32(stream), 2u);
        EXPECT_EQ(stream.Skip(5), 0u);
    }
    EXPECT_EQ(rest.mCount, 4u);

    MemoryStream &scratch = GetScratchStream();
    WriteStreamString(scratch, "long");
    EXPECT_EQ(GetScratchStream().GetData().mCount, 0u);
}

TEST(StreamPrimitives, StringsAndWordArrays)
{
    MemoryStream stream;
    WriteStreamString(stream, "new");
    WriteStreamString(stream, nullptr);
    DynamicArray<u32> words;
    ASSERT_TRUE(words.ReserveArray(2));
    words.AppendToArray(5);
    words.AppendToArray(6);
    WriteWordArray(stream, words);
    WriteStreamU32(stream, 2);

    stream.SetPosition(0);
    DynamicString string("old");
    ReadStreamString(stream, string);
    EXPECT_STREQ(string.GetText(), "new");
    ReadStreamString(stream, string);
    EXPECT_EQ(string.GetText(), nullptr);
    EXPECT_TRUE(ReadWordArray(stream, words));
    ASSERT_EQ(words.GetCount(), 4u);
    EXPECT_EQ(words[3], 6u);
    EXPECT_FALSE(ReadWordArray(stream, words));
    EXPECT_EQ(stream.GetBytesLeft(), 0u);
    EXPECT_FALSE(stream.HasFailed());
}

TEST(StreamPrimitives, LongArraysComeWhole)
{
    DynamicArray<u16> written, read;
    for (u32 i = 0; i < 2000; ++i)
    {
        written.GrowAndAppend(static_cast<u16>(i * 7));
    }
    MemoryStream stream;
    WriteStoredArray(stream, written);
    WriteStreamU32(stream, 99);
    stream.SetPosition(0);
    ReadStoredArray(stream, read);
    ASSERT_EQ(read.GetCount(), written.GetCount());
    EXPECT_TRUE(std::equal(read.begin(), read.end(), written.begin()));
    EXPECT_EQ(ReadStreamU32(stream), 99u);
}

namespace
{
enum class Mood : i32
{
    Calm,
    Angry,
};

struct Guest
{
    void TransferFields(RecordFields &fields) const
    {
        const u32 version = fields.Version(2);
        fields(mName, mPlace);
        fields.UpTo(Mood::Angry, mMood);
        fields.If(version >= 1, mGifts);
        if (version < 2)
        {
            fields.Set(mSeat, fields.Value(0u) * 10);
            return;
        }
        fields(mSeat);
        fields.List(mFriends, [&](const DynamicString &name) { fields(name); });
    }

    char mName[8] = "";
    Vector3 mPlace;
    Mood mMood = Mood::Calm;
    DynamicArray<u16> mGifts;
    u32 mSeat = 0;
    DynamicArray<DynamicString> mFriends;
};
}

TEST(RecordFields, OneListReadsWhatItWritesAndOlderRecords)
{
    Guest guest;
    guest.mName[0] = 'A';
    guest.mPlace = {1, 2, 3};
    guest.mMood = Mood::Angry;
    guest.mSeat = 4;
    guest.mGifts.GrowAndAppend(5);
    guest.mFriends.GrowAndAppend(DynamicString("Bert"));
    MemoryStream stream;
    WriteRecord(stream, guest);
    const std::string bytes = GetBytes(stream);
    stream.SetPosition(0);
    Guest read;
    ReadRecord(stream, read);
    EXPECT_EQ(stream.GetBytesLeft(), 0u);
    MemoryStream again;
    WriteRecord(again, read);
    EXPECT_EQ(GetBytes(again), bytes);

    // Version 1 ends with the seat, counted in tens.
    std::string old = bytes.substr(0, bytes.size() - 12);
    old[0] = 1;
    MemoryStream oldStream(reinterpret_cast<const u8 *>(old.data()), u32(old.size()));
    ReadRecord(oldStream, read);
    EXPECT_EQ(read.mSeat, 40u);
    EXPECT_FALSE(oldStream.HasFailed() || oldStream.GetBytesLeft() > 0);
}

TEST(RecordFields, DamagedRecordsFail)
{
    MemoryStream stream;
    WriteRecord(stream, Guest());
    const std::string good = GetBytes(stream);
    const auto fails = [](const std::string &bytes)
    {
        MemoryStream damaged(reinterpret_cast<const u8 *>(bytes.data()), u32(bytes.size()));
        Guest guest;
        ReadRecord(damaged, guest);
        EXPECT_LE(guest.mFriends.GetCapacity(), 1024u);
        EXPECT_TRUE(guest.mMood == Mood::Calm && guest.mPlace == Vector3());
        return damaged.HasFailed();
    };
    EXPECT_FALSE(fails(good));
    for (u32 size = 0; size < good.size(); ++size)
    {
        EXPECT_TRUE(fails(good.substr(0, size))) << size;
    }
    const struct
    {
        u32 mPlace, mWord;
    } kDamages[] = {
        {0, 3},           // a newer version
        {8, 0x7FC00000},  // not a number
        {20, 2},          // no such mood
        {20, 0xFFFFFFFF}, // nor that
        {24, 1u << 30},   // more gifts than bytes
        {32, 1u << 30},   // more friends
    };
    for (const auto &damage : kDamages)
    {
        std::string bytes = good;
        bytes.replace(damage.mPlace, 4, reinterpret_cast<const char *>(&damage.mWord), 4);
        EXPECT_TRUE(fails(bytes)) << damage.mPlace;
    }
}
}
