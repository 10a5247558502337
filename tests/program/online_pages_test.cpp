// The way into games with others: from the title to a lobby, with people who don't exist (made_up_lobby.h).

#include "frontend/online/server_settings.h"
#include "gui/widgets/list_box.h"
#include "play/game_settings.h"
#include "tests/program/page_checks.h"
#include "tests/program/player.h"
#include "tests/support/made_up_lobby.h"

#include <chrono>

namespace Kovra
{
static const ListBox &GetList(const char *name)
{
    return *AsListBox(FindGUIWidget(HashName(name)));
}

static std::string Answer(const char *line)
{
    static std::string sAnswer;
    sAnswer.clear();
    const auto keep = [](const char16_t *text)
    {
        for (; *text; ++text)
        {
            sAnswer += static_cast<char>(*text);
        }
        return true;
    };
    char16_t wide[128];
    WidenText(wide, line, 128);
    RunConsoleLine(wide, nullptr, keep);
    return sAnswer;
}

/// As somebody who wants to play with others, from the main menu on. Comes back to it.
static void FindAWay(Player &player, bool isMatch)
{
    const std::string menu = isMatch ? Names::kMatchMenuPage : Names::kCoopMenuPage;
    const std::string settings = isMatch ? Names::kMatchSettingsPage : Names::kCoopSettingsPage;
    const char *lobbyPage = isMatch ? Names::kTeamLobbyPage : Names::kLobbyPage;
    ASSERT_TRUE(player.Choose("MainMenuPage." + menu));
    ASSERT_TRUE(player.Choose(menu + ".Find"));
    ASSERT_TRUE(player.See(Names::kBrowserPage));
    player.GoBack();
    ASSERT_TRUE(player.Choose(menu + ".Host"));
    if (isMatch)
    {
        ASSERT_TRUE(player.Choose(settings + ".Rules"));
        ASSERT_TRUE(player.See(Names::kMatchRulesPage));
        player.GoBack();
    }
    ASSERT_TRUE(player.Choose(settings + ".Create"));
    EXPECT_EQ(gGameSettings.mMode, isMatch ? GameMode::TeamDeathmatch : GameMode::CoopCampaign);
    EXPECT_TRUE(LevelPathNameHash(GetCurrentLevelPath()) == gGameSettings.mLevel) << GetCurrentLevelPath();

    MadeUpLobby lobby({.mMode = gGameSettings.mMode, .mMembers = 3});
    ASSERT_TRUE(player.Choose(lobbyPage + std::string(".Ready")));
    EXPECT_TRUE(GetLobby().IsReady());
    ASSERT_TRUE(player.Choose(lobbyPage + std::string(".Settings")));
    ASSERT_TRUE(player.Choose(settings + ".Done"));
    ASSERT_TRUE(player.Choose(lobbyPage + std::string(".Leave")));
    ASSERT_TRUE(player.Choose("MessageBox.Yes"));
    EXPECT_FALSE(GetLobby().GetMembers());
    ASSERT_TRUE(player.See(menu.c_str()));
    player.GoBack();
    ASSERT_TRUE(player.See(Names::kMainMenuPage));
}

TEST(OnlinePages, LeadFromTheMenuToALobbyAndBackWithEveryDevice)
{
    Player player(kQuick);
    ASSERT_TRUE(player.Choose("TitlePage.Start"));
    for (const Device device : {Device::Keyboard, Device::Mouse, Device::Pad})
    {
        SCOPED_TRACE(static_cast<int>(device));
        player.Take(device);
        FindAWay(player, device != Device::Mouse);
        ASSERT_FALSE(::testing::Test::HasFatalFailure());
    }
    EXPECT_EQ(player.TakeOutput(), "");
}

static std::vector<std::string> GetShownNames(u32 count)
{
    std::vector<std::string> names;
    for (u32 row = 0; row < count; ++row)
    {
        names.push_back(Answer(("Frontend.Browse.Pop.Desc " + std::to_string(row)).c_str()));
    }
    return names;
}

TEST(OnlinePages, BrowserSortsFiltersAndSettingsFollowTheMode)
{
    Player player(kQuick);
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.Choose("MainMenuPage.Versus"));
    ASSERT_TRUE(player.Choose("Versus.Find") && player.See(Names::kBrowserPage));

