// The way into multiplayer games, from the title to a lobby, and the contents of its pages.

#include "core/text/format.h"
#include "core/time/frame_timer.h"
#include "frontend/match/page_names.h"
#include "frontend/online/map_rotation.h"
#include "frontend/online/quick_match.h"
#include "frontend/online/server_settings.h"
#include "gui/core/message_box.h"
#include "gui/elements/image_element.h"
#include "gui/elements/row_content.h"
#include "gui/widgets/list_box.h"
#include "gui/widgets/text_box.h"
#include "net/lobby/automatch_tuning.h"
#include "net/lobby/lobby.h"
#include "net/service/online_layer.h"
#include "play/disconnect_reason.h"
#include "play/game_settings.h"
#include "play/level_state.h"
#include "play/selected_level.h"
#include "resources/levels/level_catalogue.h"
#include "resources/text/text_tables.h"
#include "tests/program/page_checks.h"
#include "tests/program/player.h"
#include "tests/support/made_up_lobby.h"
#include "tests/support/made_up_voice.h"
#include "tests/support/thread_time.h"

namespace Kovra
{
static ListBox &GetList(const char *name)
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

/// Goes through the pages as a player who looks for a game, from the main menu and back to it.
static void FindAWay(Player &player, bool isMatch)
{
    const std::string menu = isMatch ? Names::kMatchMenuPage : Names::kCoopMenuPage;
    const std::string settings = isMatch ? Names::kMatchSettingsPage : Names::kCoopSettingsPage;
    const char *lobbyPage = isMatch ? Names::kTeamLobbyPage : Names::kLobbyPage;
    if (!player.Choose("MainMenuPage." + menu))
    {
        const GUIWidget *w = FindGUIWidget(HashName(("MainMenuPage." + menu).c_str()));
        i32 x, y;
        GetPointerPixelPosition(x, y);
        FAIL() << Player::GetFocus() << " " << (w ? w->GetRect().mMin.x : -1) << " " << (w ? w->GetRect().mMin.y : -1)
               << " " << (w ? w->GetRect().mMax.y : -1) << " " << x << " " << y;
    }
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
    EXPECT_EQ(GetCurrentLevelName(), gGameSettings.mLevel) << GetCurrentLevelPath();

    if (isMatch) // alone with his friends' mission he would be in it at once
    {
        ASSERT_TRUE(player.Choose(lobbyPage + std::string(".Ready")));
        EXPECT_TRUE(GetLobby().IsReady());
    }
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
    Player player(kWithPictures, Device::Mouse);
    ASSERT_TRUE(player.Choose("TitlePage.Start"));
    for (const Device device : {Device::Mouse, Device::Keyboard, Device::Pad})
    {
        SCOPED_TRACE(static_cast<int>(device));
        player.Take(device);
        FindAWay(player, device != Device::Mouse);
        ASSERT_FALSE(::testing::Test::HasFatalFailure());
    }
    EXPECT_EQ(player.TakeOutput(), "");
}

TEST(OnlinePages, ALobbyThatIsLostAtOnceLeavesNoPage)
{
    Player player(kQuick);
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.Choose("MainMenuPage.Versus"));
    for (const f32 time : {0.01f, 0.05f, 0.1f, 0.2f, 0.4f, 1.0f})
    {
        SCOPED_TRACE(time);
        ASSERT_TRUE(player.See("Versus"));
        {
            const MadeUpLobby lobby({.mMode = GameMode::TeamDeathmatch});
            player.Wait(time);
        }
        player.Wait(1);
        EXPECT_TRUE(player.See("Versus"));
        EXPECT_FALSE(IsMenuPageOpen(HashName(Names::kTeamLobbyPage)));
    }
}

TEST(OnlinePages, WhoLosesAGameAndItsLobbyReadsItOnce)
{
    Player player(kQuick);
    EndLevel(DisconnectReason::Timeout);
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.See("MessageBox"));
    MadeUpLobby::Lose(DisconnectReason::Timeout);
    player.Wait(1.5f);
    ASSERT_TRUE(player.Choose("MessageBox.Confirm"));
    EXPECT_TRUE(player.See(Names::kMainMenuPage));
}

