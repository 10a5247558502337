#include "saves/boards/leaderboards.h"

#include "core/startup/command_line.h"
#include "game/characters/game_statistics.h"
#include "saves/profile/cloud_file.h"
#include "saves/profile/lasting_statistics.h"
#include "saves/users/local_user.h"
#include "tests/program/player.h"

namespace Kovra
{
/// Adds other players who use this machine.
static void AddPlayers(u32 count)
{
    for (u32 i = 0; i < count; ++i)
    {
        StopLocalUser();
        FreeCommandLine();
        ASSERT_TRUE(SplitCommandLine(("-subwindow -user=Player" + std::to_string(i)).c_str(), nullptr));
        ASSERT_EQ(StartLocalUser(), UserStart::Ready);
        LoadBoards();
        EnterScore(kFirstSoloBoard, {{static_cast<i32>(1000 - i * 10), 90, 0, 40, 120, 800, 3725, 1}});
        WaitForSavedFiles();
    }
}

TEST(Leaderboards, ShowAMissionThatWasWon)
{
    const std::pair<Device, GameOptions> kCases[] = {
        {Device::Keyboard, kWithPictures},
        {Device::Mouse, {.mWidth = 1260, .mHeight = 540, .mArguments = "-language=german", .mDrawsWorld = false}},
        {Device::Pad, {.mWidth = 960, .mHeight = 720, .mArguments = "-language=french", .mDrawsWorld = false}}};
    for (const auto &[device, options] : kCases)
    {
        SCOPED_TRACE(static_cast<int>(device));
        Player player(options, device);
        ASSERT_TRUE(player.ReachFrontEnd());
        AddPlayers(device == Device::Keyboard ? 40 : 5);
        ASSERT_TRUE(player.Choose("TitlePage.Start") && player.Choose("MainMenuPage.Career") && player.See("Career"));
        player.PointAt(5, 5); // the line that is wanted lies where the last one was
        ASSERT_TRUE(player.Choose("Career.Leaderboards") && player.See("Leaderboards"));
        player.Wait(0.5f);
        player.TakePicture("leaderboards_" + std::to_string(static_cast<int>(device)));
        if (device == Device::Keyboard)
        {
            player.TakeOutput();
            for (const char *line : {"NumEntries", "IsOnFirstPage", "IsOnLastPage", "PageDown", "IsOnLastPage"})
            {
                EXPECT_TRUE(player.Run(std::string("Network.Leaderboards.") + line));
            }
            EXPECT_EQ(player.TakeOutput(), "40\n0\n1\n1\n") << "the last one stands in the middle of his page";
            player.Run("Network.Leaderboards.GotoTop");
            player.Run("Network.Leaderboards.Name 3");
            player.Run("Network.Leaderboards.Col6 3");
            EXPECT_FALSE(player.Run("Network.Leaderboards.Rank 25"));
            EXPECT_EQ(player.TakeOutput(), "Player3\n01:02:05\n");
        }
        device == Device::Pad ? player.PressPad(kPadX) : player.PressKey(kKeyF1);
        player.Wait(0.3f);
        player.TakePicture("leaderboards_friends_" + std::to_string(static_cast<int>(device)));
        player.GoBack();
        ASSERT_TRUE(player.Choose("Career.Achievements") && player.See("Achievements"));
        player.Wait(0.5f);
        player.TakePicture("achievements_" + std::to_string(static_cast<int>(device)));
        player.GoBack();
        EXPECT_TRUE(player.See("Career"));
        player.TakePicture("career_" + std::to_string(static_cast<int>(device)));
        EXPECT_EQ(player.TakeOutput(), "");
    }
}

TEST(Leaderboards, TakeTheBestOfEachGame)
{
    Player player(kWithPictures);
    const auto win = [&player](u32 score, u32 kills)
    {
        ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
        AddToStatistic(Statistic::Score, score);
        AddToStatistic(Statistic::Kills, kills);
        player.Run("Dravik2.Cheat.SkipLevel");
        ASSERT_TRUE(player.See(Names::kMissionCompletePage));
        ASSERT_TRUE(player.Run("Core.Quit") && player.See(Names::kMainMenuPage));
    };
    win(700, 9);
    win(400, 12);
    LoadBoards();
    ASSERT_EQ(CountBoardRows(kFirstSoloBoard, true), 1u);
    const BoardEntry entry = GetBoardRow(kFirstSoloBoard, true, 0).mEntry;
    EXPECT_EQ(entry.mValues[0], 700);
    EXPECT_EQ(entry.mValues[3], 12);
    EXPECT_EQ(GetLastingStatistic(kLastingKills), 21);
    EXPECT_EQ(GetLastingStatistic(kGamesPlayed), 2);
    ASSERT_TRUE(player.Choose("MainMenuPage.Career") && player.Choose("Career.Leaderboards") &&
                player.See("Leaderboards"));
    player.Wait(0.5f);
    player.TakePicture("leaderboards_won");
    EXPECT_EQ(player.TakeOutput(), "");
}
}
