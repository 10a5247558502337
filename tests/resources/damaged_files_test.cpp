#include "core/streams/memory_stream.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/chunks/chunk_types.h"
#include "tests/resources/reader_fixtures.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <random>
#include <string>
#include <unistd.h>
#include <vector>

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
#include <sanitizer/common_interface_defs.h>
#define KOVRA_SANITIZED 1
#else
#define KOVRA_SANITIZED 0
#endif

static constexpr size_t kHugeAllocation = 32 * 1024 * 1024;
static size_t sLargestAllocation = 0;

#if !KOVRA_SANITIZED
// Every allocation of the program passes here, those of operator new as well.
extern "C" void *__libc_malloc(size_t size);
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

const NamedFixture kFixtures[] = {
#define X(name) {#name, Fixture_##name},
#include "tests/resources/reader_fixtures.inc"
#undef X
};

using Bytes = std::vector<u8>;

class DamagedFiles : public testing::TestWithParam<NamedFixture>
{
protected:
    void SetUp() override
    {
        mFixture = GetParam().mGet();
        mFixture.mStart();
        ChunkFileWriter writer;
        mFixture.mWrite(writer);
        ASSERT_FALSE(writer.HasFailed()) << writer.GetFailure();
        const Span<const u8> file = writer.Finish();
        mFile.assign(file.begin(), file.end());
        SayWhereItEnds();
    }

    void TearDown() override
    {
        alarm(0);
        std::signal(SIGALRM, SIG_DFL);
        std::signal(SIGSEGV, SIG_DFL);
        std::signal(SIGABRT, SIG_DFL);
        SetChunkFaultObserver(nullptr);
    }

    /// `what` is printed when the load crashes or never ends.
    void Load(const Bytes &file, const std::string &what)
    {
        std::snprintf(sCase, sizeof(sCase), "\n%s: %s\n", GetParam().mName, what.c_str());
        sLargestAllocation = 0;
        alarm(20);
        MemoryStream stream(file.data(), static_cast<u32>(file.size()));
        ReadChunks(stream, "damaged");
        alarm(0);
        EXPECT_LT(sLargestAllocation, kHugeAllocation) << sCase;
        if (mFixture.mClear)
        {
            mFixture.mClear();
        }
    }

    ReaderFixture mFixture;
    Bytes mFile;

private:
    static void PrintCase()
    {
        const ssize_t written = write(STDERR_FILENO, sCase, std::strlen(sCase));
        (void)written;
    }

    static void PrintCaseAndEnd(int signal)
    {
        PrintCase();
        std::signal(signal, SIG_DFL);
        std::raise(signal);
    }

    static void SayWhereItEnds()
    {
        std::signal(SIGALRM, PrintCaseAndEnd);
#if KOVRA_SANITIZED
        __sanitizer_set_death_callback(PrintCase);
#else
        std::signal(SIGSEGV, PrintCaseAndEnd);
        std::signal(SIGABRT, PrintCaseAndEnd);
#endif
    }

    static char sCase[256];
};

char DamagedFiles::sCase[256];
}

/// Without this the other two would be happy with a reader that refuses everything.
TEST_P(DamagedFiles, WholeFileIsReadWithoutFault)
{
    MemoryStream chunks(mFile.data() + 8, static_cast<u32>(mFile.size() - 8));
    ChunkHeader header;
    while (ReadChunkType(chunks, header))
    {
        bool hasReader = false;
        for (const ChunkType &row : GetChunkTypes())
        {
            hasReader |= row.mType == header.mType && row.mReader;
        }
        EXPECT_TRUE(hasReader) << std::string(reinterpret_cast<const char *>(&header.mType), 4);
        ASSERT_TRUE(ReadChunkHeader(chunks, header, 16));
        ASSERT_TRUE(SkipToChunkEnd(chunks));
    }

    SetChunkFaultObserver(
        [](const ChunkFault &fault)
        {
            ADD_FAILURE() << std::string(reinterpret_cast<const char *>(&fault.mType), 4) << " at " << fault.mOffset
                          << ": " << fault.mReason << ", " << fault.mUnread << " bytes unread";
        });
    Load(mFile, "whole");
}

TEST_P(DamagedFiles, CutAnywhere)
{
    const size_t step = std::max<size_t>(1, mFile.size() / 500);
    for (size_t size = 0; size < mFile.size(); size += step)
    {
        Load(Bytes(mFile.begin(), mFile.begin() + static_cast<std::ptrdiff_t>(size)),
             "cut at byte " + std::to_string(size));
    }
}

TEST_P(DamagedFiles, WrongBytesAnywhere)
{
    const u8 likely[] = {0, 1, 0x7F, 0x80, 0xFF};
    for (u32 seed = 0; seed < 5000; ++seed)
    {
        std::minstd_rand random(seed + 1);
        Bytes file = mFile;
        for (u32 changes = 1 + random() % 4; changes > 0; --changes)
        {
            const u8 value = random() % 2 ? likely[random() % 5] : static_cast<u8>(random());
            file[8 + random() % (file.size() - 8)] = value;
        }
        Load(file, "seed " + std::to_string(seed));
    }
}

INSTANTIATE_TEST_SUITE_P(Readers, DamagedFiles, testing::ValuesIn(kFixtures),
                         [](const testing::TestParamInfo<NamedFixture> &info) { return info.param.mName; });
}
