#include "program/application.h"

#include "core/console/print.h"
#include "core/time/frame_timer.h"
#include "data/fort/fort_plan.h"
#include "entity/core/client_object.h"
#include "entity/core/entity_lists.h"
#include "entity/messages/message_router.h"
#include "play/program_state.h"
#include "tests/program/page_checks.h"
#include "tests/program/player.h"
#include "tests/support/count_threads.h"
#include "tests/support/heap_growth.h"

#include <fstream>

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
        GameDriver game(kQuick);
        ASSERT_TRUE(isInLevel ? game.StartLevel(Names::kFortLevel) : game.ReachFrontEnd());
        FeedClose();
        game.Frame();
        EXPECT_FALSE(game.Frame());
    }
}

TEST(Application, ShowsEachStartUpScreenForSixSeconds)
{
    Player player(kQuick);
    for (const char *page : {Names::kLogoPage, Names::kLegalPage})
    {
        ASSERT_TRUE(player.See(page));
        const auto isGone = [page] { return GetCurrentMenuPageName() != HashName(page); };
        f32 waited = 0; // a slow machine's loading isn't counted
        const f32 start = gFrameTimer.mUnscaledTime;
        while (!isGone() && waited < 10)
        {
            waited += IsLoading() ? 0 : 0.1f;
            player.Frame(0.1f);
        }
        EXPECT_GT(gFrameTimer.mUnscaledTime - start, 5.5f) << page;
        EXPECT_LT(waited, 7) << page;
    }
    EXPECT_TRUE(player.See(Names::kTitlePage));
}

TEST(Application, TitleNamesAButtonToPlayersWhoMayHoldOnlyAPad)
{
    Player player(kQuick);
    ASSERT_TRUE(player.See(Names::kTitlePage));
    const auto isShown = [&player](const char *key)
    {
        player.Wait(0.1f);
        bool isShown = false;
        VisitObjects(*GetFocusedPage(),
                     [&](GUIObject &object)
                     {
                         const TextElement *text = AsText(&object);
                         isShown |= text && text->mTextKey == HashName(key) && IsSeen(text);
                     });
        return isShown;
    };
    EXPECT_TRUE(isShown("Title.PressKey"));
    player.FeedPad(kPadA, 0); // plugs it in
    EXPECT_TRUE(isShown("Title.PressKeyOrPad"));
    EXPECT_FALSE(isShown("Title.PressKey"));
}

/// Plays until the condition holds. Returns the states on the way: the front end's by a letter, a level's by number.
template <class Condition>
static std::string ListStatesUntil(GameDriver &game, Condition &&condition)
{
    std::string states;
    std::string last;
    const auto note = [&]
    {
        const std::string state = GetApplicationState() == ApplicationState::InLevel
                                      ? std::to_string(static_cast<i32>(GetLevelState()))
                                      : std::string(1, "SL?TM"[GetFeSubState()]);
        states += state == last ? "" : state + ' ';
        last = state;
        return condition();
    };
    EXPECT_TRUE(game.WaitUntil(note, 0.2f)) << states;
    return states;
}

static void PlayOnceByConsole(GameDriver &game)
{
    ASSERT_TRUE(game.Run(kStartFort));
    EXPECT_EQ(ListStatesUntil(game, [] { return GetLevelState() == LevelState::Play; }), "M 0 1 3 4 6 7 8 ");
    game.Wait(0.5f);
    ASSERT_TRUE(game.Run("Core.Quit"));
    EXPECT_EQ(ListStatesUntil(game, [] { return GetFeSubState() == FeMainMenu; }), "8 S L M ");
    game.Wait(0.5f);
}

TEST(Application, LeavesNothingBehindALevel)
{
    Player player(kQuick);
    EXPECT_EQ(ListStatesUntil(player, [] { return GetFeSubState() == FeTitle; }), "S L T ");
    ASSERT_TRUE(player.Choose("TitlePage.Start"));
    const auto count = []
    { return std::tuple(GetEntityCount(), GetMessagesInUse(), GetMenuPages().mCount, CountThreads()); };
    ASSERT_TRUE(player.See(Names::kMainMenuPage));
    const auto before = count();
    PlayOnceByConsole(player);
    PlayOnceByConsole(player);
    const u32 graphicsObjects = GraphicsDevice::GetLiveObjectCount(); // some are made at their first use
    HeapGrowth growth;
    for (u32 round = 0; round < 4; ++round)
    {
        PlayOnceByConsole(player);
        EXPECT_EQ(count(), before);
        EXPECT_EQ(GraphicsDevice::GetLiveObjectCount(), graphicsObjects);
        growth.EndRound();
    }
    EXPECT_LT(growth.GetLeast(), 128);
    EXPECT_EQ(player.TakeOutput(), "");
}

