// Two players who find each other using only the menus.

#include "frontend/online/quick_match.h"
#include "gui/core/message_box.h"
#include "gui/gui.h"
#include "gui/widgets/gui_widget.h"
#include "gui/widgets/list_box.h"
#include "net/lobby/lobby.h"
#include "play/game_settings.h"
#include "play/selected_level.h"
#include "tests/program/page_checks.h"
#include "tests/together/party.h"

#include <algorithm>
#include <sstream>
#include <string_view>

namespace Kovra
{
/// Moves the focus down the page to the widget.
static bool GoTo(GameDriver &game, const char *page, const char *widget)
{
    const auto isOpen = [page]
    { return GetCurrentMenuPageName() == HashName(page) && GetFocusedPage()->GetState() == kPageOpen; };
    if (!game.WaitUntil(isOpen))
    {
        return false;
    }
    const u32 wanted = HashName((std::string(page) + "." + widget).c_str());
    for (u32 step = 0; step < 16 && GetFocusedPage()->GetFocusedWidgetId() != wanted; ++step)
    {
        game.PressKey(kKeyDown);
    }
    return GetFocusedPage()->GetFocusedWidgetId() == wanted;
}

/// Moves the focus to the widget, and presses it.
static bool Choose(GameDriver &game, const char *page, const char *widget)
{
    const bool hasFocus = GoTo(game, page, widget);
    game.PressKey(kKeyReturn);
    return hasFocus;
}

template <bool kIsTogether = true>
static void EnterMenus(GameDriver &game)
{
    EXPECT_TRUE(game.ReachFrontEnd());
    EXPECT_TRUE(Choose(game, Names::kTitlePage, "Start"));
    EXPECT_TRUE(Choose(game, Names::kMainMenuPage, kIsTogether ? "Together" : "Versus"));
}

static void ChooseName(GameDriver &game, const char *name)
{
    constexpr char kPage[] = "GameOptions";
    EXPECT_TRUE(game.ReachFrontEnd());
    EXPECT_TRUE(Choose(game, Names::kTitlePage, "Start"));
    EXPECT_TRUE(Choose(game, Names::kMainMenuPage, "Options") && Choose(game, Names::kOptionsPage, "Game"));
    EXPECT_TRUE(Choose(game, kPage, "PlayerName"));
    game.Wait(0.1f);
    game.Type(name);
    game.PressKey(kKeyReturn);
    EXPECT_TRUE(Choose(game, kPage, "PlayerName"));
    game.Wait(0.1f);
    game.Type("Nobody");
    game.PressKey(kKeyEscape); // he thinks better of it
    game.Wait(0.1f);
    game.TakePicture("menus_name");
    EXPECT_TRUE(Choose(game, kPage, "Back") && Choose(game, Names::kOptionsPage, "Back"));
}

/// Returns whether the open page shows the text.
static bool Reads(const char16_t *wanted)
{
    bool isShown = false;
    VisitObjects(*GetFocusedPage(),
                 [&](GUIObject &object)
                 {
                     const TextElement *text = AsText(&object);
                     const char16_t *shown = text && IsSeen(text) ? text->GetShownText() : nullptr;
                     isShown = isShown || (shown && std::u16string_view(shown) == wanted);
                 });
    return isShown;
}

static void LeaveLobby(GameDriver &game, const char *line, const char *page = Names::kLobbyPage)
{
    EXPECT_TRUE(Choose(game, page, line));
    game.Wait(0.4f);
    game.PressKey(kKeyLeft);
    game.PressKey(kKeyReturn);
}

template <u32 kPlayers>
static bool IsInLobbyPage(GameDriver &)
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    return GetCurrentMenuPageName() == HashName(Names::kLobbyPage) && members && members->GetCount() == kPlayers;
}