    // Nothing, one game, and as many as there can be
    const ListBox &list = GetList("Browser.List");
    for (const u32 count : {0u, 1u, kMostSearchResults})
    {
        FindMadeUpGames(count);
        player.Wait(0.6f);
        EXPECT_EQ(list.GetFilledCount(), count);
        EXPECT_EQ(Answer("Frontend.Browse.NoResults"), count == 0 ? "1" : "0");
    }
    for (const char *column : {"ServerName", "Gametype", "Map", "Players", "Progress", "Latency"})
    {
        SCOPED_TRACE(column);
        const std::string sort = std::string("Frontend.Browse.Sort") + column;
        player.Run(sort);
        const std::string first = GetShownNames(1)[0];
        player.Run(sort);
        EXPECT_NE(GetShownNames(1)[0], first) << "the other way round";
    }
    player.Run("Frontend.Browse.SortPlayers");
    EXPECT_EQ(Answer("Frontend.Browse.Vis.NumPlayers 0").substr(0, 2), "1/");
    EXPECT_EQ(Answer("Frontend.Browse.Pop.Desc 512"), "");

    // One kind of host always stays
    player.Run("Frontend.Lobby.Filter.ShowDedicated 0");
    player.Wait(0.1f);
    player.Run("Frontend.Lobby.Filter.ShowPlayerHosted 0");
    player.Wait(0.1f);
    EXPECT_EQ(Answer("Frontend.Lobby.Filter.ShowPlayerHosted"), "1");

    player.GoBack();
    ASSERT_TRUE(player.Choose("Versus.Host") && player.See(Names::kMatchSettingsPage));
    player.Run("Frontend.ServerSettings.GameTypeIndex 4");
    player.Wait(0.1f);
    const HostSettings &edited = GetEditedSettings();
    EXPECT_EQ(edited.mMode, GameMode::KeepTheFlag);
    EXPECT_EQ(edited.mOptions.mRespawnTime, 10);
    EXPECT_EQ(Answer("Frontend.ServerSettings.IsKTFSelected"), "1");
    player.Run("Frontend.ServerSettings.GameTypeIndex 8");
    player.Wait(0.1f);
    EXPECT_EQ(edited.mMode, GameMode::AttackDefend);
    EXPECT_EQ(edited.mMatchTimeLimit, 0u);
}

/// SHAPE=1260x540: how they look on other screens.
TEST(OnlinePages, DISABLED_Look)
{
    const char *shape = std::getenv("SHAPE");
    i32 width = 1280, height = 720;
    std::sscanf(shape ? shape : "", "%dx%d", &width, &height);
    Player player({.mWidth = width, .mHeight = height, .mDrawsWorld = false});
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.See(Names::kMainMenuPage));
    const auto look = [&player](const char *page)
    {
        CloseAllMenuPages(true);
        OpenMenuPage(HashName(page));
        player.Wait(1);
        player.TakePicture(std::string("online_") + page);
    };
    player.TakePicture("online_menu");
    for (const bool isMatch : {false, true})
    {
        player.Run(isMatch ? "FrontEnd.Main.OnMultiplayerPressed" : "FrontEnd.Main.OnCoopPressed");
        player.Wait(1);
        look(isMatch ? Names::kMatchMenuPage : Names::kCoopMenuPage);
        look(isMatch ? Names::kMatchSettingsPage : Names::kCoopSettingsPage);
    }
    look(Names::kMatchRulesPage);
    look(Names::kBrowserPage);
    player.TakePicture("online_NoGames");
    const auto measure = [&player](const char *what, u32 frames)
    {
        const auto start = std::chrono::steady_clock::now();
        for (u32 i = 0; i < frames; ++i)
        {
            ++gFrameTimer.mFrameCounter;
            UpdateGUI();
        }
        const std::chrono::duration<f64, std::milli> time = std::chrono::steady_clock::now() - start;
        std::printf("%s: %.2f ms\n", what, time.count() / frames);
    };
    FindMadeUpGames(kMostSearchResults);
    measure("512 games, first frame", 1);
    measure("a frame", 200);
    look(Names::kBrowserPage);
    look(Names::kBrowserFilterPage);
    for (const GameMode mode : {GameMode::CoopCampaign, GameMode::TeamDeathmatch})
    {
        MadeUpLobby lobby({.mMode = mode, .mMembers = 3, .mCapacity = mode == GameMode::CoopCampaign ? 4u : 12u});
        lobby[1].mIsReady = true;
        look(mode == GameMode::CoopCampaign ? Names::kLobbyPage : Names::kTeamLobbyPage);
        measure("a frame of the lobby", 200);
    }
}
}
