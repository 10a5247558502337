#include "data/name_for_hash.h"

#include "core/text/name_hash.h"
#include "data/data_set.h"
#include "tests/support/test_folder.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

namespace Kovra
{
TEST(NameForHash, MakesATextForAnyHash)
{
    for (const NameHash hash : {0u, 1u, 0xffffffffu, 0xc9966885u, 0x2370C850u})
    {
        EXPECT_EQ(HashName(NameForHash("\\fonts\\", hash).mText), hash);
        EXPECT_EQ(HashName(NameForHash("", hash).mText), hash);
    }
}

TEST(DataSet, IsNotSavedWithTwoBlueprintsOfOneName)
{
    for (const bool areOfOneCategory : {false, true})
    {
        const TestFolder folder;
        DataSet data;
        data.AddBlueprint("Item", {HashName("Shells"), 0, {}});
        data.AddBlueprint(areOfOneCategory ? "Item" : "Weapon", {HashName("Shells"), 0, {}});
        EXPECT_EQ(data.Save(folder.GetPath().c_str()), !areOfOneCategory);
    }
}

static u32 SaveAndReadId(u8 level, u8 text)
{
    DataSet data;
    data.SetPlainFile("Envs\\Fort.pc", {&level, 1});
    data.SetPlainFile("Text\\Menu.asr", {&text, 1});
    TestFolder folder;
    std::filesystem::create_directory("Envs");
    std::filesystem::create_directory("Text");
    EXPECT_TRUE(data.Save("."));
    u32 id = 0;
    std::ifstream("Envs/Data.id").read(reinterpret_cast<char *>(&id), sizeof id);
    return id;
}

TEST(DataId, OnlyChangesWithWhatSavedGamesDependOn)
{
    const u32 id = SaveAndReadId(1, 1);
    EXPECT_NE(id, 0u);
    EXPECT_EQ(SaveAndReadId(1, 2), id) << "a better translation costs nobody his saved game";
    EXPECT_NE(SaveAndReadId(2, 1), id);
}
}