TEST(OnlinePages, WhoCallsAWrongAddressReadsThatNobodyAnswers)
{
    Player player(kQuick);
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.See(Names::kMainMenuPage));
    ASSERT_TRUE(player.Run("connect 127.0.0.1:9"));
    ASSERT_TRUE(player.See(Names::kMessageBoxPage));
    ASSERT_TRUE(player.WaitUntil([] { return GetLobby().GetError() != DisconnectReason::None; }));
    player.Wait(1);
    player.TakeOutput();
    EXPECT_TRUE(GetFirstMessageBox() && GetFirstMessageBox()->PopulateText());
    EXPECT_EQ(player.TakeOutput(), "The host doesn?t answer.\n");
    EXPECT_TRUE(player.Choose("MessageBox.Confirm") && player.See(Names::kMainMenuPage));
}

/// Every reason for the end of a lobby or a game has a text.
static void ExpectAllReasonsHaveTexts()
{
    for (u32 reason = 1; reason <= u32(DisconnectReason::LatencyTooHigh); ++reason)
    {
        const bool isNone = reason == 22 || reason == 23 || reason == 26 || reason == u32(DisconnectReason::ClientQuit);
        char key[32];
        FormatString(key, sizeof key, kDisconnectTextKey, reason);
        EXPECT_EQ(!FindText(HashName(Names::kMenuTexts), HashName(key)), isNone) << key;
    }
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

/// Returns the number of lines that have a name, as all should. list: the prefix of its commands.
static u32 CountNamedLines(const std::string &list)
{
    u32 line = 0;
    while (!Answer((list + ".Name " + std::to_string(line)).c_str()).empty())
    {
        ++line;
    }
    EXPECT_EQ(Answer((list + ".Value " + std::to_string(line)).c_str()), "")
        << "line " << line << " of " << list << " has no text";
    return line;
}

TEST(OnlinePages, BrowserSortsFiltersAndSettingsFollowTheMode)
{
    Player player(kQuick);
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.Choose("MainMenuPage.Versus"));
    ASSERT_TRUE(player.Choose("Versus.Find") && player.See(Names::kBrowserPage));
    ExpectAllReasonsHaveTexts();

    // Nothing, one game, and as many as there can be
    ListBox &list = GetList("Browser.List");
    ASSERT_TRUE(player.WaitUntil([] { return Answer("Frontend.Browse.CanRefresh") == "1"; }));
    for (const u32 count : {0u, 1u, SearchResults::kMost})
    {
        FindMadeUpGames(count);
        player.Wait(0.6f);
        EXPECT_EQ(list.GetFilledCount(), count);
        EXPECT_EQ(Answer("Frontend.Browse.NoResults"), count == 0 ? "1" : "0");
    }
    for (const char *column : {"ServerName", "Gametype", "Players", "Progress", "Latency"})
    {
        SCOPED_TRACE(column);
        const std::string sort = std::string("Frontend.Browse.Sort") + column;
        player.Run(sort);
        const std::string first = GetShownNames(1)[0];
        player.Run(sort);
        EXPECT_NE(GetShownNames(1)[0], first) << "the other way round";
    }
    constexpr u32 kChosen = 5;
    list.SetListBoxSelection(kChosen);
    player.Wait(0.1f);
    const std::string chosen = GetShownNames(kChosen + 1)[kChosen];
    player.Run("Frontend.Browse.SortPlayers");
    EXPECT_EQ(Answer("Frontend.Browse.Vis.NumPlayers 0").substr(0, 2), "1/");
    player.Wait(0.1f);
    EXPECT_EQ(GetShownNames(SearchResults::kMost)[static_cast<u32>(list.GetSelection())], chosen);
    EXPECT_EQ(Answer("Frontend.Browse.Pop.Desc 512"), "");

    // One kind of host always stays
    player.Run("Frontend.Lobby.Filter.ShowDedicated 0");
    player.Wait(0.1f);
    player.Run("Frontend.Lobby.Filter.ShowPlayerHosted 0");
    player.Wait(0.1f);
    EXPECT_TRUE(FindConsoleVariable(u"Frontend.Lobby.Filter.ShowPlayerHosted")->mStorage.mBool[0]);

    player.GoBack();
    ASSERT_TRUE(player.Choose("Versus.Host") && player.See(Names::kMatchSettingsPage));
    ListBox &modes = *AsListBox(FindGUIWidget(HashName("HostMatch.Mode")));
    modes.SetListBoxSelection(4);
    player.Wait(0.2f);
    const HostSettings &edited = GetEditedSettings();
    EXPECT_EQ(edited.mMode, GameMode::KeepTheFlag);
    EXPECT_EQ(edited.mOptions.mRespawnTime, 10);
    EXPECT_TRUE(FindConsoleVariable(u"Frontend.ServerSettings.IsKTFSelected")->mStorage.mBool[0]);
    const u32 rowsWithFlags = CountNamedLines("Frontend.ServerSettings.Rules");
    modes.SetListBoxSelection(1);
    player.Wait(0.2f);
    EXPECT_EQ(edited.mMode, GameMode::Deathmatch);
    EXPECT_EQ(edited.mOptions.mRespawnTime, 5);

    // Each line of the rules changes the game, and the other players are told. Only teams have all of them.
    modes.SetListBoxSelection(0);
    player.Wait(0.2f);
    EXPECT_EQ(edited.mMode, GameMode::TeamDeathmatch);
    const GameRuleOptions usual = edited.mOptions;
    u32 changed = 0;
    const u32 rows = CountNamedLines("Frontend.ServerSettings.Rules");
    EXPECT_EQ(rowsWithFlags, rows - 1) << "a tie of flags is a draw, without sudden death";
    for (u32 row = 0; row < rows; ++row)
    {
        SCOPED_TRACE(Answer(("Frontend.ServerSettings.Rules.Name " + std::to_string(row)).c_str()));
        const std::string value = "Frontend.ServerSettings.Rules.Value " + std::to_string(row);
        const std::string before = Answer(value.c_str());
        Answer(("Frontend.ServerSettings.Rules.Next " + std::to_string(row)).c_str());
        EXPECT_NE(Answer(value.c_str()), before);
        changed += edited.mOptions != usual;
        gGameSettings.mOptions = edited.mOptions;
        const LobbySettingsBlock told = BuildLobbySettingsBlock(true);
        gGameSettings.mOptions = {};
        ApplyLobbySettingsBlock(told);
        EXPECT_TRUE(gGameSettings.mOptions == edited.mOptions) << "net/lobby/game_settings.cpp doesn't send it";
        Answer(("Frontend.ServerSettings.Rules.Previous " + std::to_string(row)).c_str());
        GetEditedSettings().mOptions = usual; // the wind has a value that nobody can choose again
    }
    EXPECT_GE(changed, 20u);
    EXPECT_GT(CountNamedLines("Frontend.Lobby.Filter.Rules"), 0u);

    EXPECT_EQ(gAutomatchTuning.mFullTime, 30) << "as the data say";
    EXPECT_EQ(gAutomatchTuning.mGrace, 5) << "they say nothing";

    // In a quick match the player can choose what to play. If nobody offers it, he opens such a game himself.
    player.GoBack();
    ASSERT_TRUE(player.Choose("Versus.Quick") && player.See(kQuickMatchPage));
    player.Run("Frontend.QuickMatch.MapIndex 2");
    player.Wait(0.1f);
    EXPECT_EQ(FindConsoleVariable(u"Frontend.QuickMatch.MapIndex")->mStorage.mInt[0], 0) << "of which mode?";
    AsListBox(FindGUIWidget(HashName("QuickMatch.Mode")))->SetListBoxSelection(5);
    player.Wait(0.2f);
    AsListBox(FindGUIWidget(HashName("QuickMatch.Map")))->SetListBoxSelection(2);
    player.Wait(0.5f);
    player.TakePicture("online_quick");
    ASSERT_TRUE(player.Choose("QuickMatch.Begin"));
    ASSERT_TRUE(player.WaitUntil([] { return GetLobby().GetState() == LobbyState::PreGame; }));
    EXPECT_EQ(gGameSettings.mMode, GameMode::KeepTheFlag);
    EXPECT_EQ(gGameSettings.mOptions.mRespawnTime, 10);
    EXPECT_EQ(gGameSettings.mLevel, GetLevelEntryNameHash(*GetMapOfMode(1, GameMode::KeepTheFlag)));

    player.Run("Frontend.Lobby.PlayerCharacter1 2");
    player.Run("Frontend.Lobby.PlayerCharacter4 2");
    player.Run("Network.Chat.OutgoingMessage Hello");
    player.Run("Network.Chat.ConsumeMessage");
    player.Run("Network.Chat.ClearMessage");  // too late
    player.Run("Frontend.Lobby.UpdateLobby"); // as the page does, once no box lies over it
    player.Wait(0.1f);
    EXPECT_EQ(GetLobby().GetLocalMemberData().mCharacter, 2);
    EXPECT_EQ(FindConsoleVariable(u"Frontend.Lobby.PlayerCharacter4")->mStorage.mInt[0], 0) << "nobody is there";
    EXPECT_EQ(Answer("Network.Chat.GetMessageText 0"), "Hello");
    EXPECT_NE(Answer("Multiplayer.GetSpamMessageByIndex 0"), "");
    EXPECT_EQ(Answer("Frontend.Lobby.Chat.EntryTemplate 0"), "0");
    player.Run("Network.Chat.OutgoingMessage /Lobby.ListBans");
    player.Run("Dravik2.Chat.SubmitChatText");
    EXPECT_EQ(Answer("Multiplayer.GetSpamMessageByIndex 0"), "Nobody is banned");
    player.Run("Network.Chat.OutgoingMessage \"" + std::string(90, 'W') + '"');
    player.Run("Dravik2.Chat.SubmitChatText");
    EXPECT_EQ(Answer("Frontend.Lobby.Chat.EntryTemplate 0"), "2") << "all of it can be read";
    player.Run("Frontend.Lobby.ShutdownAndOnBackCutscene mainmenu");
    player.Wait(0.1f);
    EXPECT_FALSE(GetLobby().GetMembers());
    EXPECT_EQ(Answer("Multiplayer.GetSpamMessageByIndex 0"), "") << "the next lobby has other people";
}

