#include "program/application.h"

#include "tests/support/game_driver.h"

#include <gtest/gtest.h>

namespace Kovra
{
TEST(Application, FindsItsFolderAboveTheExecutables)
{
    const struct
    {
        const char *mPath;
        const char *mFolder;
    } cases[] = {
        {"/games/x/bin/game", "/games/x"},
        {"bin/game", "bin"},
        {"game", ".."},
        {"/game", ".."},
    };
    for (const auto &test : cases)
    {
        char folder[260];
        FindWorkingFolder(test.mPath, folder, sizeof(folder));
        EXPECT_STREQ(folder, test.mFolder) << test.mPath;
    }
}

TEST(Application, EndsWhenTheWindowIsClosed)
{
    for (const bool isInLevel : {false, true})
    {
        GameDriver game;
        ASSERT_TRUE(isInLevel ? game.StartLevel("Fort/Fort") : game.ReachFrontEnd());
        FeedClose();
        game.Frame();
        EXPECT_FALSE(game.Frame());
    }
}
}
