/*
 * Covers data files in their three forms, plain, cmp and zlb, which must read alike through
 * handles and streams. Helpers make repeatable content and write and read raw files, so tests can
 * pack content, damage the bytes on disk and compare what comes back. Further tests cover the
 * table of twelve handles, threaded reads, texts and lines. The cmp block coder is also checked
 * directly in memory, and MD5 against known digests, as closing a file can return the digest of
 * what was read.
 */
#include "resources/files/data_file.h"

#include "core/memory/aligned.h"
#include "core/streams/stream.h"
#include "platform/files/files.h"
#include "resources/files/compressed.h"
#include "resources/files/data_stream.h"
#include "resources/files/digest.h"
#include "tests/support/test_folder.h"

#include <cstring>
#include <random>
#include <set>
#include <string>
#include <vector>

#include <unistd.h>
#include <zlib.h>

namespace Kovra
{
// Indexed by the value of DataFileMode, so the order must follow that enum.
static constexpr const char *kModeNames[] = {"plain", "cmp", "zlb"};

/// A chunk file's magic and then data that packs well in places and badly in others.
static std::string MakeContent(u32 size)
{
    // The size is the seed, so equal sizes give equal content in every run.
    std::mt19937 random(size);
    std::string content = "Kovra   ";
    while (content.size() < size)
    {
        const u32 length = random() % 3000;
        // A power of two from 1 to 256. With 1 the run is all zero bytes and packs well; with 256
        // it is noise that hardly packs.
        const u32 kinds = 1u << random() % 9;
        for (u32 index = 0; index < length; ++index)
        {
            content += static_cast<char>(random() % kinds);
        }
    }
    content.resize(size);
    return content;
}

// Only borrows the bytes, so the string must outlive the span. A temporary passed directly in a
// call lives until that statement ends.
static Span<const u8> AsBytes(const std::string &text)
{
    return {reinterpret_cast<const u8 *>(text.data()), static_cast<u32>(text.size())};
}

static bool WriteText(const char *path, const std::string &text)
{
    return WriteWholeFile(path, text.data(), static_cast<u32>(text.size()));
}

// Gives the bytes as they are on disk, still packed. For a file that can't be read the result is
// empty, which relies on size staying 0.
static std::string ReadText(const char *path)
{
    u32 size = 0;
    char *data = ReadWholeFile(path, ~0u, size);
    std::string text(data ? data : "", size);
    FreeHeap(data);
    return text;
}

static std::string GetDigest(const std::string &data)
{
    Md5Context context;
    u8 digest[kDigestSize];
    Md5Init(context);
    // In pieces of different sizes, as data arrives.
    for (size_t start = 0, size = 1; start < data.size(); start += size, size = size * 3 % 997 + 1)
    {
        // The pieces grow 1, 4, 13, 40, 121, 364 and then wrap to 96, so they are never empty. A
        // text of 80 bytes goes in as 1, 4, 13, 40 and the remaining 22; an empty one gets no
        // update at all.
        Md5Update(context, data.data() + start, static_cast<u32>(std::min(size, data.size() - start)));
    }
    Md5Final(context, digest);
    std::string text;
    for (const u8 byte : digest)
    {
        text += "0123456789abcdef"[byte >> 4];
        text += "0123456789abcdef"[byte & 15];
    }
    return text;
}

// The lengths 0, 14 and 80 give no data, part of a 64-byte block, and more than one block.
TEST(DataFiles, DigestsAreThoseOfTheStandard)
{
    EXPECT_EQ(GetDigest(""), "d41d8cd98f00b204e9800998ecf8427e");
    EXPECT_EQ(GetDigest("message digest"), "f96b697d7cb7938d525a2f31aaf161d0");
    EXPECT_EQ(GetDigest("12345678901234567890123456789012345678901234567890123456789012345678901234567890"),
              "57edf4a22be3c955ac49da2e2107b67a");
}

/// Reads, skips and seeks at random in a file and compares all that with its content.
static void CheckRandomReads(const char *path, const std::string &content, bool wantsDigest)
{
    const i32 handle = OpenDataFile(path, wantsDigest);
    ASSERT_NE(handle, kNoDataFile);
    EXPECT_EQ(GetDataFileSize(handle), content.size());

    std::mt19937 random(7);
    // Reads of up to 90000 bytes are asked for even if the content has 9 and the buffer 109, so a
    // read that doesn't fit must not touch the buffer.
    std::vector<char> buffer(content.size() + 100);
    std::string digested;
    u32 position = 0;
    for (u32 step = 0; step < 400; ++step)
    {
        const u32 left = static_cast<u32>(content.size()) - position;
        // Every tenth step may ask for up to 90000 bytes, other multiples of three for up to 3000,
        // and the rest for 1 to 9.
        const u32 size = 1 + random() % (step % 10 == 0 ? 90000 : step % 3 == 0 ? 3000 : 9);
        const bool fits = size <= left;
        if (step % 40 == 39)
        {
            // Targets reach 49 bytes past the end. The end itself is refused too: with 9 bytes, 8
            // is the last valid target. A refused seek leaves the position alone.
            const u32 target = random() % (content.size() + 50);
            const bool isInside = target < content.size();
            ASSERT_EQ(SeekDataFile(handle, target), isInside) << step;
            // An accepted seek counts as reading from the start again, on top of what was digested
            // before. After 9 bytes were read, a seek to 4 adds the first 4 once more, making 13.
            digested += wantsDigest && isInside ? content.substr(0, target) : "";
            position = isInside ? target : position;
        }
        else if (step % 4 == 3)
        {
            ASSERT_EQ(SkipDataFile(handle, size), fits) << step;
            digested += fits ? content.substr(position, size) : "";
            position += fits ? size : 0;
        }
        else
        {
            ASSERT_EQ(ReadDataFile(handle, buffer.data(), size), fits) << step;
            ASSERT_TRUE(!fits || std::memcmp(buffer.data(), content.data() + position, size) == 0) << step;
            digested += fits ? content.substr(position, size) : "";
            position += fits ? size : 0;
        }
        ASSERT_EQ(GetDataFilePosition(handle), position) << step;
    }
    // Without a digest both arrays must still be zero after the close, so the comparison at the
    // end holds in that case too.
    u8 digest[kDigestSize] = {};
    CloseDataFile(handle, digest);
    Md5Context context;
    u8 expected[kDigestSize] = {};
    if (wantsDigest)
    {
        Md5Init(context);
        Md5Update(context, digested.data(), static_cast<u32>(digested.size()));
        Md5Final(context, expected);
    }
    EXPECT_EQ(std::memcmp(digest, expected, sizeof(digest)), 0) << "digest of what was read and skipped";
}

TEST(DataFiles, APackedFileReadsLikeAPlainOne)
{
    const TestFolder folder;
    for (const u32 size : {9u, 5000u, 400000u})
    {
        const std::string content = MakeContent(size);
        for (u32 mode = 0; mode < 3; ++mode)
        {
            SCOPED_TRACE(std::string(kModeNames[mode]) + ", " + std::to_string(size) + " bytes");
            ASSERT_TRUE(WriteDataFile("Data/File.asr", AsBytes(content), static_cast<DataFileMode>(mode)));
            // At 9 bytes packing can't pay off, so the packed file must not be smaller; from 5000
            // on it must be. The reads below use another case and a backslash to reach the same
            // file.
            EXPECT_EQ(ReadText("Data/File.asr").size() < size, mode > 0 && size >= 5000);
            CheckRandomReads("data\\file.ASR", content, false);
            CheckRandomReads("data\\file.ASR", content, true);
        }
    }
}

TEST(DataFiles, TwelveAreOpenAtATime)
{
    const TestFolder folder;
    ASSERT_TRUE(WriteText("A file.txt", "text"));
    ASSERT_TRUE(WriteText("Empty.txt", ""));
    std::set<i32> handles; // in which order they come depends on how earlier files were closed
    for (u32 i = 0; i < 12; ++i)
    {
        handles.insert(OpenDataFile("A file.txt"));
    }
    EXPECT_EQ(handles, std::set<i32>({0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11}));
    EXPECT_EQ(OpenDataFile("A file.txt"), kNoDataFile);
    EXPECT_EQ(OpenDataStream("A file.txt"), nullptr);
    EXPECT_STREQ(GetDataFilePath(0x01000003), "A file.txt");

    // Free handles are reused last in, first out. If the second close of 5 freed it twice, the
    // opens further down would give 5 and 5 instead of 5 and 3. The three failed opens must hand
    // back whatever handle they took.
    CloseDataFile(3);
    CloseDataFile(5);
    CloseDataFile(5);
    CloseDataFile(kNoDataFile);
    EXPECT_EQ(OpenDataFile("Missing.txt"), kNoDataFile);
    EXPECT_EQ(OpenDataFile("Empty.txt"), kNoDataFile);
    EXPECT_EQ(OpenDataFile("."), kNoDataFile);
    EXPECT_EQ(OpenDataFile("A file.txt"), 5) << "the one that was closed last, and no failure keeps it";
    EXPECT_EQ(OpenDataFile("A file.txt"), 3);

    char text[8];
    EXPECT_FALSE(ReadDataFile(3, text, 0));
    EXPECT_FALSE(ReadDataFile(3, text, 5));
    EXPECT_TRUE(ReadDataFile(3, text, 4)) << "the read that was too long moved nothing";
    // The position is 4 here, and 4 + 0xFFFFFFFF wraps to 3 in 32 bits, which would look as if it
    // were inside the file.
    EXPECT_FALSE(ReadDataFile(3, text, 0xFFFFFFFF)) << "the end of such a read doesn't fit into 32 bits";
    EXPECT_FALSE(SkipDataFile(3, 0xFFFFFFFF));
    CloseAllDataFiles();
    EXPECT_FALSE(ReadDataFile(3, text, 1));
    EXPECT_EQ(GetDataFileSize(3), 0u);

    // Extends the file to 5 GiB. Cut to 32 bits that size would be 1 GiB and seem valid.
    ASSERT_EQ(truncate("A file.txt", 5ll << 30), 0);
    EXPECT_EQ(OpenDataFile("A file.txt"), kNoDataFile) << "positions have 32 bits";
}

TEST(DataFiles, AThreadReadsAWholeFile)
{
    const TestFolder folder;
    const std::string content = MakeContent(3000000);
    for (u32 mode = 0; mode < 3; ++mode)
    {
        ASSERT_TRUE(WriteDataFile("File", AsBytes(content), static_cast<DataFileMode>(mode)));
        // The file is closed right after the thread was started, twenty times over, so closing
        // must cope with a read that is still under way.
        for (u32 round = 0; round < 20; ++round)
        {
            const i32 handle = OpenDataFile("File");
            ASSERT_TRUE(StartThreadedFileRead(handle));
            CloseDataFile(handle); // in the middle of it
        }
        const i32 handle = OpenDataFile("File");
        ASSERT_TRUE(StartThreadedFileRead(handle));
        std::string read(content.size(), '\0');
        // Until the thread has finished, a read fails and moves nothing, so it can simply be tried
        // again.
        while (!ReadDataFile(handle, read.data(), static_cast<u32>(read.size())))
        {
            ASSERT_EQ(GetDataFilePosition(handle), 0u);
            usleep(100);
        }
        EXPECT_TRUE(read == content) << kModeNames[mode];
        CloseDataFile(handle);
    }
    EXPECT_FALSE(StartThreadedFileRead(kNoDataFile));
}

TEST(DataFiles, TextsEndWhereTheyEnd)
{
    const TestFolder folder;
    const std::string longText(600, 'x');
    // Texts are stored in words of 4 bytes and end at a zero. The lengths are given explicitly
    // because the zeros belong to the data.
    std::string words("ab\0\0", 4);
    words.append("abcd\0\0\0\0", 8).append("\x00\xFF\xFF\x00", 4);
    words.append(longText).append("\0\0\0\0", 4).append("end", 3);
    ASSERT_TRUE(WriteText("Words", words));
    struct
    {
        const char *mText; // null: no text
        // The long text takes 600 characters and 4 zeros, 604 bytes or 151 words, though only 511
        // characters are returned. The final "end" is less than a word and gives an empty text
        // with 0 words.
        u32 mWords;
    } const kCases[] = {{"ab", 1}, {"abcd", 2}, {nullptr, 1}, {longText.c_str(), 151}, {"", 0}};

    i32 handle = OpenDataFile("Words");
    for (const auto &entry : kCases)
    {
        // Starts at a wrong value, so the test notices if the call doesn't set it, even for a null
        // text.
        u32 count = 99;
        u32 wordCount = 99;
        const char *text = ReadDataFileString(handle, &count, &wordCount);
        const std::string expected = entry.mText ? std::string(entry.mText).substr(0, 511) : "";
        EXPECT_EQ(text == nullptr, entry.mText == nullptr);
        EXPECT_EQ(text ? text : "", expected);
        EXPECT_EQ(count, expected.size());
        EXPECT_EQ(wordCount, entry.mWords);
    }
    CloseDataFile(handle);

    ASSERT_TRUE(WriteText("Lines", "ab\r\ncd\n\nlonger"));
    handle = OpenDataFile("Lines");
    for (const char *expected : {"ab", "cd", "", "lon", "ger", ""})
    {
        // Room for three characters and the terminator, so "longer" arrives as "lon" and "ger".
        // The line break is dropped, together with a carriage return before it, and the end of the
        // file gives an empty line.
        char line[4];
        EXPECT_EQ(ReadDataFileLine(handle, line, sizeof(line)), std::strlen(expected));
        EXPECT_STREQ(line, expected);
    }
    CloseDataFile(handle);
}

/// Returns what can be read of the first `size` bytes of a file: "" if it can't be opened, and the complete part if it
/// is truncated.
static std::string ReadContent(const char *path)
{
    std::string content;
    Stream *stream = OpenDataStream(path);
    char piece[1000];
    while (stream && stream->GetBytesLeft() > 0)
    {
        const u32 size = std::min<u32>(sizeof(piece), stream->GetBytesLeft());
        // Only as many bytes are kept as the stream reports, so a truncated file contributes just
        // its complete part.
        content.append(piece, stream->Read(size, piece));
    }
    CloseDataStream(stream);
    return content;
}

TEST(DataFiles, DamagedFilesGiveNothingWrong)
{
    const TestFolder folder;
    const std::string content = MakeContent(60000);
    std::mt19937 random(3);
    for (const DataFileMode mode : {DataFileMode::Cmp, DataFileMode::Zlb})
    {
        SCOPED_TRACE(kModeNames[static_cast<u32>(mode)]);
        ASSERT_TRUE(WriteDataFile("Whole", AsBytes(content), mode));
        const std::string file = ReadText("Whole");
        ASSERT_EQ(ReadContent("Whole"), content);
        for (u32 round = 0; round < 300; ++round)
        {
            std::string damaged = file;
            // Odd rounds aim at the first 340 bytes, which in a cmp file are the magic, the tables
            // up to byte 316 and the first code words. Even rounds hit any byte.
            const size_t place = random() % (round % 2 ? 340 : file.size());
            if (round % 5 == 0)
            {
                damaged.resize(place);
            }
            else
            {
                damaged[place] = static_cast<char>(damaged[place] ^ (1 << random() % 8));
            }
            ASSERT_TRUE(WriteText("Damaged", damaged));
            const std::string read = ReadContent("Damaged");
            // Damage in the first 8 bytes hits the magic, and the file may then pass as a plain
            // one. A flipped bit in cmp code words can yield other content of full length, as the
            // block has no checksum, so cmp is checked here only when cut. A zlib stream ends with
            // a checksum.
            if (place >= 8 && (mode == DataFileMode::Zlb || round % 5 == 0))
            {
                EXPECT_TRUE(read == content || read.size() < content.size()) << "byte " << place;
            }
            if (round % 5 == 0 && place >= 8)
            {
                EXPECT_EQ(read, "") << "a file that was cut is refused";
            }
        }
    }
}

TEST(DataFiles, SizesThatCannotBeAreRefused)
{
    const TestFolder folder;
    const std::string content = MakeContent(6000);
    struct
    {
        DataFileMode mMode;
        u32 mOffset; // of a word in the file
        u32 mValue;
    } const kCases[] = {
        {DataFileMode::Cmp, 8, 0xFFFFFFF0},  // code words that reach round to the start
        {DataFileMode::Cmp, 12, 0xFFFFFFFF}, // more content than the code words can hold
        {DataFileMode::Cmp, 12, 0},          // no content
        {DataFileMode::Cmp, 16, 3},          // more codes than there is room for
        {DataFileMode::Cmp, 56, 0},          // fewer codes than fill it
        {DataFileMode::Zlb, 12, 0xFFFFFFF0}, // the same for zlib
        {DataFileMode::Zlb, 16, 0xFFFFFFFF},
        {DataFileMode::Zlb, 16, 0},
    };
    // After 8 bytes of magic, a cmp file has the size of its code words at 8, the content size at
    // 12 and, from 16, the number of codes of each length. Offset 56 is thus the count for length
    // (56 - 16) / 4 + 1 = 11. A zlb file has its packed size at 12 and its content size at 16.
    for (const auto &entry : kCases)
    {
        ASSERT_TRUE(WriteDataFile("File", AsBytes(content), entry.mMode));
        std::string file = ReadText("File");
        std::memcpy(file.data() + entry.mOffset, &entry.mValue, 4);
        ASSERT_TRUE(WriteText("File", file));
        EXPECT_EQ(OpenDataFile("File"), kNoDataFile) << entry.mOffset << " = " << entry.mValue;
    }
    EXPECT_EQ(OpenDataFile("File"), kNoDataFile);
    // Content must begin with the magic of a chunk file, or nothing is written.
    EXPECT_FALSE(WriteDataFile("File", AsBytes("no data file"), DataFileMode::Zlb));
}

TEST(DataFiles, ZlibStreamsWithALargeWindowAreRefused)
{
    const TestFolder folder;
    const std::string content = MakeContent(100000);
    std::string packed(200000, '\0');
    uLongf size = packed.size();
    // zlib's compress uses a window of 32 KiB. The stream and the header around it are otherwise
    // consistent, so the window is what gets the file refused.
    ASSERT_EQ(compress(reinterpret_cast<Bytef *>(packed.data()), &size, AsBytes(content).mData, content.size()), Z_OK);
    const u32 header[3] = {0, static_cast<u32>(size), static_cast<u32>(content.size())};
    ASSERT_TRUE(WriteText(
        "File", "kovrazlb" + std::string(reinterpret_cast<const char *>(header), 12) + packed.substr(0, size)));
    EXPECT_EQ(ReadContent("File"), "");
}

// Builds blocks by hand to pin down the order of bits. Code words are read from the lowest bit,
// and the first bit read is the highest of a code: 0x6 gives 0, 1, 1, 0 and then zeros, so 01, 10,
// 00, or symbols 1, 2, 0. Taking the bits of a code the other way round would give 2, 1, 0.
TEST(CmpBlocks, CodesAreCanonical)
{
    struct
    {
        u32 mLength; // of all codes
        u32 mWord;
        u8 mExpected[5]; // numbers of symbols, in the order of their codes
    } const kCases[] = {
        {1, 0x00000002, {0, 1, 0, 0, 0}},
        {2, 0x00000006, {1, 2, 0, 0, 0}},
    };
    for (const auto &entry : kCases)
    {
        // Two sizes take 8 bytes, counts for code lengths 1 to 11 take 44, the symbols 256 and one
        // code word 4, which makes 312.
        u8 block[312] = {};
        const u32 header[2] = {4, 5};
        const u32 count = 1u << entry.mLength;
        std::memcpy(block, header, sizeof(header));
        std::memcpy(block + 4 + 4 * entry.mLength, &count, 4);
        for (u32 symbol = 0; symbol < 256; ++symbol)
        {
            // The table is filled from its end: the symbol of the first code is in the last byte.
            // Adding 100 tells symbols apart from zeroed memory.
            block[52 + 255 - symbol] = static_cast<u8>(symbol + 100);
        }
        std::memcpy(block + 308, &entry.mWord, 4);
        u8 content[5] = {};
        ASSERT_EQ(DecodeCmpMemory(block, content), 5u);
        for (u32 index = 0; index < 5; ++index)
        {
            EXPECT_EQ(content[index] - 100, entry.mExpected[index]) << entry.mLength << " bits, symbol " << index;
        }
        EXPECT_EQ(DecodeCmpMemory(block, {content, 4}), 0u) << "too little room";
        EXPECT_EQ(DecodeCmpMemory({block, 311}, content), 0u) << "a cut block";
    }
}

TEST(CmpBlocks, AnyContentComesBack)
{
    // Each value is nearly as frequent as all before it, so Huffman codes would have up to 25 bits.
    std::string steep;
    // The counts run 1, 1, 2, 4, 7, 12, 21 and so on. A block has room only for code lengths up to
    // 11, so the encoder must shorten the longest codes.
    for (u32 value = 0, count = 1, sum = 1; value < 25; ++value, count = sum, sum += count * 2 / 3 + 1)
    {
        steep.append(count, static_cast<char>(value));
    }
    // Even one byte of content needs the 308 bytes of sizes and tables, hence the fixed extra
    // room.
    std::vector<u8> block(steep.size() * 2 + 1000);
    std::vector<u8> back(steep.size() + 1000);
    for (const std::string &content :
         {std::string(1, 'x'), std::string(1000, '\0'), std::string("ab"), steep, MakeContent(50000).substr(8)})
    {
        const u32 size = EncodeCmpMemory(AsBytes(content), block);
        ASSERT_GT(size, 0u);
        EXPECT_EQ(GetCmpBlockSize({block.data(), size}).mContent, content.size());
        back.resize(content.size());
        ASSERT_EQ(DecodeCmpMemory({block.data(), size}, back), content.size());
        EXPECT_EQ(std::memcmp(back.data(), content.data(), content.size()), 0) << content.size();
        // One byte less than the block needs must give 0, not a cut block.
        EXPECT_EQ(EncodeCmpMemory(AsBytes(content), {block.data(), size - 1}), 0u) << "it doesn't fit";
    }
}
}
