// The lobby: one list of all players, or one for each of two teams.

#include "data/pages/page_builder.h"
#include "frontend/match/page_names.h"
#include "gui/widgets/text_box.h"
#include "resources/data_names.h"

#include <string>

namespace Kovra
{
#define LOBBY(name) "Frontend.Lobby." name

static constexpr f32 kHeadingLine = 140;
static constexpr f32 kMenuTop = 336;
static constexpr f32 kListLeft = 560;
static constexpr f32 kListWidth = 620;
static constexpr f32 kListTop = 190;
static constexpr f32 kRow = 34;

static void AddFact(GUIObject &parent, f32 y, const char *command, f32 size, const Vector4 &colour)
{
    FillFrom(AddText(parent, MakePlace(Look::kMargin, y, 430, 42), nullptr, size, colour), command);
}

/// The chat, and a box to write in.
static void AddChat(PageBuilder &page, const std::vector<GUIWidget *> &menu)
{
    constexpr f32 kTop = 440, kLine = 27, kInset = 10;
    constexpr f32 kBorder = 14, kScrollbar = 6; // same as the lists above
    constexpr u32 kLines = 5;
    constexpr f32 kBottom = kTop + kLine * kLines;
    Group &body = page.GetBody();
    AddImage(body,
             MakePlace(kListLeft - kBorder, kTop - 32, kListWidth + 2 * kBorder + kScrollbar, kLine * kLines + 74),
             Look::kPanel);
    AddText(body, MakePlace(kListLeft, kTop - 31, kListWidth, 22), "Lobby.HowToMute", 0.5f);
    AddChatLines(body, MakePlace(kListLeft, kTop, kListWidth, kLine * kLines), kLines, 0.58f, Look::kMuted);
    TextBox &box = AddObject<TextBox>(body, MakePlace(kListLeft, kBottom + 4, kListWidth, 32), "Chat");
    const Rect whole = {{}, {kListWidth, 32}};
    AddImage(box, whole, WithAlpha(Look::kMuted, 0.14f));
    Animate(AddImage(box, whole, WithAlpha(Look::kAccent, 0.2f)), Look::kFocusFade);
    AddText(box, MakePlace(kListWidth - 230, 0, 220, 32), "Chat.Write", 0.54f, Look::kMuted, kTextRight);
    TextElement &text =
        AddText(box, MakePlace(kInset, 0, kListWidth - 250, 32), nullptr, Look::kHintSize, Look::kBright);
    text.mTextFlags &= ~u32(kTextWrap);
    box.ResizeTextBuffer(127);
    box.SetDisplay(text.GetId());
    box.mVariable.SetBindingName("Network.Chat.OutgoingMessage");
    box.mOptions.mShowEmpty = box.mOptions.mShowCaret = true;
    box.mOptions.mClearOnCancel = box.mOptions.mClearOnAccept = true;
    box.mOptions.mReplaceOnFirstKey = false; // a line that was left can be finished
    SetBindingName(box.mAcceptCommand, "Dravik2.Chat.SubmitChatText");
    SetBindingName(box.mCancelCommand, "Dravik2.Chat.ClearChatText");
    std::vector<GUIWidget *> column = menu;
    column.push_back(&box);
    LinkColumn(column);
}

/// The game's settings, and the menu.
static std::vector<GUIWidget *> BeginLobbyPage(PageBuilder &page, bool hasTeams)
{
    page.ShowBackdrop();
    page.PlayMusic();
    SetBindingName(page.GetPage().mInitCommand, LOBBY("EnterLobby"));
    SetBindingName(page.GetPage().mUpdateCommand, LOBBY("UpdateLobby"));
    Group &body = page.GetBody();
    AddHeading(body, "Lobby.Heading", kHeadingLine);
    FillFrom(
        AddText(body, MakePlace(kListLeft, 96, kListWidth, 40), nullptr, Look::kBodySize, Look::kBright, kTextRight),
        LOBBY("Pop.Name"));
    AddFact(body, 160, LOBBY("Pop.Map"), Look::kItemSize, Look::kAccent);
    AddFact(body, 200, LOBBY("Pop.Mode"), Look::kBodySize, Look::kBright);
    AddFact(body, 234, LOBBY("Pop.Details"), Look::kHintSize, Look::kMuted);
    AddFact(body, 282, LOBBY("Pop.Status"), Look::kHintSize, Look::kAccent);

    std::vector<GUIWidget *> lines;
    f32 y = kMenuTop;
    const auto add = [&](const MenuItem &item) -> Button &
    {
        Button &line = AddButton(body, MakePlace(Look::kMargin - 30, y, 440, Look::kRowHeight), item);
        lines.push_back(&line);
        y += Look::kRowHeight;
        return line;
    };
    AddChoice(add({.mKey = "Lobby.Ready", .mCommand = LOBBY("ToggleReady")}), LOBBY("Pop.Ready"));
    if (hasTeams)
    {
        add({.mKey = "Lobby.ChangeTeam", .mCommand = LOBBY("ChangeTeam")});
    }
    add({.mKey = "Lobby.Invite", .mCommand = LOBBY("OpenInvitePage")});
    add({.mKey = "Lobby.Vote", .mPage = MatchNames::kVotePage});
    // Guests see only the last of these three, in place of the first.
    const auto addForHost = [&](const MenuItem &item, bool isHost)
    { ShowWhenAnswered(add(item), LOBBY("IsHost"), nullptr, isHost ? "1" : "0"); };
    addForHost({.mKey = "Lobby.Settings", .mCommand = LOBBY("OpenSettings")}, true);
    addForHost({.mKey = "Lobby.Leave", .mCommand = LOBBY("OnBackKeypress"), .mIsBack = true}, true);
    y -= 2 * Look::kRowHeight;
    addForHost({.mKey = "Lobby.LeaveHost", .mCommand = LOBBY("OnBackKeypress"), .mIsBack = true}, false);
    AddChat(page, lines);
    PreferFocus(*lines.front());
    return lines;
}

/// Lets players move right from the menu to the lists, one after the other, and down from there to the chat.
static void LinkLists(const std::vector<GUIWidget *> &menu, std::initializer_list<ListBox *> lists)
{
    const u32 belowMenu = menu.back()->mNeighbours[GUIWidget::Down];
    GUIWidget &chat = *AsWidget(menu.front()->GetRootPage()->FindChildById(belowMenu));
    chat.mNeighbours[GUIWidget::Up] = (*lists.begin())->GetId();
    GUIWidget *left = menu.front();
    for (ListBox *list : lists)
    {
        list->mNeighbours[GUIWidget::Down] = chat.GetId();
        list->mNeighbours[GUIWidget::Left] = left->GetId();
        left->mNeighbours[GUIWidget::Right] = list->GetId();
        left = list;
    }
    for (GUIWidget *line : menu)
    {
        line->mNeighbours[GUIWidget::Right] = (*lists.begin())->GetId();
    }
}

/// The countdown covers everything while it runs.
static void AddCountdown(GUIObject &parent)
{
    constexpr f32 y = 622;
    Group &countdown = AddObject<Group>(parent, MakePlace(kListLeft, y, kListWidth, 60));
    ShowWhenAnswered(countdown, LOBBY("IsMatchLaunching"), nullptr, "1");
    AddText(
        countdown, MakePlace(0, 0, kListWidth - 90, 60), "Lobby.Countdown", Look::kItemSize, Look::kBright, kTextRight);
    FillFrom(AddText(countdown, MakePlace(kListWidth - 80, 0, 80, 60), nullptr, 1.5f, Look::kAccent, kTextCentre),
             LOBBY("PopulateCountdownTime"));
}

static void AddInvitePage(DataSet &data)
{
#define INVITE(name) "Frontend.Invite." name
    constexpr f32 kRows = 12, kWidth = 720;
    PageBuilder page(Names::kInvitePage);
    page.ShowBackdrop();
    page.AllowGoingBack();
    SetBindingName(page.GetPage().mInitCommand, INVITE("Init"));
    SetBindingName(page.GetPage().mUpdateCommand, INVITE("Update"));
    Group &body = page.GetBody();
    AddHeading(body, "Lobby.Invite", kHeadingLine);
    ListBox &list =
        AddList(body,
                {.mName = "List",
                 .mPlace = MakePlace(Look::kMargin, 180, kWidth, kRow * kRows),
                 .mCapacity = 64,
                 .mRowHeight = kRow,
                 .mChoose = INVITE("Invite")},
                {{.mCommand = INVITE("IsFriend"), .mWidth = 36, .mSign = Look::kTowerTexture, .mColour = Look::kAccent},
                 {.mCommand = INVITE("Name"), .mWidth = 380, .mColour = Look::kBright},
                 {.mCommand = INVITE("State"), .mTextFlags = kTextRight}});
    list.mListFlags |= ListBox::RefreshesAlways;
    PreferFocus(list);
    ShowWhenAnswered(AddText(body,
                             MakePlace(Look::kMargin + 20, 260, kWidth - 40, 80),
                             "Invite.Nobody",
                             Look::kBodySize,
                             Look::kMuted,
                             kTextCentre),
                     INVITE("IsEmpty"),
                     nullptr,
                     "1");
    page.AddHints(true, {}, "Lobby.Invite.Hint");
    page.Write(data, Names::kFrontEndPagesFile);
#undef INVITE
}

static void AddLobbyPage(DataSet &data)
{
    constexpr f32 kRows = 6;
    PageBuilder page(Names::kLobbyPage);
    const auto menu = BeginLobbyPage(page, false);
    Group &body = page.GetBody();
    ListBox &list = AddList(
        body,
        {.mName = "Players",
         .mPlace = MakePlace(kListLeft, kListTop, kListWidth, kRow * kRows),
         .mCapacity = 12,
         .mRowHeight = kRow,
         .mChoose = LOBBY("Cmd.TogglePlayerMute")},
        {{.mCommand = LOBBY("Vis.PlayerReady"), .mWidth = 36, .mSign = Look::kDiamondTexture, .mColour = Look::kAccent},
         {.mCommand = LOBBY("Pop.PlayerOrFree"), .mWidth = 300, .mHeading = "Lobby.Players", .mColour = Look::kBright},
         {.mCommand = LOBBY("Pop.PlayerState"), .mWidth = 180},
         {.mCommand = LOBBY("Pop.PlayerPing"), .mTextFlags = kTextRight}});
    list.mListFlags |= ListBox::RefreshesAlways;
    SetBindingName(list.mSelectedTemplateCommand, "FrontEnd.PlayerList.GetSelectedEntry");
    LinkLists(menu, {&list});
    AddCountdown(body);
    page.AddHints(false);
    page.Write(data, Names::kFrontEndPagesFile);
}

static void AddTeamLobbyPage(DataSet &data)
{
    constexpr f32 kRows = 6, kGap = 44, kWidth = (kListWidth - kGap) / 2;
    PageBuilder page(Names::kTeamLobbyPage);
    const auto menu = BeginLobbyPage(page, true);
    ListBox *lists[2];
    Group &body = page.GetBody();
    for (u32 team = 0; team < 2; ++team)
    {
        const f32 left = kListLeft + static_cast<f32>(team) * (kWidth + kGap);
        const std::string fromOne = LOBBY("Team") + std::to_string(team + 1);
        const std::string fromZero = "Team" + std::to_string(team);
        const std::string name = "Players" + std::to_string(team + 1);
        const std::string title = "Team." + std::to_string(team + 1);
        ListBox &list = AddList(body,
                                {.mName = name.c_str(),
                                 .mPlace = MakePlace(left, kListTop, kWidth, kRow * kRows),
                                 .mCapacity = 12,
                                 .mRowHeight = kRow,
                                 .mChoose = ("Network.Lobby.DoPlayerListAction" + fromZero).c_str()},
                                {{.mCommand = (fromOne + ".IsPlayerReady").c_str(),
                                  .mWidth = 32,
                                  .mSign = Look::kDiamondTexture,
                                  .mColour = Look::kAccent},
                                 {.mCommand = (fromOne + ".GetPlayerName").c_str(),
                                  .mWidth = 154,
                                  .mHeading = title.c_str(),
                                  .mColour = Look::kBright},
                                 {.mCommand = (fromOne + ".GetPlayerLatency").c_str(), .mTextFlags = kTextRight}});
        list.mListFlags |= ListBox::RefreshesAlways;
        AddPlayerSigns(list, 193, (fromOne + ".ShowSign").c_str());
        lists[team] = &list;
    }
    LinkLists(menu, {lists[0], lists[1]});
    AddCountdown(body);
    page.AddHints(false);
    page.Write(data, Names::kFrontEndPagesFile);
}
#undef LOBBY

void AddLobbyPages(DataSet &data)
{
    AddInvitePage(data);
    AddLobbyPage(data);
    AddTeamLobbyPage(data);
}
}