TEST(Menus, LeadTwoIntoALobbyWithAPassword)
{
    Program host({.mDrawsWorld = false});
    Program guest({.mDrawsWorld = false});
    const auto waitUntil = [&](Program &program, auto condition)
    {
        for (u32 frame = 0; frame < 300 && !program.Ask(condition); ++frame)
        {
            host.Do([](GameDriver &game) { game.Frame(Party::kFrameTime); });
            guest.Do([](GameDriver &game) { game.Frame(Party::kFrameTime); });
        }
        return program.Ask(condition);
    };

    host.Do(EnterMenus<>);
    host.Do(
        [](GameDriver &game)
        {
            EXPECT_TRUE(Choose(game, Names::kCoopMenuPage, "Host"));
            game.Wait(0.5f);
            game.Run("Frontend.ServerSettings.LobbyPassword lamp");
            EXPECT_TRUE(Choose(game, Names::kCoopSettingsPage, "Create"));
        });
    ASSERT_TRUE(waitUntil(host, IsInLobbyPage<1>));

    guest.Do([](GameDriver &game) { ChooseName(game, "Ren\u00E9 B"); });
    guest.Do([](GameDriver &game) { EXPECT_TRUE(Choose(game, Names::kMainMenuPage, "Together")); });
    guest.Do([](GameDriver &game) { EXPECT_TRUE(Choose(game, Names::kCoopMenuPage, "Find")); });
    ASSERT_TRUE(waitUntil(guest,
                          [](GameDriver &)
                          {
                              const ListBox *list = AsListBox(FindGUIWidget(HashName("Browser.List")));
                              return GetCurrentMenuPageName() == HashName(Names::kBrowserPage) && list &&
                                     list->GetFilledCount() == 1;
                          }));
    guest.Do([](GameDriver &game) { game.PressKey(kKeyReturn); });
    ASSERT_TRUE(waitUntil(guest, [](GameDriver &) { return IsMenuPageOpen(HashName(Names::kMessageBoxPage)); }));
    guest.Do(
        [](GameDriver &game)
        {
            game.Wait(0.4f);
            game.Type("lamp");
            game.PressKey(kKeyReturn);
        });
    ASSERT_TRUE(waitUntil(guest, IsInLobbyPage<2>))
        << u32(guest.Ask([](GameDriver &) { return GetLobby().GetError(); })) << ", "
        << u32(guest.Ask([](GameDriver &) { return GetLobby().GetState(); }));
    EXPECT_TRUE(waitUntil(host, IsInLobbyPage<2>));
    for (Program *program : {&host, &guest})
    {
        EXPECT_TRUE(program->Ask(
            [](GameDriver &)
            {
                const LobbyMemberList &members = *GetLobby().GetMembers();
                return std::u16string_view(members.GetLobbyMember(0)->mName) == u"Ren\u00E9 B" ||
                       std::u16string_view(members.GetLobbyMember(1)->mName) == u"Ren\u00E9 B";
            }));
    }

    const auto isInMenu = [](GameDriver &) { return GetCurrentMenuPageName() == HashName(Names::kCoopMenuPage); };
    guest.Do([](GameDriver &game) { LeaveLobby(game, "LeaveHost"); });
    EXPECT_TRUE(waitUntil(guest, isInMenu));
    EXPECT_TRUE(waitUntil(host, IsInLobbyPage<1>));
    host.Do([](GameDriver &game) { LeaveLobby(game, "Leave"); });
    ASSERT_TRUE(waitUntil(host, isInMenu));

    // A player who finds no game opens one, and the next player finds it.
    const auto playNow = [](GameDriver &game)
    { EXPECT_TRUE(Choose(game, Names::kCoopMenuPage, "Quick") && Choose(game, kQuickMissionPage, "Begin")); };
    host.Do(playNow);
    ASSERT_TRUE(waitUntil(host, IsInLobbyPage<1>));
    guest.Do(playNow);
    EXPECT_TRUE(waitUntil(guest, IsInLobbyPage<2>));

    // A player who continues without the host keeps the rules that the host has chosen.
    const auto hasRules = [](GameDriver &) { return GetLobby().GetMembers()->mBlock.mSettings.mRespawnTime == 17; };
    host.Do([](GameDriver &game) { EXPECT_TRUE(game.Run("Frontend.ServerSettings.RespawnTimeSecs 17")); });
    ASSERT_TRUE(waitUntil(guest, hasRules));
    host.Kill();
    guest.Do(
        [](GameDriver &game)
        {
            EXPECT_TRUE(game.WaitUntil([] { return GetLobby().IsLobbyActive(); }));
            game.Wait(0.5f);
        });
    EXPECT_TRUE(guest.Ask(IsInLobbyPage<1>));
    EXPECT_TRUE(guest.Ask(hasRules));
    guest.Do(
        [](GameDriver &game)
        {
            EXPECT_TRUE(Choose(game, Names::kLobbyPage, "Settings"));
            EXPECT_TRUE(GoTo(game, Names::kCoopSettingsPage, "Name"));
            EXPECT_TRUE(Reads(u"Ren\u00E9 B")) << "others find the game by his name now";
        });
}