/// Moves the focus from the page's menu to a list's row, and selects it. Lists are side by side, to the right.
static void ChooseRow(Player &player, Device device, const char *list, u32 place)
{
    if (device == Device::Mouse)
    {
        const Vector2 corner = GetList(list).GetRect().mMin;
        player.PointAt(corner.x + 60, corner.y + 16);
        player.PointAt(corner.x + 64, corner.y + 16);
        player.Click();
        return;
    }
    for (u32 i = 0; i < place; ++i)
    {
        device == Device::Pad ? player.PressPad(kPadRight) : player.PressKey(kKeyRight);
    }
    device == Device::Pad ? player.PressPad(kPadA) : player.PressKey(kKeyReturn);
}

static NameHash GetSign(const char *command)
{
    ImageElement image;
    const PopulateTargetScope scope(&image);
    Answer(command);
    return image.mTile;
}

TEST(OnlinePages, WhoAnnoysIsMutedWithEveryDeviceAndStaysSo)
{
    Player player({.mWidth = 960, .mHeight = 540, .mDrawsWorld = false}); // ChooseRow() counts in pixels
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.Choose("MainMenuPage.Versus"));
    ASSERT_TRUE(player.See(Names::kMatchMenuPage));
    constexpr NameHash kMuted = HashName(MatchNames::kMutedTile), kHost = HashName(MatchNames::kHostTile);
    const auto open = [&player](const char *page)
    {
        CloseAllMenuPages(true);
        OpenMenuPage(HashName(page));
        return player.See(page);
    };
    for (const Device device : {Device::Keyboard, Device::Pad, Device::Mouse})
    {
        SCOPED_TRACE(static_cast<int>(device));
        player.Take(device);
        {
            MadeUpLobby lobby({.mMode = GameMode::TeamDeathmatch, .mMembers = 4});
            ASSERT_TRUE(open(Names::kTeamLobbyPage));
            EXPECT_EQ(GetSign("Frontend.Lobby.Team1.ShowSign 0"), kHost);
            ChooseRow(player, device, "TeamLobby.Players2", 2);
            EXPECT_TRUE(lobby[1].mIsMuted);
            EXPECT_EQ(GetSign("Frontend.Lobby.Team2.ShowSign 0"), kMuted);
        }
        // The players return and a game begins. Its pause menu has the same list.
        MadeUpLobby lobby({.mMode = GameMode::CoopCampaign, .mMembers = 4, .mLocal = 2});
        EXPECT_TRUE(lobby[1].mIsMuted);
        ASSERT_TRUE(open(MatchNames::kPlayersPage));
        EXPECT_EQ(GetSign("Frontend.Players.ShowSign 1"), kMuted);
        ChooseRow(player, device, "Players.List", 0);
        EXPECT_TRUE(lobby[0].mIsMuted);
        ChooseRow(player, device, "Players.List", 0);
        EXPECT_FALSE(lobby[0].mIsMuted);
        player.Run("Voice.UnMute ben");
        EXPECT_FALSE(lobby[1].mIsMuted);
        player.TakeOutput();
    }
}

