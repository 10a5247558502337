#include "play/selected_level.h"

#include "core/startup/shutdown_callbacks.h"
#include "core/text/name_hash.h"
#include "play/flow_hooks.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprint_file.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/levels/level_catalogue.h"

#include <gtest/gtest.h>

#include <string>

namespace Kovra
{
TEST(SelectedLevel, NamesItsFilesAndPictures)
{
    SelectLevel("/Envs/Town/Town_01.x.pc");
    EXPECT_STREQ(GetCurrentLevelPath(), "Envs\\Town\\Town_01.x.pc");
    EXPECT_EQ(GetCurrentLevelName(), HashName("Town_01.x"));
    EXPECT_EQ(GetLevelMapPicture(), HashNameNoExtension("\\hud\\LevelMaps\\Town_01.x.tga"));
    char path[23];
    ASSERT_TRUE(GetLevelFilePath(".ts", path, sizeof(path)));
    EXPECT_STREQ(path, "Envs\\Town\\Town_01.x.ts");
    EXPECT_FALSE(GetLevelFilePath(".map", path, sizeof(path)));

    SelectLevel(std::string(200, 'x').c_str());
    EXPECT_EQ(std::string(GetCurrentLevelPath()).size(), 95u);
}

TEST(SelectedLevel, ModeSaysWhoFightsWhom)
{
    ResetGameSettings();
    const struct
    {
        GameMode mMode;
        bool mIsAdversarial, mIsCompetitiveCoop;
    } cases[] = {{GameMode::Solo, false, true},
                 {GameMode::CoopSniperTeams, false, false},
                 {GameMode::TeamDeathmatch, true, false},
                 {GameMode::RifleVersusMachineGun, true, false},
                 {GameMode::CoopCampaign, false, true}};
    for (const auto &test : cases)
    {
        gGameSettings.mMode = test.mMode;
        SelectLevel("a");
        EXPECT_EQ(gGameSettings.mIsAdversarial, test.mIsAdversarial) << u32(test.mMode);
        EXPECT_EQ(gGameSettings.mIsCompetitiveCoop, test.mIsCompetitiveCoop) << u32(test.mMode);
    }
    ResetGameSettings();
}

TEST(SelectedLevel, ProgressHearsOfSoloLevels)
{
    using Data = BlueprintAttributeData;
    InitBlueprints();
    StartLevelCatalogue();
    const Data attributes[] = {Data::Text("Mission", "Mill_LVL02"), Data::Integer("gamemode", i32(GameMode::Solo))};
    const BlueprintData blueprints[] = {{1, 0, attributes}};
    const BlueprintCategoryData category = {HashName("level"), blueprints};
    ChunkFileWriter file;
    WriteBlueprintsChunk(file, {&category, 1});
    WriteLevelEntryChunk(file, {1, 0, category.mName, 1});
    MemoryStream stream(file.Finish());
    ASSERT_TRUE(ReadChunks(stream, "levels"));
    BuildLevelLists();

    static NameHash sEntered;
    sEntered = 0;
    gFlowHooks.mEnterSoloLevel = [](NameHash level) { sEntered = level; };
    SelectLevel("Envs/Mill/Other.pc");
    EXPECT_EQ(sEntered, 0u);
    SelectLevel("Envs/Mill/mill_lvl02.pc");
    EXPECT_EQ(sEntered, HashName("Mill_LVL02"));
    gFlowHooks = {};
    RunShutdownCallbacks();
    ClearBlueprints();
}
}