TEST(Menus, TheHostChangesTheGameOfAnOpenLobby)
{
    Program host({.mDrawsWorld = false});
    host.Do(EnterMenus<>);
    host.Do(
        [](GameDriver &game)
        {
            EXPECT_TRUE(Choose(game, Names::kCoopMenuPage, "Host"));
            game.Wait(0.5f);
            EXPECT_TRUE(Choose(game, Names::kCoopSettingsPage, "Create"));
            EXPECT_TRUE(game.WaitUntil([] { return GetLobby().IsLobbyActive(); }));
            game.Wait(1);
            EXPECT_TRUE(Choose(game, Names::kLobbyPage, "Settings"));
            game.Wait(1);
            game.Run("Frontend.ServerSettings.RespawnTimeSecs 17");
            game.Run("Frontend.ServerSettings.MaxPlayers 2");
            game.Wait(1);
            game.PressKey(kKeyEscape);
            game.Wait(2);
            EXPECT_EQ(GetCurrentMenuPageName(), HashName(Names::kLobbyPage));
            const LobbyBlock &block = GetLobby().GetMembers()->mBlock;
            EXPECT_EQ(u32(block.mSettings.mRespawnTime), 17u);
            EXPECT_EQ(u32(block.mCapacity), 2u);
        });
}

TEST(Menus, TheLobbyKeepsWhatItsHostHasTyped)
{
    Program host({.mDrawsWorld = false});
    host.Do(EnterMenus<false>);
    host.Do(
        [](GameDriver &game)
        {
            EXPECT_TRUE(Choose(game, Names::kMatchMenuPage, "Host") &&
                        Choose(game, Names::kMatchSettingsPage, "Create"));
            EXPECT_TRUE(game.WaitUntil([] { return GetLobby().IsLobbyActive(); }));
            game.Wait(1);
            game.Run("Dravik2.Settings.GameType 11");
            game.Wait(0.1f);
            game.Run("Match.ScoreLimit 70");
            game.Wait(0.1f);
            EXPECT_TRUE(Choose(game, Names::kTeamLobbyPage, "Settings")); // which don't offer this mode
            EXPECT_TRUE(GoTo(game, Names::kMatchSettingsPage, "Respawn"));
            game.PressKey(kKeyRight);
            EXPECT_TRUE(Choose(game, Names::kMatchSettingsPage, "Done"));
            game.Wait(1);
            EXPECT_EQ(gGameSettings.mMode, GameMode::Domination);
            EXPECT_EQ(gGameSettings.mOptions.mScoreLimit, 70);
            EXPECT_GT(gGameSettings.mOptions.mRespawnTime, 5);
        });
}

namespace
{
/// Everything that a player can read about the game, one line each.
struct GameLines
{
    char mText[2048] = "";
};
constexpr u32 kGameLines = 8; // before the rules
}

