#include "data/name_for_hash.h"

#include "core/text/name_hash.h"
#include "data/data_set.h"
#include "tests/support/test_folder.h"

#include <gtest/gtest.h>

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
}
