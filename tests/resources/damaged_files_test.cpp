/*
 * Feeds every reader of the program with whole, cut and altered files and checks that it reports
 * faults instead of crashing, hanging or allocating huge blocks. Each fixture enters its readers
 * and writes one good file; the DamagedFiles tests change copies of it and pass them to Load,
 * which reads them as a level file or a saved state and then clears what was loaded.
 * ListNeededReaders and ListEnteredReaders give readers the same names, so that two sets of names
 * show which readers a file reaches and which have no fixture.
 */
#include "core/streams/memory_stream.h"
#include "game/characters/player_info.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/chunks/chunk_types.h"
#include "resources/stores/resource_chunks.h"
#include "tests/resources/reader_fixtures.h"
#include "tests/support/game_driver.h"
#include "tests/support/last_words.h"

#include <gtest/gtest-death-test.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <random>
#include <set>
#include <string>
#include <unistd.h>
#include <utility>
#include <vector>

// A damaged count that reaches an allocation unchecked easily exceeds these 32 MiB.
static constexpr size_t kHugeAllocation = 32 * 1024 * 1024;
static size_t sLargestAllocation = 0;

#if !KOVRA_SANITIZED
// Every allocation of the program comes through here, including those of operator new.
extern "C" void *__libc_malloc(size_t size);
// Replaces the C library's malloc for the whole process and passes each call on to __libc_malloc.
// It must not allocate anything itself, or it would call itself again. Atomic access is needed
// because any thread can allocate. In sanitized builds it is left out, sLargestAllocation stays 0
// and the limit in Load has no effect.
extern "C" void *malloc(size_t size)
{
    if (size > __atomic_load_n(&sLargestAllocation, __ATOMIC_RELAXED))
    {
        __atomic_store_n(&sLargestAllocation, size, __ATOMIC_RELAXED);
    }
    return __libc_malloc(size);
}
#endif

