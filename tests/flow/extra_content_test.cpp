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

TEST_F(FlowTest, ContentThatIsInstalledInTheMenusIsLoadedBehindANotice)
{
    InitBlueprints();
    InitTextTables();
    Start(true);
    ASSERT_TRUE(ReachFrontEnd());
    UpdateMessageBoxes();
    EXPECT_FALSE(GetFirstMessageBox());

    const NameHash pack = HashName("LatePack");
    const BlueprintAttributeData attributes[] = {BlueprintAttributeData::Integer("Value", 7)};
    const BlueprintData blueprints[] = {{pack, 0, attributes}, {1, pack, {}}};
    const BlueprintCategoryData category = {pack, blueprints};
    ChunkFileWriter description;
    WritePackRecordChunk(description, pack);
    WriteBlueprintsChunk(description, {&category, 1});
    std::filesystem::create_directories("DLCData");
    ASSERT_TRUE(WriteDataFile("DLCData/Late.mdat", description.Finish(), DataFileMode::Zlb));
    RegisterDlcInstalledCallback();
    OnDlcInstalled();
    UpdateMessageBoxes();
    MessageBox *notice = GetFirstMessageBox();
    ASSERT_TRUE(notice);
    EXPECT_EQ(notice->Poll(), MessageBox::Result::Keep);
    EXPECT_EQ(GetPackRecords().mCount, 0u) << "first the player sees why the menus stand still";
    Frame();
    EXPECT_EQ(notice->Poll(), MessageBox::Result::Keep) << "long enough to be read";
    ASSERT_EQ(GetPackRecords().mCount, 1u);
    EXPECT_EQ(GetPackRecords()[0].mValue, 7);
    for (u32 i = 0; i < 125; ++i)
    {
        Frame();
    }
    EXPECT_EQ(notice->Poll(), MessageBox::Result::Remove);
    FinishMessageBox(*notice);
    UpdateMessageBoxes();
    EXPECT_FALSE(GetFirstMessageBox());
    UnregisterDlcInstalledCallback();
    Stop();
    ClearTextTables();
    ClearBlueprints();
}
}