TEST(Application, LeavesNothingBehindItself)
{
    HeapGrowth growth;
    for (u32 run = 0; run < 4; ++run)
    {
        {
            Player player(kQuick);
            ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
            player.Pause();
            ASSERT_TRUE(player.Choose("Pause.Quit"));
            ASSERT_TRUE(player.Choose("MessageBox.Yes"));
            EXPECT_FALSE(player.Frame());
        }
        growth.EndRound();
    }
    EXPECT_TRUE(WaitForThreadsToEnd());
    EXPECT_EQ(GetEntityCount(), 0u);
    EXPECT_EQ(GetClientObjectCount(), 0u);
    EXPECT_EQ(GetMessagesInUse(), 0u);
    EXPECT_EQ(GetMenuPages().mCount, 0u);
    EXPECT_EQ(GetConsoleCommands().mCount, 0u);
    EXPECT_LT(growth.GetLeast(), 128);
}

TEST(Application, DoesNotRunWithoutAWindow)
{
    const TestFolder user;
    SetUserFolder(UserFolder::Data, user.GetPath().c_str());
    SimulateWindow(true);
    GetSimulatedDesktop().mRefusesWindows = true;
    EXPECT_FALSE(StartApplication("-subwindow", GameDriver::GetBuiltDataFolder().c_str()));
    EXPECT_EQ(GetWindow(), nullptr);
    GetSimulatedDesktop().mRefusesWindows = false;
    SetUserFolder(UserFolder::Data, nullptr);
}

TEST(Application, EndsWithoutData)
{
    const TestFolder folder;
    for (const bool hasMenus : {false, true})
    {
        if (hasMenus) // and lacks only the fort
        {
            GameDriver::LinkDataWithoutLevels();
            std::filesystem::create_symlink(GameDriver::GetBuiltDataFolder() + "/Envs/3D_FrontEnd", "Envs/3D_FrontEnd");
        }
        GameDriver game({.mWidth = 320, .mHeight = 180, .mDataFolder = folder.GetPath(), .mDrawsWorld = false});
        EXPECT_FALSE(game.ReachFrontEnd());
        EXPECT_FALSE(game.Frame());
        EXPECT_TRUE(HasFailed());
        EXPECT_EQ(game.TakeOutput(), hasMenus ? "" : "GUIMenu\\Frontend.gui is missing\n");
    }
}

TEST(Application, ServerThatLacksSomethingSaysSoAndEnds)
{
    for (const char *arguments : {"-server=", "-server=CTF -ip=10.0.0.256"})
    {
        GameDriver game({.mArguments = arguments, .mDrawsWorld = false});
        EXPECT_TRUE(game.WaitUntil([&game] { return !game.IsRunning(); }, GameDriver::kFrameTime)) << arguments;
        EXPECT_NE(game.TakeOutput().find("= needs a"), std::string::npos) << arguments;
    }
    SetConsoleStandardOutput(false);
}

TEST(Application, SaysWhatIsWrongWithALevelAndGoesBackToTheMenu)
{
    namespace Files = std::filesystem;
    const TestFolder folder;
    const Files::path built = GameDriver::GetBuiltDataFolder();
    GameDriver::LinkDataWithoutLevels();
    std::ofstream("Envs/Foreign.pc") << "This is no level.";
    Files::copy_file(built / kFortFile, "Envs/Cut.pc");
    Files::resize_file("Envs/Cut.pc", Files::file_size("Envs/Cut.pc") / 2);

    Player player({.mWidth = 320, .mHeight = 180, .mDataFolder = folder.GetPath(), .mDrawsWorld = false});
    ASSERT_TRUE(player.Choose("TitlePage.Start"));
    const std::pair<const char *, const char *> cases[] = {
        {"Missing", "Missing.pc is missing"}, {"Foreign", "Foreign.pc is damaged"}, {"Cut", "Cut.pc: "}};
    for (const auto &[level, complaint] : cases)
    {
        ASSERT_TRUE(player.Run(std::string("Core.StartGame ") + level));
        ASSERT_TRUE(player.Choose("MessageBox.Confirm")) << "a notice tells him";
        const std::string output = player.TakeOutput();
        EXPECT_NE(output.find(complaint), std::string::npos) << output;
        ASSERT_TRUE(player.See(Names::kMainMenuPage));
    }
}
}
