// The whole program on a desktop: window, mouse and pads.

#include "tests/support/game_driver.h"

#include "core/input/devices.h"
#include "core/text/name_hash.h"
#include "core/window/main_window.h"
#include "gui/core/open_pages.h"
#include "gui/core/page_registry.h"

#include <gtest/gtest.h>

namespace Kovra
{
TEST(Desktop, MouseCanLeaveTheWindowUnlessThePlayerAims)
{
    GameDriver game({.mDrawsWorld = false});
    const SimulatedDesktop &desktop = GetSimulatedDesktop();
    ASSERT_TRUE(game.ReachFrontEnd());
    EXPECT_FALSE(desktop.mMouseCaptured);

    // The pointer is under the cursor, wherever that comes back in.
    GetWindow()->PlaceCursor(-300, 50);
    game.MoveMouse(400, 0);
    i32 x = 0;
    i32 y = 0;
    GetPointerPixelPosition(x, y);
    EXPECT_EQ(x, 100);
    EXPECT_EQ(y, 50);

    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EXPECT_TRUE(desktop.mMouseCaptured);
    game.PressKey(kKeyEscape);
    EXPECT_TRUE(game.WaitUntil([&] { return !desktop.mMouseCaptured; }));
    ToggleFullScreen();
    game.Frame();
    EXPECT_TRUE(desktop.mMouseCaptured);
}

TEST(Desktop, LevelCanBeLeftAndEnteredAgain)
{
    GameDriver game;
    for (u32 round = 0; round < 2; ++round)
    {
        ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
        game.Wait(0.2f);
        ASSERT_TRUE(game.Run("Core.Quit") && game.WaitUntil([] { return GetFeSubState() == FeMainMenu; }));
    }
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(Desktop, PicturesBehindAPageFollowTheWindow)
{
    GameDriver game;
    ASSERT_TRUE(game.ReachFrontEnd());
    game.Wait(2);
    FeedPlace({0, 0, 400, 400});
    game.Frame();
    const Rect followed = FindMenuPage(HashName("Backdrop"))->GetRect();
    EXPECT_NEAR(followed.mMax.x, 400, 1);
    EXPECT_NEAR(followed.mMax.y, 400, 1);
}

TEST(Desktop, PadsComeAndGoWhileTheGameRuns)
{
    GameDriver game;
    ASSERT_TRUE(game.ReachFrontEnd());
    game.TakeOutput();
    for (u32 round = 0; round < 2; ++round)
    {
        const i32 pad = PlugInPad();
        game.Wait(0.2f);
        FeedPadValue(pad, kPadLeftTrigger, 1);
        game.Wait(0.2f);
        EXPECT_TRUE(IsPadInUse());
        EXPECT_TRUE(game.Run("Profile.CMD.Control.IsControllerPluggedIn"));
        PullOutPad(pad);
        game.Wait(0.2f);
        EXPECT_FALSE(IsAnyDeviceInputActive(true)) << "what was held stays down";
        EXPECT_TRUE(game.Run("Profile.CMD.Control.IsControllerPluggedIn"));
        EXPECT_EQ(game.TakeOutput(), "1\n0\n");
    }
}
}
