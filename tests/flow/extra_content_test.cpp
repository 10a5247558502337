#include "core/text/name_hash.h"
#include "gui/core/message_box.h"
#include "resources/blueprints/blueprint_file.h"
#include "resources/blueprints/pack_records.h"
#include "resources/files/compressed.h"
#include "resources/files/content_packs.h"
#include "resources/text/languages.h"
#include "resources/text/text_file.h"
#include "resources/text/text_tables.h"
#include "tests/flow/flow_fixture.h"

#include <filesystem>

namespace Kovra
{
TEST_F(FlowTest, ExtraContentBringsItsTextsAndValuesAtStartUp)
{
    const NameHash pack = HashName("MyPack");
    const BlueprintAttributeData attributes[] = {BlueprintAttributeData::Text("TextFile", "Extra"),
                                                 BlueprintAttributeData::Integer("Value", 12)};
    const BlueprintData blueprints[] = {{pack, 0, attributes}, {1, pack, {}}};
    const BlueprintCategoryData category = {pack, blueprints};
    ChunkFileWriter description;
    WritePackRecordChunk(description, pack);
    WriteBlueprintsChunk(description, {&category, 1});
    std::filesystem::create_directories("DLCData/Deep");
    ASSERT_TRUE(WriteDataFile("DLCData/Deep/Pack.mdat", description.Finish(), DataFileMode::Zlb));

    const TextData text = {7, u"More"};
    ChunkFileWriter texts;
    WriteTextChunk(texts, HashName("Extra"), 0, {&text, 1});
    std::filesystem::create_directories("Text/Extra");
    ASSERT_TRUE(WriteDataFile("Text/Extra/Extra_en.asr", texts.Finish(), DataFileMode::Plain));

    SetCurrentLanguage(0);
    InitBlueprints();
    InitTextTables();
    Start(true);
    ASSERT_TRUE(ReachFrontEnd());
    EXPECT_TRUE(HasText(HashName("Extra"), 7));
    ASSERT_EQ(GetPackRecords().mCount, 1u);
    EXPECT_EQ(GetPackRecords()[0].mValue, 12);
    Stop();
    ClearTextTables();
    ClearBlueprints();
}

/// Writes a file of a pack that sets a value.
static void WritePackValue(const char *path, const char *name, u32 value)
{
    const NameHash pack = HashName(name);
    const BlueprintAttributeData attributes[] = {BlueprintAttributeData::Integer("Value", value)};
    const BlueprintData blueprints[] = {{pack, 0, attributes}, {1, pack, {}}};
    const BlueprintCategoryData category = {pack, blueprints};
    ChunkFileWriter description;
    WritePackRecordChunk(description, pack);
    WriteBlueprintsChunk(description, {&category, 1});
    std::filesystem::create_directories(std::filesystem::path(path).parent_path());
    ASSERT_TRUE(WriteDataFile(path, description.Finish(), DataFileMode::Zlb));
}

/// Installs the pack. Its list comes last.
static void InstallPack()
{
    WritePackValue("DLC/1/DLCData/Pack.mdat", "MyPack", 13);
    const char *const files[] = {"DLCData/Pack.mdat"};
    ASSERT_TRUE(WriteDlcFileList("DLC/1/FileList.dat", 1, files));
}

TEST_F(FlowTest, FilesOfAContentPackAreReadInPlaceOfTheGames)
{
    WritePackValue("DLCData/Pack.mdat", "MyPack", 12);
    InstallPack();
    for (const bool isPlayed : {false, true})
    {
        SetOnlineServiceActive(isPlayed);
        InitBlueprints();
        InitTextTables();
        Start(true);
        ASSERT_TRUE(ReachFrontEnd());
        ASSERT_EQ(GetPackRecords().mCount, 1u);
        EXPECT_EQ(GetPackRecords()[0].mValue, isPlayed ? 13 : 12);
        Stop();
        ClearTextTables();
        ClearBlueprints();
    }
    SetOnlineServiceActive(false);
    ClearDlcFileTable();
}

TEST_F(FlowTest, ContentThatIsInstalledInTheMenusIsLoadedBehindANotice)
{
    SetOnlineServiceActive(true);
    InitBlueprints();
    InitTextTables();
    Start(true);
    ASSERT_TRUE(ReachFrontEnd());
    UpdateMessageBoxes();
    EXPECT_FALSE(GetFirstMessageBox());

    InstallPack();
    ASSERT_TRUE(RunUntil([] { return GetFirstMessageBox() != nullptr; }));
    MessageBox *notice = GetFirstMessageBox();
    EXPECT_EQ(GetPackRecords().mCount, 0u) << "first the player sees why the menus stand still";
    EXPECT_EQ(notice->Poll(), MessageBox::Result::Keep) << "long enough to be read";
    ASSERT_EQ(GetPackRecords().mCount, 1u);
    EXPECT_EQ(GetPackRecords()[0].mValue, 13);
    for (u32 i = 0; i < 125; ++i)
    {
        Frame();
    }
    EXPECT_EQ(notice->Poll(), MessageBox::Result::Remove);
    FinishMessageBox(*notice);
    UpdateMessageBoxes();
    EXPECT_FALSE(GetFirstMessageBox());
    Stop();
    SetOnlineServiceActive(false);
    ClearDlcFileTable();
    ClearTextTables();
    ClearBlueprints();
}
}