TEST(OnlinePages, DownLeadsFromTheLastPlayerOfALobbyToTheChatAndUpBack)
{
    Player player(kQuick);
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.Choose("MainMenuPage.Versus"));
    const std::pair<GameMode, std::string> lobbies[] = {{GameMode::TeamDeathmatch, Names::kTeamLobbyPage},
                                                        {GameMode::CoopCampaign, Names::kLobbyPage}};
    for (const auto &[mode, page] : lobbies)
    {
        SCOPED_TRACE(page);
        ASSERT_TRUE(player.See(Names::kMatchMenuPage));
        const MadeUpLobby lobby({.mMode = mode});
        ASSERT_TRUE(player.See(page.c_str()));
        player.PressKey(kKeyRight);
        const std::string list = Player::GetFocus();
        for (u32 row = 0; row < kLobbyCapacity && Player::GetFocus() == list; ++row)
        {
            player.PressKey(kKeyDown);
        }
        EXPECT_EQ(Player::GetFocus(), page + ".Chat");
        player.PressKey(kKeyUp);
        EXPECT_EQ(Player::GetFocus(), list);
    }
}

TEST(OnlinePages, HalfALineOfChatStaysWhenAPadIsTouched)
{
    Player player(kQuick);
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.Choose("MainMenuPage.Versus") &&
                player.See(Names::kMatchMenuPage));
    const MadeUpLobby lobby({.mMode = GameMode::CoopCampaign});
    const std::string chat = std::string(Names::kLobbyPage) + ".Chat";
    ASSERT_TRUE(player.Choose(chat));
    player.Type("See ");
    player.PressPad(kPadUp);
    const auto *box = static_cast<const TextBox *>(FindGUIWidget(HashName(chat.c_str())));
    EXPECT_FALSE(box->IsEdited());
    EXPECT_EQ(std::u16string(box->GetText()), u"See ");
    player.PressKey(kKeyReturn);
    player.Type("you");
    EXPECT_EQ(std::u16string(box->GetText()), u"See you");
    player.PressKey(kKeyEscape);
    EXPECT_EQ(std::u16string(box->GetText()), u"");
}