static GameLines ReadGame(GameDriver &game)
{
    game.TakeOutput();
    for (const char *line : {"Lobby.Pop.Name",
                             "Lobby.Pop.Map",
                             "Lobby.Pop.Mode",
                             "Lobby.Pop.Details",
                             "ServerSettings.Pop.Players",
                             "ServerSettings.Pop.TimeLimit",
                             "ServerSettings.Pop.ScoreLimit",
                             "ServerSettings.Pop.RespawnTime"})
    {
        game.Run(std::string("Frontend.").append(line));
    }
    for (u32 row = 0; game.Run("Frontend.ServerSettings.Rules.Value " + std::to_string(row)); ++row)
    {
    }
    GameLines lines;
    game.TakeOutput().copy(lines.mText, sizeof(lines.mText) - 1);
    return lines;
}

static std::vector<std::string> Split(const GameLines &lines)
{
    std::istringstream text(lines.mText);
    std::vector<std::string> result;
    for (std::string line; std::getline(text, line);)
    {
        result.push_back(line);
    }
    return result;
}

/// Changes each line of the page and each rule once.
static void ChangeEverything(GameDriver &game)
{
    constexpr const char *kPage = Names::kMatchSettingsPage;
    game.Run("Dravik2.Settings.GameTypes.CTF.FlagCaptureTime 30"); // on no page
    EXPECT_TRUE(Choose(game, Names::kTeamLobbyPage, "Settings"));
    for (const char *line :
         {"Mode", "Mode", "Map", "Players", "Time", "Score", "Respawn"}) // the first one without teams
    {
        EXPECT_TRUE(GoTo(game, kPage, line)) << line;
        game.PressKey(kKeyRight);
    }
    EXPECT_TRUE(Choose(game, kPage, "Name"));
    game.Wait(0.1f);
    game.Type("Friday night");
    game.PressKey(kKeyReturn);
    EXPECT_TRUE(Choose(game, kPage, "Rules"));
    EXPECT_TRUE(game.WaitUntil([] { return GetCurrentMenuPageName() == HashName(Names::kMatchRulesPage); }));
    game.Wait(1);
    const ListBox *rules = AsListBox(GetFocusedPage()->GetFocusedWidget());
    for (u32 row = 0; rules && row < rules->GetFilledCount(); ++row)
    {
        game.PressKey(kKeyRight);
        game.PressKey(kKeyDown);
    }
    game.PressKey(kKeyEscape);
    EXPECT_TRUE(Choose(game, kPage, "Done"));
}

TEST(Menus, NothingOnThePausePageOfALonelyHostIsAboutOthers)
{
    Program host({.mDrawsWorld = false});
    host.Do(EnterMenus<>);
    host.Do(
        [](GameDriver &game)
        {
            EXPECT_TRUE(Choose(game, Names::kCoopMenuPage, "Host") &&
                        Choose(game, Names::kCoopSettingsPage, "Create") && Choose(game, Names::kLobbyPage, "Ready"));
            ASSERT_TRUE(game.WaitUntil([] { return GetLevelState() == LevelState::Play && !IsScreenFadeActive(); }));
            game.PressKey(kKeyEscape);
            game.Wait(1);
            game.TakeOutput();
            game.Run("Frontend.InGame.Pause.GetWaiting");
            EXPECT_EQ(game.TakeOutput(), "");
            ASSERT_TRUE(Choose(game, Names::kPausePage, "Lobby"));
            game.Wait(0.5f);
            EXPECT_EQ(GetFirstMessageBox()->mTextKey, HashName("Question.LeaveGame"));
            game.PressKey(kKeyLeft);
            game.PressKey(kKeyReturn);
            EXPECT_TRUE(game.WaitUntil([] { return GetCurrentMenuPageName() == HashName(Names::kLobbyPage); }));
        });
}

