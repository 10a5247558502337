#include "resources/blueprints/blueprints.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/files/compressed.h"
#include "resources/files/data_file.h"
#include "resources/levels/file_info.h"
#include "resources/levels/header_levels.h"
#include "resources/levels/level_catalogue.h"
#include "resources/levels/stop_points.h"
#include "resources/stores/resource_chunks.h"
#include "tests/resources/reader_fixtures.h"

#include <gtest/gtest.h>

namespace Kovra
{
static void WriteNameOfOtherFile(ChunkFileWriter &file)
{
    const std::string path = testing::TempDir() + "no_chunks.asr";
    EXPECT_TRUE(FileExists(path.c_str()) ||
                WriteDataFile(path.c_str(), ChunkFileWriter().Finish(), DataFileMode::Plain));
    EndResource(file, BeginResource(file, {.mKind = ResourceKind::File, .mName = path.c_str()}));
}

static void WriteSomeLevels(ChunkFileWriter &file)
{
    WriteNameOfOtherFile(file);
    WriteFileInfoChunk(file, true);
    WriteLevelEntryChunk(file, {1, 2, 3, 4});
    HeaderLevel header;
    header.mKey = 1;
    header.mFolder.AssignText("folder");
    const HeaderLevelText texts[] = {{0, u"title", u"description"}, {1, u"", u""}};
    WriteHeaderLevelChunk(file, header, texts);
    const StopPoint points[2];
    WriteStopPoints(file, "set", points);
}

static void UseAndClear()
{
    BuildLevelLists();
    char path[96];
    for (u32 index = 0; index < GetHeaderLevelCount(); ++index)
    {
        (void)GetHeaderLevelPath(GetHeaderLevel(index)->mKey, path, sizeof(path));
    }
    ClearLevelCatalogue();
}

static void StartReaders()
{
    StartResourceChunks();
    StartLevelCatalogue();
}

ReaderFixture Fixture_Levels()
{
    return {StartReaders, WriteSomeLevels, UseAndClear};
}
}
