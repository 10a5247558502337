/*
 * Checks the chunk loader from the writer to the readers, mostly by comparing two texts: sLog,
 * which the readers fill, and sFaults, which the fault observer fills. A test builds a file in
 * memory with AddWords, passes it to ReadChunks and expects exact texts, so the order of chunks
 * and their byte offsets matter. Readers, observer and loader hooks are global to the program,
 * which is why the fixture sets them before each test and takes them out afterwards. Saved states
 * go through DispatchStateChunk instead, one chunk per call, with readers of their own.
 */
#include "core/streams/primitives.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/chunks/chunk_types.h"

#include <gtest/gtest-death-test.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <string>
#include <thread>
#include <vector>

namespace Kovra
{
namespace
{
/// Readers log here what they have read. Faults go to sFaults.
std::string sLog;
std::string sFaults;

// Writes a fault as "META@88 left half read 8; ": type, offset of the chunk in the file, reason
// and number of unread bytes. The type's four characters lie in memory in reading order, so they
// can be copied as they are.
void AddFault(const ChunkFault &fault)
{
    sFaults += std::string(reinterpret_cast<const char *>(&fault.mType), 4) + "@" + std::to_string(fault.mOffset) +
               " " + fault.mReason + " " + std::to_string(fault.mUnread) + "; ";
}

// Reads as many words as the header's fourth field asks for, whether the chunk has them or not,
// and logs "[version,count words]". Versions from 9 up are refused after reading, which lets a
// test provoke that fault through the version alone.
bool ReadWords(const ChunkHeader &header, Stream &stream)
{
    sLog += "[" + std::to_string(header.mVersion) + "," + std::to_string(header.mFourth);
    for (u32 i = 0; i < header.mFourth; ++i)
    {
        sLog += " " + std::to_string(ReadStreamU32(stream));
    }
    sLog += "]";
    return header.mVersion < 9;
}

class ChunkFiles : public testing::Test
{
protected:
    void SetUp() override
    {
        sLog.clear();
        sFaults.clear();
        SetChunkFaultObserver(AddFault);
        TakeOutReaders(); // the program's own
        ASSERT_TRUE(SetChunkReader(ChunkCode("META"), ReadWords));
    }

    void TearDown() override
    {
        TakeOutReaders();
        SetChunkFaultObserver(nullptr);
        SetChunkLoaderHooks({});
    }

    // A null reader empties the type's place. This has to come before a test enters its own
    // reader, because a type accepts only one at a time.
    static void TakeOutReaders()
    {
        SetChunkReader(ChunkCode("META"), nullptr);
        SetChunkReader(ChunkCode("BLUE"), nullptr);
        SetChunkReader(ChunkCode("HTXT"), nullptr);
        SetStateChunkReader(ChunkCode("inpt"), nullptr);
    }

    /// Adds a chunk of the words 1, 2, 3 ... whose header asks for `wanted` of them.
    static void AddWords(Stream &stream, const char (&type)[5], u32 version, u32 wanted, u32 stored)
    {
        // `wanted` goes into the fourth field and doesn't limit what is stored. Fewer stored words
        // make a reader run past the end, more leave some unread.
        BeginChunk(stream, ChunkCode(type), version, wanted);
        for (u32 i = 1; i <= stored; ++i)
        {
            WriteStreamU32(stream, i);
        }
        EndChunk(stream);
    }