/// Three players host a match each, with their own settings, using only keys.
TEST(Menus, EachMatchIsAsItsHostWantsIt)
{
    std::unique_ptr<Program> programs[3];
    for (std::unique_ptr<Program> &program : programs)
    {
        program = std::make_unique<Program>(GameOptions{.mDrawsWorld = false});
        program->Do(EnterMenus<false>);
    }
    /// Waits for these players, or for all.
    const auto waitUntil = [&](auto condition, f32 seconds = 10, std::vector<u32> players = {0, 1, 2})
    {
        const auto isTrue = [&](u32 player) { return !programs[player] || programs[player]->Ask(condition); };
        for (; seconds > 0 && !std::ranges::all_of(players, isTrue); seconds -= Party::kFrameTime)
        {
            for (const std::unique_ptr<Program> &program : programs)
            {
                if (program)
                {
                    program->Do([](GameDriver &game) { game.Frame(Party::kFrameTime); });
                }
            }
        }
        return std::ranges::all_of(players, isTrue);
    };
    const auto wait = [&](f32 seconds) { waitUntil([](GameDriver &) { return false; }, seconds); };
    const auto isInLobby = [](GameDriver &) {
        return GetCurrentMenuPageName() == HashName(Names::kTeamLobbyPage) && GetFocusedPage()->GetState() == kPageOpen;
    };
    const auto isPlaying = [](GameDriver &) { return GetLevelState() == LevelState::Play && !IsScreenFadeActive(); };
    const auto sayReady = [](GameDriver &game) { EXPECT_TRUE(Choose(game, Names::kTeamLobbyPage, "Ready")); };
    const auto readAll = [&]
    {
        wait(1.5f);
        const std::vector<std::string> lines = Split(programs[2]->Ask(ReadGame));
        EXPECT_EQ(lines, Split(programs[1]->Ask(ReadGame)));
        return lines;
    };

    programs[0]->Do(
        [](GameDriver &game)
        {
            EXPECT_TRUE(Choose(game, Names::kMatchMenuPage, "Host"));
            game.Wait(0.5f);
            EXPECT_TRUE(Choose(game, Names::kMatchSettingsPage, "Create"));
            EXPECT_TRUE(game.WaitUntil([] { return GetLobby().IsLobbyActive(); }));
        });
    for (u32 guest : {1, 2})
    {
        programs[guest]->Do([](GameDriver &game) { EXPECT_TRUE(Choose(game, Names::kMatchMenuPage, "Find")); });
        wait(1.5f);
        programs[guest]->Do([](GameDriver &game) { game.PressKey(kKeyReturn); });
    }
    ASSERT_TRUE(waitUntil(isInLobby));

    const std::vector<std::string> before = readAll();
    programs[0]->Do(ChangeEverything);
    ASSERT_TRUE(waitUntil(isInLobby));
    const std::vector<std::string> after = readAll();
    EXPECT_EQ(after, Split(programs[0]->Ask(ReadGame)));
    ASSERT_GT(before.size(), kGameLines + 20);
    ASSERT_EQ(before.size(), after.size());
    for (size_t line = 0; line < before.size(); ++line)
    {
        EXPECT_NE(before[line], after[line]) << line;
    }
    for (const std::unique_ptr<Program> &program : programs)
    {
        program->Do(sayReady);
    }
    ASSERT_TRUE(waitUntil(isPlaying, 60));
    for (const std::unique_ptr<Program> &program : programs)
    {
        EXPECT_TRUE(program->Ask(
            [](GameDriver &)
            {
                return gGameSettings.mMode == GameMode::TeamDistanceKing &&
                       GetCurrentLevelName() == HashName("Fort_LVL01") && gGameSettings.mMatchTimeLimit == 1 &&
                       gGameSettings.mOptions.mHeadShotsOnly && gGameSettings.mFlags.mCaptureTime == 30;
            }));
    }
    // Players on the pause page are told of a vote, and can answer there.
    programs[1]->Do([](GameDriver &game) { game.PressKey(kKeyEscape); });
    programs[0]->Do(
        [](GameDriver &game)
        {
            game.PressKey(kKeyEscape);
            EXPECT_TRUE(Choose(game, Names::kPausePage, "Vote"));
            game.Wait(0.5f);
            game.PressKey(kKeyReturn);
            game.Wait(0.1f);
            game.PressKey(kKeyEscape);
            game.Wait(0.5f);
            game.PressKey(kKeyEscape);
        });
    const auto isAsked = [](GameDriver &) { return Reads(u"End the game?"); };
    EXPECT_TRUE(waitUntil(isAsked, 5, {1}));
    programs[1]->Do(
        [](GameDriver &game)
        {
            EXPECT_TRUE(Choose(game, Names::kPausePage, "Vote"));
            game.Wait(0.5f);
            game.PressKey(kKeyDown);
            game.PressKey(kKeyReturn); // no
            game.PressKey(kKeyEscape);
        });
    wait(1);
    EXPECT_FALSE(programs[1]->Ask(isAsked));
    programs[1]->Do([](GameDriver &game) { game.PressKey(kKeyEscape); });
    programs[0]->Do(
        [](GameDriver &game)
        {
            game.PressKey(kKeyEscape);
            game.Wait(0.5f);
            EXPECT_TRUE(Choose(game, Names::kPausePage, "Lobby"));
            game.Wait(0.5f);
            EXPECT_EQ(GetFirstMessageBox()->mTextKey, HashName("Question.EndForAll"));
            game.PressKey(kKeyLeft);
            game.PressKey(kKeyReturn);
        });
    for (u32 guest : {1, 2})
    {
        const auto reads = [](GameDriver &) { return GetCurrentMenuPageName() == HashName(Names::kMessageBoxPage); };
        EXPECT_TRUE(waitUntil(reads, 20, {guest}));
        programs[guest]->Do(
            [](GameDriver &game)
            {
                game.Wait(0.5f);
                game.PressKey(kKeyReturn); // the host has ended the game
            });
    }
    ASSERT_TRUE(waitUntil(isInLobby));
    EXPECT_EQ(readAll(), after);

    // The host leaves, and the next one wants another game.
    programs[0]->Do([](GameDriver &game) { LeaveLobby(game, "Leave", Names::kTeamLobbyPage); });
    wait(3);
    programs[0].reset();
    ASSERT_TRUE(waitUntil(isInLobby));
    Program &host =
        programs[1]->Ask([](GameDriver &) { return GetLobby().IsLobbyActive(); }) ? *programs[1] : *programs[2];
    EXPECT_EQ(readAll(), after);
    host.Do(
        [](GameDriver &game)
        {
            EXPECT_TRUE(Choose(game, Names::kTeamLobbyPage, "Settings"));
            EXPECT_TRUE(GoTo(game, Names::kMatchSettingsPage, "Map"));
            game.PressKey(kKeyLeft);
            EXPECT_TRUE(Choose(game, Names::kMatchSettingsPage, "Done"));
        });
    ASSERT_TRUE(waitUntil(isInLobby));
    EXPECT_EQ(readAll()[1], before[1]);
}

