// The fort behind the menus, for players with a graphics card.

#include "frontend/screens/menu_camera.h"
#include "render/core/view.h"
#include "tests/program/look.h"
#include "tests/program/player.h"
#include "tests/support/picture_sheet.h"

namespace Kovra
{
// Drives the menus as a player would and judges the camera behind them by how far it moves between
// two samples. TakeWay keeps the last sample, so a check measures from the previous call, whatever
// happened in between. The DISABLED_ tests assert little about the image and write pictures for a
// person to look at; GoogleTest skips them unless asked to run disabled tests.
static GameOptions WithScene(i32 width, i32 height)
{
    return {.mWidth = width, .mHeight = height, .mArguments = "-menuscene", .mDrawsWorld = false};
}

/// Returns the distance that the camera has moved since the last call.
static f32 TakeWay()
{
    // Lives as long as the process, so the first call in a test only sets the starting point and
    // its result means nothing.
    static Vector3 sBefore;
    const Vector3 now = GetCurrentView().mPosition;
    // Measures the straight line between the samples, not the path: a trip out and back between
    // two calls gives about 0.
    return Length3(now - std::exchange(sBefore, now));
}

/// With a graphics card, the paused level stays visible behind its menus, without the HUD.
TEST(PausedLevel, DISABLED_Looks)
{
    Player player({.mWidth = 960, .mHeight = 540, .mArguments = "-menuscene"});
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    player.Wait(0.5f);
    player.Pause();
    ASSERT_TRUE(player.See(Names::kPausePage));
    player.Wait(0.3f);
    player.TakePicture("paused_level");
    ASSERT_TRUE(player.Choose("Pause.Options") && player.See(Names::kOptionsPage));
    player.Wait(0.3f);
    player.TakePicture("paused_options");
    player.GoBack();
    ASSERT_TRUE(player.See(Names::kPausePage));
    // The first step back left the options for the pause page; this one leaves the pause page for
    // the level.
    player.GoBack();
    ASSERT_TRUE(player.ReachPlay());
    player.Wait(0.5f);
    player.TakePicture("paused_no_more");
    EXPECT_EQ(player.TakeOutput(), "");
}

TEST(MenuScene, CameraGoesWithThePages)
{
    Player player(WithScene(320, 180));
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.See(Names::kMainMenuPage));
    player.Wait(3);
    // Drops the distance travelled so far, so that the next check covers only the sway.
    TakeWay();
    player.Wait(1);
    EXPECT_LT(TakeWay(), 0.3f) << "it only sways";

    ASSERT_TRUE(player.Choose("MainMenuPage.Options") && player.See(Names::kOptionsPage));
    player.Wait(0.1f, GameDriver::kFrameTime);
    EXPECT_GT(TakeWay(), 0.05f);
    player.Wait(3);
    // Counts from the sample taken shortly after the page opened, so the bulk of the move must
    // still follow it.
    EXPECT_GT(TakeWay(), 5);
    player.GoBack();
    ASSERT_TRUE(player.See(Names::kMainMenuPage));
    player.Wait(3);
    EXPECT_GT(TakeWay(), 5);

    // The camera jumps to a place at once. A path isn't interrupted by another one, unless that is forced.
    ASSERT_TRUE(player.Run("FrontEnd.ActivateCutscene leaderboards"));
    // A single frame separates a jump from a path, which would need longer to cover this distance.
    player.Frame();
    EXPECT_GT(TakeWay(), 20);
    ASSERT_TRUE(player.Run("FrontEnd.ActivateCutscene leaderboards-mainmenu"));
    // Requested while the previous path still runs. The checks below show that this prints nothing
    // and that a transition is still active, not which one.
    ASSERT_TRUE(player.Run("FrontEnd.ActivateCutscene mainmenu-multiplayer"));
    EXPECT_EQ(player.TakeOutput(), "");
    ASSERT_TRUE(player.Run("FrontEnd.IsTransitionCutscene"));
    EXPECT_EQ(player.TakeOutput(), "FrontEnd.IsTransitionCutscene: true\n");
    player.Wait(4);

    // A level replaces the scene, which returns afterwards.
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    ASSERT_TRUE(player.Run("Core.Quit") && player.See(Names::kMainMenuPage));
    EXPECT_EQ(player.TakeOutput(), "");
}

/// SHAPE=1280x548 for another screen.
TEST(MenuScene, DISABLED_Looks)
{
    const char *shape = std::getenv("SHAPE");
    i32 width = 960, height = 540;
    // Fields that don't match keep their defaults: without SHAPE the size stays 960x540, and
    // "1280" alone gives 1280x540.
    std::sscanf(shape ? shape : "", "%dx%d", &width, &height);
    const std::string suffix = "_" + std::to_string(width);
    Player player(WithScene(width, height));
    ASSERT_TRUE(player.ReachFrontEnd());
    player.Wait(3);
    Look(player, "menu_title" + suffix);
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.See(Names::kMainMenuPage));
    for (const char *page : {Names::kMainMenuPage,
                             Names::kCampaignPage,
                             Names::kOptionsPage,
                             "DisplayOptions",
                             "Career",
                             "Boards",
                             Names::kCoopMenuPage,
                             Names::kLobbyPage})
    {
        // Pages are opened directly instead of through buttons, so each starts without the
        // previous one open.
        CloseAllMenuPages(true);
        OpenMenuPage(HashName(page));
        player.Wait(3);
        Look(player, std::string("menu_") + page + suffix);
    }
}

/// The camera's paths between the places.
TEST(MenuScene, DISABLED_WaysLook)
{
    Player player(WithScene(480, 270));
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.See(Names::kMainMenuPage));
    ShowWorldPasses(true);
    PictureSheet sheet(4);
    for (const char *way :
         {"mainmenu-singleplayer", "singleplayer-mainmenu", "mainmenu-leaderboards", "leaderboards-pregame"})
    {
        // Lets the previous path end first, because a running one would keep the next from
        // starting.
        player.Wait(3);
        player.Run(std::string("FrontEnd.ActivateCutscene ").append(way));
        for (u32 picture = 0; picture < 4; ++picture)
        {
            // Samples each way at about 0.4, 0.8, 1.2 and 1.6 seconds, which makes 16 pictures for
            // the four ways.
            player.Wait(0.4f, 0.1f);
            sheet.Add(CaptureScreen());
        }
    }
    WritePicture(sheet.GetPicture(), GameDriver::GetPictureFolder().c_str(), "menu_ways");
}
}
