#include "resources/blueprints/blueprints.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/levels/file_info.h"
#include "resources/levels/header_levels.h"
#include "resources/levels/level_catalogue.h"
#include "resources/levels/stop_points.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
static void WriteSomeLevels(ChunkFileWriter &file)
{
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

ReaderFixture Fixture_Levels()
{
    return {StartLevelCatalogue, WriteSomeLevels, UseAndClear};
}
}