/// Whatever a player does in the lobby when he is kicked, he is told why, and is back in the menu.
TEST(Menus, DISABLED_WhoIsPutOutReadsWhyOnEachPage)
{
    const GameOptions options = {.mWidth = 960, .mHeight = 540, .mDrawsWorld = false};
    Program host(options);
    Program guest(options);
    const auto waitUntil = [&](Program &program, auto condition)
    {
        for (u32 frame = 0; frame < 300 && !program.Ask(condition); ++frame)
        {
            host.Do([](GameDriver &game) { game.Frame(Party::kFrameTime); });
            guest.Do([](GameDriver &game) { game.Frame(Party::kFrameTime); });
        }
        return program.Ask(condition);
    };
    const auto playNow = [](GameDriver &game)
    { EXPECT_TRUE(Choose(game, Names::kCoopMenuPage, "Quick") && Choose(game, kQuickMissionPage, "Begin")); };
    host.Do(EnterMenus<>);
    host.Do(playNow);
    ASSERT_TRUE(waitUntil(host, IsInLobbyPage<1>));
    guest.Do(EnterMenus<>);

    enum class Place
    {
        Menu,
        Chat,
        Players,
        Votes,
        People,
        Question,
    };
    for (const Place place : {Place::Menu, Place::Chat, Place::Players, Place::Votes, Place::People, Place::Question})
    {
        SCOPED_TRACE(u32(place));
        guest.Do([](GameDriver &game) { EXPECT_TRUE(Choose(game, Names::kCoopMenuPage, "Find")); });
        for (u32 frame = 0; frame < 45; ++frame) // what it found the last time goes, and comes again
        {
            host.Do([](GameDriver &game) { game.Frame(Party::kFrameTime); });
            guest.Do([](GameDriver &game) { game.Frame(Party::kFrameTime); });
        }
        guest.Do([](GameDriver &game) { game.PressKey(kKeyReturn); });
        ASSERT_TRUE(waitUntil(guest, IsInLobbyPage<2>));
        guest.Do(
            [place](GameDriver &game)
            {
                game.Wait(0.5f);
                switch (place)
                {
                case Place::Chat:
                    EXPECT_TRUE(Choose(game, Names::kLobbyPage, "Chat"));
                    game.Type("I was just about to");
                    break;
                case Place::Players:
                    game.PressKey(kKeyRight);
                    break;
                case Place::Votes:
                    EXPECT_TRUE(Choose(game, Names::kLobbyPage, "Vote"));
                    break;
                case Place::People:
                    EXPECT_TRUE(Choose(game, Names::kLobbyPage, "Invite"));
                    break;
                case Place::Question:
                    game.PressKey(kKeyEscape);
                    break;
                default:
                    break;
                }
                game.Wait(0.7f);
                game.TakePicture("out_" + std::to_string(u32(place)) + "a");
            });
        host.Do([](GameDriver &) { GetLobby().KickMember(*GetLobby().GetMembers()->GetLobbyMember(1)); });
        EXPECT_TRUE(waitUntil(guest,
                              [](GameDriver &) {
                                  return GetLobby().GetState() == LobbyState::Idle &&
                                         GetCurrentMenuPageName() == HashName(Names::kMessageBoxPage);
                              }));
        guest.Do(
            [place](GameDriver &game)
            {
                game.Wait(1.5f);
                game.TakePicture("out_" + std::to_string(u32(place)) + "b");
                game.PressKey(kKeyReturn);
                game.Wait(1);
                game.TakePicture("out_" + std::to_string(u32(place)) + "c");
            });
        EXPECT_TRUE(guest.Ask([](GameDriver &) { return GetCurrentMenuPageName() == HashName(Names::kCoopMenuPage); }));
    }
}