namespace Kovra
{
namespace
{
struct NamedFixture
{
    const char *mName;
    ReaderFixture (*mGet)();
};

// X turns an entry such as Cutscenes into {"Cutscenes", Fixture_Cutscenes}, so a new fixture needs
// only its function and a line in the list.
const NamedFixture kFixtures[] = {
#define X(name) {#name, Fixture_##name},
#include "tests/resources/reader_fixtures.inc"
#undef X
};

using Bytes = std::vector<u8>;

Bytes StartAndWrite(const ReaderFixture &fixture)
{
    fixture.mStart();
    ChunkFileWriter writer;
    fixture.mWrite(writer);
    EXPECT_FALSE(writer.HasFailed()) << writer.GetFailure();
    const Span<const u8> file = writer.Finish();
    // Copies the bytes, because the span points into the writer, which ends here.
    return {file.begin(), file.end()};
}

struct Chunk
{
    u32 mOffset;
    ChunkHeader mHeader;
};

std::vector<Chunk> ListChunks(const Bytes &file)
{
    std::vector<Chunk> chunks;
    MemoryStream stream(file.data(), static_cast<u32>(file.size()));
    EXPECT_TRUE(CheckStreamHeader(stream));
    // The skip in the loop's last part moves on from wherever the header ended. RSCF has three
    // more header words, 16 + 12 = 28 bytes, and the first two are needed later to name the
    // resource's reader.
    for (ChunkHeader header; ReadChunkType(stream, header); SkipToChunkEnd(stream))
    {
        EXPECT_TRUE(ReadChunkHeader(stream, header, header.mType == ChunkCode("RSCF") ? 28 : 16));
        chunks.push_back({stream.mChunk.mStart, header});
    }
    return chunks;
}

// Readers are named "BLUE", "saved ENTI" or "RSCF of kind 0, type 11", for example.

std::string NameReader(u32 type, bool isSavedState = false)
{
    return (isSavedState ? "saved " : "") + std::string(reinterpret_cast<const char *>(&type), 4);
}

std::string NameReader(ResourceKind kind, u32 type)
{
    return "RSCF of kind " + std::to_string(static_cast<u32>(kind)) +
           (kind == ResourceKind::World ? ", type " + std::to_string(type) : "");
}

std::set<std::string> ListNeededReaders(const Bytes &file, bool isSavedState)
{
    std::set<std::string> names;
    for (const auto &[offset, header] : ListChunks(file))
    {
        names.insert(NameReader(header.mType, isSavedState));
        if (header.mType == ChunkCode("RSCF"))
        {
            // An RSCF chunk needs two readers: the one for RSCF itself and the one for the kind of
            // resource inside.
            names.insert(NameReader(static_cast<ResourceKind>(header.mMore[0]), header.mMore[1]));
        }
    }
    return names;
}

std::set<std::string> ListEnteredReaders()
{
    std::set<std::string> names;
    for (const bool isSavedState : {false, true})
    {
        for (const ChunkType &row : isSavedState ? GetStateChunkTypes() : GetChunkTypes())
        {
            // Types without a reader have rows too, but nothing that a fixture could test.
            if (row.mReader)
            {
                names.insert(NameReader(row.mType, isSavedState));
            }
        }
    }
    for (const ResourceType &row : GetResourceTypes())
    {
        if (row.mReader)
        {
            names.insert(NameReader(row.mKind, row.mType));
        }
    }
    return names;
}

/// Prints the program's readers without a fixture, and ends the process with their number.
[[noreturn]] void CountReadersWithoutFixture()
{
    // The game ends with the inner block, before the fixtures enter their readers, since a type
    // accepts only one reader at a time. The names are kept beyond it.
    std::set<std::string> readers;
    {
        const TestFolder noData;
        const GameDriver game({.mWidth = 320, .mHeight = 180, .mDataFolder = noData.GetPath()});
        readers = ListEnteredReaders();
    }
    // Without this check, a program that failed to start would leave an empty set, and the exit
    // code 0 would count as success.
    if (!readers.contains("BLUE"))
    {
        std::fputs("the program didn't start\n", stderr);
        _exit(1);
    }
    for (const NamedFixture &named : kFixtures)
    {
        const ReaderFixture fixture = named.mGet();
        for (const std::string &name : ListNeededReaders(StartAndWrite(fixture), fixture.mIsSavedState))
        {
            readers.erase(name);
        }
    }
    for (const std::string &name : readers)
    {
        std::fprintf(stderr, "%s stands in no file of reader_fixtures.inc\n", name.c_str());
    }
    _exit(static_cast<i32>(readers.size()));
}

class DamagedFiles : public testing::TestWithParam<NamedFixture>
{
protected:
    void SetUp() override
    {
        mFixture = GetParam().mGet();
        mFile = StartAndWrite(mFixture);
        // A failed EXPECT in StartAndWrite doesn't stop anything by itself. Without a good file
        // the tests below would mean nothing.
        ASSERT_FALSE(HasFailure());
    }

    void TearDown() override
    {
        SetChunkFaultObserver(nullptr);
        ClearPlayerInfoRecords();
    }

    /// what: printed if the load crashes or never ends.
    void Load(const Bytes &file, const std::string &what)
    {
        mLastWords.Set(GetParam().mName + (": " + what));
        // Reset only now, so that the text above and the caller's copy of the file don't count.
        sLargestAllocation = 0;
        MemoryStream stream(file.data(), static_cast<u32>(file.size()));
        if (!mFixture.mIsSavedState)
        {
            ReadChunks(stream, "damaged");
        }
        else if (CheckStreamHeader(stream))
        {
            while (DispatchStateChunk(stream))
            {
            }
        }
        EXPECT_LT(sLargestAllocation, kHugeAllocation) << GetParam().mName << ": " << what;
        // Each load starts without the things of the one before, unless a test has taken mClear
        // away.
        if (mFixture.mClear)
        {
            mFixture.mClear();
        }
    }

