// Two people who find each other by the menus alone, as their players do.

#include "frontend/online/quick_match.h"
#include "gui/gui.h"
#include "gui/widgets/gui_widget.h"
#include "gui/widgets/list_box.h"
#include "net/lobby/lobby.h"
#include "tests/together/party.h"

#include <string_view>

namespace Kovra
{
/// Goes down the page to the widget and presses it.
static bool Choose(GameDriver &game, const char *page, const char *widget)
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
    const bool hasFocus = GetFocusedPage()->GetFocusedWidgetId() == wanted;
    game.PressKey(kKeyReturn);
    return hasFocus;
}

static void EnterMenus(GameDriver &game)
{
    EXPECT_TRUE(game.ReachFrontEnd());
    EXPECT_TRUE(Choose(game, Names::kTitlePage, "Start"));
    EXPECT_TRUE(Choose(game, Names::kMainMenuPage, "Together"));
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

static void LeaveLobby(GameDriver &game, const char *line)
{
    EXPECT_TRUE(Choose(game, Names::kLobbyPage, line));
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

    host.Do(EnterMenus);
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

    // Whoever finds no game opens one, and the next finds it.
    const auto playNow = [](GameDriver &game)
    { EXPECT_TRUE(Choose(game, Names::kCoopMenuPage, "Quick") && Choose(game, kQuickMissionPage, "Begin")); };
    host.Do(playNow);
    ASSERT_TRUE(waitUntil(host, IsInLobbyPage<1>));
    guest.Do(playNow);
    EXPECT_TRUE(waitUntil(guest, IsInLobbyPage<2>));

    // Who has to go on without the host keeps the rules that he has chosen.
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
}

/// Whatever he does in the lobby when he is put out: he reads why, and stands in the menu again.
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
    host.Do(EnterMenus);
    host.Do(playNow);
    ASSERT_TRUE(waitUntil(host, IsInLobbyPage<1>));
    guest.Do(EnterMenus);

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

/// What both see on their way into the fort: build/pictures/menus_*.png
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
