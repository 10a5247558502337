#include "resources/stores/resource_chunks.h"

#include "core/streams/primitives.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/text/languages.h"
#include "tests/support/test_folder.h"

#include <gtest/gtest-death-test.h>
#include <gtest/gtest.h>

#include <fstream>

namespace Kovra
{
namespace
{
std::string sRead;
u32 sFaults;

class ResourceChunks : public testing::Test
{
protected:
    void SetUp() override
    {
        sRead.clear();
        sFaults = 0;
        StartResourceChunks();
        SetResourceReader(ResourceKind::Sound, 0, nullptr); // the program's own
        ASSERT_TRUE(SetResourceReader(ResourceKind::Sound, 0, ReadNote));
        SetChunkFaultObserver([](const ChunkFault &) { ++sFaults; });
    }

    void TearDown() override
    {
        SetChunkFaultObserver(nullptr);
        SetResourceReader(ResourceKind::Sound, 0, nullptr);
    }

    /// Logs name, type and size.
    static bool ReadNote(const Resource &resource, Stream &stream)
    {
        sRead +=
            std::string(resource.mName) + std::to_string(resource.mType) + ":" + std::to_string(resource.mSize) + " ";
        SkipStreamBytes(stream, resource.mSize);
        return true;
    }

    static void Write(Stream &stream, const Resource &resource, u32 size)
    {
        const u32 body = BeginResource(stream, resource);
        for (u32 i = 0; i < size; ++i)
        {
            WriteStreamU8(stream, 1);
        }
        EndResource(stream, body);
    }

    static void Read(ChunkFileWriter &file)
    {
        MemoryStream stream(file.Finish());
        ReadChunks(stream, "resources");
    }
};
}

TEST_F(ResourceChunks, GoToTheReaderOfTheirKind)
{
    ChunkFileWriter file;
    Write(file, {.mKind = ResourceKind::Sound, .mType = 3, .mName = "bang"}, 5);
    Write(file, {.mKind = ResourceKind::World, .mType = 4, .mName = "skipped"}, 100);
    Write(file, {.mKind = ResourceKind::Sound, .mType = 0, .mName = ""}, 0);
    Read(file);
    EXPECT_EQ(sRead, "bang3:5 0:0 ");
    EXPECT_EQ(sFaults, 0u);
    ChunkFileWriter unknown;
    Write(unknown, {.mKind = static_cast<ResourceKind>(9)}, 0);
    Read(unknown);
    EXPECT_EQ(sFaults, 1u);
    EXPECT_DEBUG_DEATH(SetResourceReader(ResourceKind::Sound, 7, [](const Resource &, Stream &) { return true; }),
                       "one owner")
        << "it has another";
    EXPECT_DEBUG_DEATH(SetResourceReader(ResourceKind::World, 4, ReadNote), "needs a row") << "there is no such type";
}

TEST_F(ResourceChunks, NameOtherFilesToLoad)
{
    const TestFolder folder;
    const u32 language = GetLanguageIndex();
    SetCurrentLanguage(0);
    for (const char *name : {"plain.asr", "voices.en", "bare.en"})
    {
        ChunkFileWriter other;
        Write(other, {.mKind = ResourceKind::Sound, .mName = name}, 0);
        const Span<const u8> data = other.Finish();
        std::ofstream(name, std::ios::binary).write(reinterpret_cast<const char *>(data.mData), data.mCount);
    }
    ChunkFileWriter file;
    Write(file, {.mKind = ResourceKind::File, .mName = "plain.asr"}, 0);
    Write(file, {.mKind = ResourceKind::File, .mName = ".\\voices.asr", .mFlags = 1}, 0);
    Write(file, {.mKind = ResourceKind::File, .mName = ".\\bare", .mFlags = 1}, 0);
    Read(file);
    SetCurrentLanguage(language);
    EXPECT_EQ(sRead, "plain.asr0:0 voices.en0:0 bare.en0:0 ");
}
}