    ReaderFixture mFixture;
    Bytes mFile;

private:
    const LastWords mLastWords;
};
}

/// Without this test, the other two would accept a reader that refuses everything.
TEST_P(DamagedFiles, WholeFileIsReadWithoutFault)
{
    // A known type without a reader is skipped without a fault, so the load alone wouldn't show
    // that one is missing.
    const std::set<std::string> readers = ListEnteredReaders();
    for (const std::string &name : ListNeededReaders(mFile, mFixture.mIsSavedState))
    {
        EXPECT_TRUE(readers.contains(name)) << name;
    }

    SetChunkFaultObserver(
        [](const ChunkFault &fault)
        {
            ADD_FAILURE() << NameReader(fault.mType) << " at " << fault.mOffset << ": " << fault.mReason << ", "
                          << fault.mUnread << " bytes unread";
        });
    Load(mFile, "whole");
}

/// As when a level contains things that the program has loaded at its start.
TEST_P(DamagedFiles, WhatIsThereAlreadyIsNoFault)
{
    SetChunkFaultObserver(
        [](const ChunkFault &fault)
        {
            // These two types may report a fault when their content is already there. For all
            // others a second load has to pass without one.
            const bool mustBeTheOnlyOne = fault.mType == ChunkCode("ENTI") || fault.mType == ChunkCode("AXBT");
            EXPECT_TRUE(mustBeTheOnlyOne)
                << NameReader(fault.mType) << " at " << fault.mOffset << ": " << fault.mReason;
        });
    // Takes mClear out of the fixture, so that the second load meets what the first has left. It
    // is called by hand at the end.
    void (*clear)() = std::exchange(mFixture.mClear, nullptr);
    Load(mFile, "first");
    Load(mFile, "second");
    if (clear)
    {
        clear();
    }
}

TEST_P(DamagedFiles, CutAnywhereNamesFileAndChunk)
{
    static ChunkFault sLast;
    SetChunkFaultObserver([](const ChunkFault &fault) { sLast = fault; });
    for (const auto &[offset, header] : ListChunks(mFile))
    {
        // `size` is how many bytes are kept. For a chunk of 20 bytes at offset 8 it runs from 8 to
        // 27, and from 12 on the type is complete and the fault has to name this chunk.
        for (u32 size = offset; size < offset + header.mSize; ++size)
        {
            const std::string what = "cut at byte " + std::to_string(size);
            // Emptied before each load, so that a fault of the previous cut can't pass for this
            // one.
            sLast = {};
            Load(Bytes(mFile.begin(), mFile.begin() + size), what);
            if (size >= offset + 4) // without a type the list just ends
            {
                ASSERT_EQ(sLast.mType, header.mType) << what;
                ASSERT_EQ(sLast.mOffset, offset) << what;
                // ReadChunks is given a file name, DispatchStateChunk isn't, so faults in saved
                // states carry an empty one.
                ASSERT_STREQ(sLast.mFile, mFixture.mIsSavedState ? "" : "damaged") << what;
            }
        }
    }
}

TEST_P(DamagedFiles, WrongBytesAnywhere)
{
    const u8 likely[] = {0, 1, 0x7F, 0x80, 0xFF};
    for (u32 seed = 0; seed < 5000; ++seed)
    {
        // Each seed gives the same changes in every run, so a failure can be repeated from the
        // number in the message. The + 1 is needed because minstd_rand treats 0 like 1, and the
        // first two rounds would be equal.
        std::minstd_rand random(seed + 1);
        Bytes file = mFile;
        for (u32 changes = 1 + random() % 4; changes > 0; --changes)
        {
            const u8 value = random() % 2 ? likely[random() % 5] : static_cast<u8>(random());
            // The first 8 bytes stay as they are, or the file would be refused before any reader
            // sees it. No observer is set here: faults are welcome, and only a crash, an endless
            // load or a huge allocation fails the test.
            file[8 + random() % (file.size() - 8)] = value;
        }
        Load(file, "seed " + std::to_string(seed));
    }
}

// In a separate process, because other tests register readers, too, and remove them.
TEST(ReaderFixtures, FeedEveryReaderOfTheProgram)
{
    // In this style the child starts the test program anew instead of only forking, so it doesn't
    // inherit readers entered by earlier tests.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(CountReadersWithoutFixture(), testing::ExitedWithCode(0), "");
}

INSTANTIATE_TEST_SUITE_P(Readers, DamagedFiles, testing::ValuesIn(kFixtures),
                         [](const testing::TestParamInfo<NamedFixture> &info) { return info.param.mName; });
}