    // The result tells only whether the file header was accepted. Damaged chunks show up in
    // sFaults, not here.
    static bool Read(Span<const u8> file)
    {
        MemoryStream stream(file);
        return ReadChunks(stream, "test");
    }
};
}

TEST_F(ChunkFiles, EachChunkGoesToItsReader)
{
    ChunkFileWriter file;
    AddWords(file, "META", 1, 2, 2);
    AddWords(file, "XXXX", 0, 0, 1);
    AddWords(file, "BLUE", 0, 0, 5);
    AddWords(file, "META", 2, 1, 3);
    AddWords(file, "META", 9, 0, 0);
    AddWords(file, "META", 3, 3, 3);
    EXPECT_TRUE(Read(file.Finish()));
    EXPECT_EQ(sLog, "[1,2 1 2][2,1 1][9,0][3,3 1 2 3]");
    // The chunks take 24, 20, 36, 28 and 16 bytes from offset 8 on, which puts them at 8, 32, 52,
    // 88 and 116. BLUE at 52 causes no fault: its type is known and merely has no reader now. The
    // chunk at 88 stores 3 words and reads 1, so 8 bytes are left.
    EXPECT_EQ(sFaults, "XXXX@32 unknown type 4; META@88 left half read 8; META@116 refused 0; ");
}

TEST_F(ChunkFiles, MagicInAnyLetterCase)
{
    // The literal's own closing zero is the twelfth byte, so four zero bytes follow the header.
    EXPECT_TRUE(Read({reinterpret_cast<const u8 *>("KOVRA   \0\0\0"), 12}));
    EXPECT_TRUE(Read({reinterpret_cast<const u8 *>("Kovra   "), 8}));
    EXPECT_FALSE(Read({reinterpret_cast<const u8 *>("Kovra  x\0\0\0"), 12}));
    EXPECT_FALSE(Read({reinterpret_cast<const u8 *>("Kovra"), 5}));
}

TEST_F(ChunkFiles, BadSizesEndTheLoadThere)
{
    const struct
    {
        u32 mSize;
        const char *mLog;
    } cases[] = {{20, "[0,1 1][0,1 1]"}, // the right one
                 {15, ""},
                 {0, ""},
                 {0xFFFFFFFF, ""},
                 {100, "[0,1 1]"},
                 {16, "[0,1 0]"}}; // its word isn't part of it
    for (const auto &test : cases)
    {
        sLog.clear();
        sFaults.clear();
        ChunkFileWriter file;
        AddWords(file, "META", 0, 1, 1);
        AddWords(file, "META", 0, 1, 1);
        // Offset 12 is the size field of the first chunk, which starts at 8. Sizes count the 16
        // byte header, so 20 is right for one word and 15 can't even hold the header. With 16 the
        // next chunk would start at 24, on the word 1.
        file.WriteAt(4, &test.mSize, 12);
        EXPECT_TRUE(Read(file.Finish()));
        EXPECT_EQ(sLog, test.mLog) << test.mSize;
        EXPECT_EQ(sFaults.empty(), test.mSize == 20) << test.mSize;
    }
}

TEST_F(ChunkFiles, ADamagedChunkCostsOnlyItself)
{
    for (const u32 wanted : {3u, 3000u}) // more than it has, by one read after the other
    {
        sLog.clear();
        sFaults.clear();
        ChunkFileWriter file;
        AddWords(file, "META", 0, wanted, 2);
        AddWords(file, "META", 7, 1, 1);
        EXPECT_TRUE(Read(file.Finish()));
        EXPECT_TRUE(sLog.ends_with("[7,1 1]")) << sLog;
        // One fault is expected even for 3000 missing words, and the next chunk is still read
        // whole.
        EXPECT_EQ(sFaults, "META@8 read past the end 0; ");
    }
}

TEST_F(ChunkFiles, LongerHeadersComeFromTheTable)
{
    SetChunkReader(ChunkCode("HTXT"),
                   [](const ChunkHeader &header, Stream &stream)
                   {
                       sLog += std::to_string(header.mMore[0]) + " " + std::to_string(ReadStreamU32(stream));
                       return true;
                   });
    // Without assertions both calls simply run in the test's process. The log expected below then
    // also shows that the first reader has stayed.
    EXPECT_DEBUG_DEATH(SetChunkReader(ChunkCode("HTXT"), ReadWords), "one owner");
    EXPECT_DEBUG_DEATH(SetChunkReader(ChunkCode("XXXX"), ReadWords), "needs a row");
    ChunkFileWriter file;
    AddWords(file, "HTXT", 0, 0, 2);
    EXPECT_TRUE(Read(file.Finish()));
    // Both words were written as body. The type's row asks for a longer header, so the first one
    // arrives in mMore[0] and only the second is left to read.
    EXPECT_EQ(sLog, "1 2");
    EXPECT_EQ(sFaults, "");
}

TEST_F(ChunkFiles, WrittenChunksAreWholeWords)
{
    ChunkFileWriter file;
    BeginChunk(file, ChunkCode("META"), 0, 0);
    WriteStreamU8(file, 5);
    EndChunk(file);
    AddWords(file, "META", 1, 1, 1);
    // The body of 1 byte is filled up to 4, which makes 16 + 4 = 20 and lets the next chunk start
    // on a whole word.
    EXPECT_EQ(file.GetData()[12], 20);
    EXPECT_TRUE(Read(file.Finish()));
    EXPECT_EQ(sLog, "[0,0][1,1 1]");

    BeginChunk(file, ChunkCode("META"), 0, 0);
    EXPECT_FALSE(file.HasFailed());
    // Chunks can't be nested: a second BeginChunk without EndChunk fails the writer.
    BeginChunk(file, ChunkCode("META"), 0, 0);
    EXPECT_TRUE(file.HasFailed());
}

TEST_F(ChunkFiles, MainThreadChunksWaitForIt)
{
    static std::vector<std::pair<void (*)(void *), void *>> waiting;
    static std::vector<std::pair<void (*)(void *), void *>> drops;
    waiting.clear();
    drops.clear();
    // The second hook takes over chunks that have to wait, here the BLUE ones, while META is read
    // at once. For each it gets a function that reads the chunk and one that drops it unread, and
    // the test calls just one of them per chunk.
    SetChunkLoaderHooks({nullptr,
                         [](void (*read)(void *), void (*drop)(void *), void *chunk)
                         {
                             waiting.emplace_back(read, chunk);
                             drops.emplace_back(drop, chunk);
                             return true;
                         }});
    SetChunkReader(ChunkCode("BLUE"),
                   [](const ChunkHeader &header, Stream &stream)
                   {
                       sLog += "BLUE " + std::string(GetChunkFileName()) + " ";
                       ReadStreamU8(stream);
                       AlignStreamRead(stream);
                       return ReadWords(header, stream);
                   });

    // The file begins at an odd address in the stream, and its records align to the stream's words.
    std::string bytes = "...";
    {
        ChunkFileWriter file;
        AddWords(file, "BLUE", 1, 1, 0);
        // After the byte 7 the reader stands at 3 + 8 + 16 + 1 = 28 in the stream, already a
        // multiple of 4, so the word 5 follows directly. Counted from the start of the file it
        // would be 25, and aligning would skip 3 bytes. A chunk that is read later has to keep the
        // stream's alignment.
        const char body[] = "\7\5\0\0\0";
        file.Write(5, body);
        const u32 size = 21;
        file.WriteAt(4, &size, 12);
        AddWords(file, "META", 2, 0, 0);
        AddWords(file, "BLUE", 3, 0, 1);
        const Span<const u8> data = file.Finish();
        bytes.append(reinterpret_cast<const char *>(data.mData), data.mCount);
    }
    MemoryStream stream(bytes.data(), static_cast<u32>(bytes.size()));
    stream.Skip(3);
    EXPECT_TRUE(ReadChunks(stream, "a"));
    // Overwrites the source, so the waiting chunks can only be right if they have their own copy.
    bytes.assign(bytes.size(), '\xff');
    EXPECT_EQ(sLog, "[2,0]");
    ASSERT_EQ(waiting.size(), 2u);
    waiting[0].first(waiting[0].second);
    drops[1].first(drops[1].second);
    EXPECT_EQ(sLog, "[2,0]BLUE a [1,1 5]");
    EXPECT_EQ(sFaults, "");
}

TEST_F(ChunkFiles, LoadStopsBetweenChunks)
{
    // Each entry has 5 characters. After two the log has 10, which isn't yet more than 10, so the
    // load stops after the third.
    SetChunkLoaderHooks({[] { return sLog.size() > 10; }, nullptr});
    ChunkFileWriter file;
    for (u32 i = 0; i < 5; ++i)
    {
        AddWords(file, "META", i, 0, 0);
    }
    EXPECT_TRUE(Read(file.Finish()));
    EXPECT_EQ(sLog, "[0,0][1,0][2,0]");
}

TEST_F(ChunkFiles, SavedStateEndsAtAnUnknownChunk)
{
    SetStateChunkReader(ChunkCode("inpt"), ReadWords);
    MemoryStream state;
    // CheckStreamHeader accepts other bytes in place of the three spaces, unlike ReadChunks above.
    state.Write(8, "KOVRAxyz");
    AddWords(state, "inpt", 1, 1, 1);
    AddWords(state, "SMGM", 0, 0, 1);
    AddWords(state, "META", 2, 0, 0);
    AddWords(state, "inpt", 3, 0, 0);
    state.SetPosition(0);
    EXPECT_TRUE(CheckStreamHeader(state));
    EXPECT_TRUE(DispatchStateChunk(state));
    EXPECT_TRUE(DispatchStateChunk(state));
    // SMGM was passed over without a log entry. META ends the state although it has a reader,
    // because that one is entered for files, not for saved states.
    EXPECT_FALSE(DispatchStateChunk(state));
    EXPECT_EQ(sLog, "[1,1 1]");
}

TEST_F(ChunkFiles, CopiedRecordsAreCheckedToo)
{
    SetChunkReader(ChunkCode("BLUE"),
                   [](const ChunkHeader &, Stream &stream)
                   {
                       u32 words[3];
                       ReadStreamBytes(stream, sizeof(words), words);
                       MemoryStream record(words, sizeof(words));
                       ReadStreamU32(record);
                       // The copy has 12 bytes, of which 4 are read. The chunk itself was read to
                       // its end, so only this call can report the other 8, and it names the chunk
                       // being read.
                       CheckRecordEnd(record, "message");
                       return true;
                   });
    ChunkFileWriter file;
    AddWords(file, "BLUE", 0, 0, 3);
    EXPECT_TRUE(Read(file.Finish()));
    EXPECT_EQ(sFaults, "BLUE@8 message: left half read 8; ");
}

TEST_F(ChunkFiles, SeveralThreadsLoad)
{
    static std::atomic<u32> chunkCount;
    chunkCount = 0;
    SetChunkReader(ChunkCode("HTXT"),
                   [](const ChunkHeader &, Stream &)
                   {
                       // Counts only if the thread sees the name of its own load. The counter is
                       // atomic because four threads add to it.
                       chunkCount += GetChunkFileName()[0] == 'f';
                       return true;
                   });
    ChunkFileWriter file;
    for (u32 i = 0; i < 1000; ++i)
    {
        // Every hundredth chunk has 3 words. One belongs to the longer header and two stay unread,
        // which gives 10 faults per thread and 40 in all.
        AddWords(file, "HTXT", 0, 0, i % 100 ? 1 : 3);
    }
    const Span<const u8> bytes = file.Finish();
    std::vector<std::thread> threads;
    for (u32 i = 0; i < 4; ++i)
    {
        threads.emplace_back(
            [&bytes]
            {
                MemoryStream stream(bytes);
                ReadChunks(stream, "file");
            });
    }
    for (std::thread &thread : threads)
    {
        thread.join();
    }
    EXPECT_EQ(chunkCount, 4000u);
    EXPECT_EQ(std::count(sFaults.begin(), sFaults.end(), ';'), 40);
}
}