TEST(OnlinePages, MatchesRotate)
{
    Player player(kQuick);
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.See(Names::kMainMenuPage));
    player.Run("MapRotation.AddMap \"The fort\" TDM TL=-5");
    player.Run("MapRotation.AddMap \"the fort\" CTF TL=15 SL=3");
    player.Run("MapRotation.AddMap Nowhere DM");
    player.Run("MapRotation.AddMap \"The fort\" LEVEL");
    EXPECT_EQ(player.TakeOutput(),
              "Invalid timelimit.\nMap The fort added to rotation (slot 0)\nNext map will be The fort (TDM)\n"
              "Map The fort added to rotation (slot 1)\nCannot add map Nowhere with game type DM\n"
              "Must specify a valid gametype.\n");
    EXPECT_EQ(gGameSettings.mMode, GameMode::TeamDeathmatch);

    RotateToNextMap();
    EXPECT_EQ(gGameSettings.mMode, GameMode::KeepTheFlag);
    EXPECT_EQ(gGameSettings.mMatchTimeLimit, 15u);
    EXPECT_EQ(gGameSettings.mOptions.mScoreLimit, 3);
    player.TakeOutput();
    player.Run("MapRotation.ListMapRotation");
    EXPECT_EQ(player.TakeOutput(),
              "2 maps in rotation:\n 0: The fort                 TDM    (TL= 15) (SL= 40)\n"
              " 1: The fort                 CTF    TL= 15 SL=  3\n"
              "(Limits in brackets are using the settings from the previous map)\nCurrent rotation index = 1.\n");

    EXPECT_EQ(RemoveRotationEntry(1), 0u);
    EXPECT_EQ(gGameSettings.mMode, GameMode::TeamDeathmatch) << "the next one takes its place";
    EXPECT_EQ(gGameSettings.mOptions.mScoreLimit, 40) << "kills, not flags";
    player.TakeOutput();
    player.Run("MapRotation.RemoveMap 0");
    EXPECT_EQ(player.TakeOutput(), "Cannot remove the last map from rotation\n");
    while (AddMapToRotation(u"The fort", GameMode::Deathmatch, kPreviousLimit, kPreviousLimit, 2))
    {
    }
    EXPECT_EQ(GetRotationEntryMode(63), GameMode::Deathmatch);
    EXPECT_EQ(GetRotationEntryMode(64), GameMode::Solo);
    player.TakeOutput();

    // Modes that no list offers can't rotate. Only the host of a match can type their number.
    player.Run("MapRotation.AddMap \"The fort\" DOM");
    EXPECT_EQ(player.TakeOutput(), "Must specify a valid gametype.\n");
    struct Typed
    {
        GameMode mLobby;
        bool mIsHosting;
        GameMode mMode;
        bool mIsTaken;
    };
    const Typed numbers[] = {{GameMode::TeamDeathmatch, true, GameMode::AttackDefend, true},
                             {GameMode::TeamDeathmatch, false, GameMode::AttackDefend, false},
                             {GameMode::TeamDeathmatch, true, GameMode::CoopCampaign, false},
                             {GameMode::CoopCampaign, true, GameMode::Domination, false},
                             {GameMode::CoopCampaign, true, GameMode::CoopWaves, false}}; // without a place
    for (const Typed &typed : numbers)
    {
        const MadeUpLobby lobby({.mMode = typed.mLobby, .mIsHosting = typed.mIsHosting});
        gGameSettings.mMode = typed.mLobby;
        ApplyLobbyGameSettings(gGameSettings, false);
        player.Wait(0.2f);
        player.Run("Dravik2.Settings.GameType " + std::to_string(i32(typed.mMode)));
        player.Wait(0.2f);
        EXPECT_EQ(gGameSettings.mMode, typed.mIsTaken ? typed.mMode : typed.mLobby) << i32(typed.mMode);
        EXPECT_TRUE(!typed.mIsTaken || gGameSettings.mOptions.mScoreLimit == 4) << "turns, not kills";
        EXPECT_EQ(GetLobby().GetMembers()->mBlock.mTeamCount, GetTeamCountForGameType(typed.mLobby));
    }
    gGameSettings.mMode = GameMode::TeamDeathmatch; // no lobby
    player.Run("Dravik2.Settings.GameType 11");
    player.Wait(0.2f);
    EXPECT_EQ(gGameSettings.mMode, GameMode::TeamDeathmatch);
}