/// Pictures of both players' way into the fort: build/pictures/menus_*.png
TEST(Menus, DISABLED_Look)
{
    Program host({.mWidth = 960, .mHeight = 540, .mDrawsWorld = false});
    Program guest({.mWidth = 960, .mHeight = 540, .mDrawsWorld = false});
    u32 picture = 0;
    const auto step = [&](u32 frames, bool takesPictures)
    {
        for (u32 frame = 0; frame < frames; ++frame)
        {
            host.Do([](GameDriver &game) { game.Frame(Party::kFrameTime); });
            guest.Do([](GameDriver &game) { game.Frame(Party::kFrameTime); });
        }
        picture += takesPictures;
        for (const auto &[program, name] : {std::pair(&host, 'h'), std::pair(&guest, 'g')})
        {
            program->Do(
                [picture, name = name, takesPictures](GameDriver &game)
                {
                    if (takesPictures)
                    {
                        game.TakePicture("menus_" + std::to_string(picture) + name);
                    }
                });
        }
    };
    for (Program *program : {&host, &guest})
    {
        program->Do(EnterMenus);
        program->Do(
            [](GameDriver &game)
            { EXPECT_TRUE(Choose(game, Names::kCoopMenuPage, "Quick") && Choose(game, kQuickMissionPage, "Begin")); });
        step(60, false);
    }
    for (Program *program : {&host, &guest})
    {
        program->Do([](GameDriver &game) { EXPECT_TRUE(Choose(game, Names::kLobbyPage, "Ready")); });
    }
    for (u32 i = 0; i < 20; ++i)
    {
        step(20, true);
    }
}
}
