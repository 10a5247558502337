#include "data/pages/key_list.h"
#include "data/pages/page_builder.h"
#include "frontend/match/page_names.h"
#include "gui/elements/fmv_element.h"
#include "resources/data_names.h"

namespace Kovra
{
static constexpr char kResume[] = "Frontend.InGame.Pause.OnBackRequest";

/// The page of a film that one player shows to all.
static void AddFilmPage(DataSet &data)
{
    PageBuilder page("Movie");
    SetBindingName(page.GetPage().mUpdateCommand, "Frontend.InGame.Pause.OnUpdate");
    Group &body = page.GetBody();
    AddImage(body, Look::kWholeScreen, {0, 0, 0, 1});
    FMVElement &film = AddObject<FMVElement>(body, {{}, Look::kPageSize}, "Film");
    film.SetImageTexture("\\GUI\\film.dds", true);
    film.mTextureRect = {{0, 0}, {1, 1}};
    AddHotKey(body, kInputStart, kResume);
    AddHotKey(body, kInputBack, kResume);
    page.Write(data, Names::kLevelPagesFile);
}

/// Tells players of a vote, because the HUD is hidden here.
static void AddVoteNotice(GUIObject &parent)
{
    Group &notice = AddObject<Group>(parent, MakePlace(420, 8, 764, 44));
    ShowWhenAnswered(notice, "Vote.InProgress", nullptr, "1");
    ShowWhenAnswered(notice, "Vote.HasVoted", nullptr, "0");
    FillFrom(AddText(notice, MakePlace(0, 0, 764, 24), nullptr, Look::kHintSize, Look::kAccent, kTextRight),
             "Vote.PopType");
    AddText(notice, MakePlace(0, 22, 764, 22), "Vote.Pad", 0.54f, Look::kMuted, kTextRight);
}

void AddPausePage(DataSet &data)
{
    AddFilmPage(data);
    PageBuilder page(Names::kPausePage);
    page.ShowBackdrop();
    SetBindingName(page.GetPage().mUpdateCommand, "Frontend.InGame.Pause.OnUpdate");
    SetBindingName(page.GetPage().mDeinitCommand, "Frontend.InGame.Pause.OnDeInit");
    Group &body = page.GetBody();
    constexpr f32 kTop = Look::kMenuTop - 3 * Look::kRowHeight;
    AddHeading(body, "Pause.Heading", kTop - 30);
    FillFrom(AddText(body, MakePlace(420, 44, 764, 56), nullptr, Look::kHintSize, Look::kBright, kTextRight),
             "Frontend.InGame.Pause.GetWaiting");
    AddVoteNotice(body);
    std::vector<GUIWidget *> menu = AddMenu(body,
                                            {{.mKey = "Pause.Resume", .mCommand = kResume, .mIsBack = true},
                                             {"Pause.Restart", "Core.OnRestartPressed"},
                                             {.mKey = "Pause.Options", .mPage = Names::kOptionsPage},
                                             {"Pause.Leave", "Core.OnQuitPressed"},
                                             {"Pause.Quit", "Core.OnQuitApplicationPressed"},
                                             {.mKey = "Pause.Players", .mPage = MatchNames::kPlayersPage},
                                             {.mKey = "Pause.Weapons", .mPage = Names::kMatchLoadoutPage},
                                             {.mKey = "Lobby.Vote", .mPage = MatchNames::kVotePage},
                                             {"Pause.ChangeTeam", "Dravik2.Multiplayer.ChangeTeam"}},
                                            kTop);
    // Last, so that hiding them leaves no gaps.
    ShowWhenAnswered(*menu[5], "Network.Lobby.IsNull", nullptr, "0");
    ShowWhenAnswered(*menu[6], "Frontend.AMP.Loadout.IsOffered", nullptr, "1");
    ShowWhenAnswered(*menu[7], "Vote.IsPossible", nullptr, "1");
    ShowWhenAnswered(*menu[8], "Dravik2.Multiplayer.CanChangeTeam", nullptr, "1");
    // During the final scene there is nothing to restart yet. The button opens the results, which offer a restart.
    constexpr char kIsOver[] = "FrontEnd.InGame.MissionComplete.MissionCleared";
    GUIWidget &results = *AddMenu(body, {{"Pause.Results", "Core.Restart"}}, kTop + Look::kRowHeight).front();
    ShowWhenAnswered(*menu[1], kIsOver, nullptr, "0");
    ShowWhenAnswered(results, kIsOver, nullptr, "1");
    // Hosts take everybody back to the lobby.
    constexpr char kIsHost[] = "Frontend.Lobby.IsHost";
    GUIWidget &lobby =
        *AddMenu(body, {{"MissionComplete.Lobby", "Core.OnQuitPressed"}}, kTop + 3 * Look::kRowHeight).front();
    ShowWhenAnswered(*menu[3], kIsHost, nullptr, "0");
    ShowWhenAnswered(lobby, kIsHost, nullptr, "1");
    menu.insert(menu.begin() + 4, &lobby);
    menu.insert(menu.begin() + 2, &results);
    LinkColumn(menu);
    AddKeyList(body, 746, 120);
    AddHotKey(body, kInputStart, kResume);
    page.AddHints(false, {{"Hint.Back", kInputBack, kResume}});
    page.Write(data, Names::kLevelPagesFile);
}
}