/// A player who is alone in the lobby of a mission needn't wait for anybody.
TEST(OnlinePages, DISABLED_LeadIntoTheFort)
{
    Player player(kQuick);
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.Choose("MainMenuPage.Together"));
    ASSERT_TRUE(player.Choose("Together.Host") && player.Choose("HostMission.Create"));
    ASSERT_TRUE(player.Choose("Lobby.Ready"));
    ASSERT_TRUE(player.ReachPlay());
    EXPECT_TRUE(IsCoopMultiplayerGame());
    player.Run("Core.Quit");
    ASSERT_TRUE(player.See(Names::kLobbyPage));
    player.GoBack();
    ASSERT_TRUE(player.Choose("MessageBox.Yes") && player.See(Names::kCoopMenuPage));
}

/// SHAPE=1260x540 LANGUAGE=german: pictures for other screens and languages.
TEST(OnlinePages, DISABLED_Look)
{
    const char *shape = std::getenv("SHAPE");
    i32 width = 1280, height = 720;
    std::sscanf(shape ? shape : "", "%dx%d", &width, &height);
    const char *language = std::getenv("LANGUAGE");
    Player player({.mWidth = width,
                   .mHeight = height,
                   .mArguments = language ? std::string("-language=") + language : "",
                   .mDrawsWorld = false});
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
    look(Names::kMatchMenuPage);
    player.Run("Frontend.Browse.FindQuickmatch");
    player.Wait(0.4f, 0.1f);
    player.TakePicture("online_Searching");
    player.Run("GUIMenu.Messagebox.AcceptXButtonNo");
    look(Names::kMatchRulesPage);
    const auto measure = [](const char *what, u32 frames)
    {
        f64 sum = 0, longest = 0;
        for (u32 i = 0; i < frames; ++i)
        {
            TestClock::Advance(1.0f / 60);
            UpdateFrameTimer();
            const f64 start = GetThreadTime();
            UpdateGUI();
            const f64 time = GetThreadTime() - start;
            sum += time;
            longest = std::max(longest, time);
        }
        std::printf("%s: %.3f ms a frame, the longest %.2f\n", what, sum / frames, longest);
    };
    CloseAllMenuPages(true);
    OpenMenuPage(HashName(Names::kBrowserPage));
    measure("browser opens", 30);
    player.Wait(0.3f);
    player.TakePicture("online_NoGames");
    FindMadeUpGames(SearchResults::kMost);
    measure("512 games come in", 30);
    measure("browser", 200);
    player.Wait(0.5f);
    player.TakePicture("online_Games");
    look(Names::kBrowserFilterPage);
    for (const GameMode mode : {GameMode::CoopCampaign, GameMode::TeamDeathmatch})
    {
        MadeUpLobby lobby({.mMode = mode, .mMembers = 3, .mCapacity = mode == GameMode::CoopCampaign ? 4u : 12u});
        lobby[1].mIsReady = true;
        HearMadeUpTexts();
        look(mode == GameMode::CoopCampaign ? Names::kLobbyPage : Names::kTeamLobbyPage);
        measure("lobby", 200);
        look(Names::kInvitePage);
        look(MatchNames::kVotePage);
    }
    for (const u32 members : {2u, 12u})
    {
        MadeUpLobby lobby({.mMode = GameMode::TeamDeathmatch, .mMembers = members, .mLocal = 1, .mIsHosting = false});
        for (u32 i = 1; i < members; i += 4)
        {
            WidenText(lobby[i].mName, "Maximilian von Wolkenstein-Moor", 33);
            lobby[i].mPing = 999;
            lobby[i].mIsMuted = i > 1;
        }
        MadeUpVoice voice;
        lobby[1].mUser = GetPeers().GetNode().GetUser();
        CloseAllMenuPages(true);
        OpenMenuPage(HashName(Names::kTeamLobbyPage));
        for (u32 i = 0; i < 60; ++i)
        {
            voice.Speak(GetVoiceChat(), 120, 2);
            player.Wait(0.02f, 0.02f);
        }
        player.TakePicture("online_TeamLobby" + std::to_string(members));
        look(MatchNames::kPlayersPage);
    }
    look(Names::kBrowserPage);
    FindMadeUpGames(5);
    player.Run("Frontend.Browse.ListJoinGame 0"); // with a password
    player.Wait(0.5f);
    player.Type("lamp");
    player.TakePicture("online_Password");
}
}
