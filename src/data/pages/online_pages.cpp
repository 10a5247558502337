// Multiplayer pages: finding a game and setting one up.

#include "data/pages/option_list.h"
#include "frontend/online/quick_match.h"
#include "gui/widgets/text_box.h"
#include "resources/data_names.h"

#include <utility>

namespace Kovra
{
static constexpr f32 kHeadingLine = 150;
static constexpr f32 kTop = 170;

/// The menu for missions or for matches.
static void AddNetworkMenuPage(DataSet &data, const char *name, const char *heading, const char *settingsPage,
                               const char *quickPage)
{
    PageBuilder page(name);
    page.ShowBackdrop();
    page.AllowGoingBack();
    SetBindingName(page.GetPage().mInitCommand, "FrontEnd.Multiplayer.OnInit");
    AddHeading(page.GetBody(), heading);
    AddMenu(page.GetBody(),
            {{.mKey = "Online.Quick", .mPage = quickPage},
             {.mKey = "Online.Find", .mPage = Names::kBrowserPage},
             {.mKey = "Online.Host", .mPage = settingsPage},
             {.mKey = "Options.Back", .mIsBack = true, .mGoesBack = true}});
    page.AddHints(true);
    page.Write(data, Names::kFrontEndPagesFile);
}

static void AddBrowserPage(DataSet &data)
{
#define BROWSE(name) "Frontend.Browse." name
    constexpr f32 kWidth = 1080, kFirstRow = 206, kRow = 34, kRows = 12;
    PageBuilder page(Names::kBrowserPage);
    page.ShowBackdrop();
    page.AllowGoingBack();
    SetBindingName(page.GetPage().mInitCommand, BROWSE("Init"));
    SetBindingName(page.GetPage().mUpdateCommand, BROWSE("Update"));
    SetBindingName(page.GetPage().mDeinitCommand, BROWSE("DeInit"));
    Group &body = page.GetBody();
    AddHeading(body, "Online.Find", 134);
    ListBox &list = AddList(
        body,
        {.mName = "List",
         .mPlace = MakePlace(Look::kMargin, kFirstRow, kWidth, kRow * kRows),
         .mCapacity = 512,
         .mRowHeight = kRow,
         .mChoose = BROWSE("ListJoinGame")},
        {{.mCommand = BROWSE("Vis.HasPassword"), .mWidth = 32, .mSign = Look::kLockTexture, .mColour = Look::kAccent},
         {.mCommand = BROWSE("Pop.Desc"),
          .mWidth = 316,
          .mHeading = "Browser.Name",
          .mSortCommand = BROWSE("SortServerName"),
          .mColour = Look::kBright},
         {.mCommand = BROWSE("Pop.GameType"),
          .mWidth = 236,
          .mHeading = "Browser.Mode",
          .mSortCommand = BROWSE("SortGametype")},
         {.mCommand = BROWSE("Pop.MapName"),
          .mWidth = 176,
          .mHeading = "Browser.Map",
          .mSortCommand = BROWSE("SortMap")},
         {.mCommand = BROWSE("Vis.NumPlayers"),
          .mWidth = 100,
          .mHeading = "Browser.Players",
          .mSortCommand = BROWSE("SortPlayers"),
          .mTextFlags = kTextCentre},
         {.mCommand = BROWSE("Vis.InProgress"),
          .mWidth = 110,
          .mHeading = "Browser.InGame",
          .mSortCommand = BROWSE("SortProgress"),
          .mSign = Look::kDiamondTexture},
         {.mCommand = BROWSE("Pop.PingActual"),
          .mHeading = "Browser.Ping",
          .mSortCommand = BROWSE("SortLatency"),
          .mTextFlags = kTextRight}});
    SetBindingName(list.mRefreshCommand, BROWSE("ServerListAllowUpdate"));
    // Marks the column by which the games are sorted, below its heading.
    constexpr std::pair<const char *, f32> kMarks[] = {
        {"0", 140}, {"1", 456}, {"2", 692}, {"3", 893}, {"4", 968}, {"5", 1128}};
    for (const auto &[column, x] : kMarks)
    {
        ShowWhen(AddImage(body, MakePlace(x, kFirstRow - 4, 36, 2), Look::kAccent), BROWSE("SortColumn"), column);
    }
    list.mSelectionSource.SetBindingName(BROWSE("SelectedGame"));
    list.mSelectionTarget.SetBindingName(BROWSE("SelectedGame"));
    PreferFocus(list);
    const Rect middle = MakePlace(Look::kMargin, kFirstRow + 3 * kRow, kWidth, 60);
    TextElement &empty = AddText(body, middle, nullptr, Look::kBodySize, Look::kMuted, kTextCentre);
    FillFrom(empty, BROWSE("Pop.NoResults"));
    ShowWhenAnswered(empty, BROWSE("NoResults"), nullptr, "1");
    TextElement &searching = AddText(body,
                                     MakePlace(Look::kMargin + kWidth - 400, 96, 400, 34),
                                     "Browser.Searching",
                                     Look::kBodySize,
                                     Look::kAccent,
                                     kTextRight);
    ShowWhenAnswered(searching, BROWSE("IsRefreshing"), nullptr, "1");
    Animate(searching, Look::kPulse);
    page.AddHints(true,
                  {{"Hint.Refresh", kInputX, BROWSE("Refresh")},
                   {"Hint.Filter", kInputY, BROWSE("OpenFilter")},
                   {"Hint.Sort", kInputStart, BROWSE("SortNextWay")}},
                  "Hint.Join");
    page.Write(data, Names::kFrontEndPagesFile);
#undef BROWSE
}

/// A list of rules to switch on and off. prefix: of the list's commands.
static void AddRuleList(PageBuilder &page, u32 capacity, const char *group, const char *name, const char *value,
                        const char *next, const char *previous)
{
    constexpr f32 kRow = 34, kRows = 12, kWidth = 860;
    ListBox &list = AddList(page.GetBody(),
                            {.mName = "List",
                             .mPlace = MakePlace(Look::kMargin, 180, kWidth, kRow * kRows),
                             .mCapacity = capacity,
                             .mRowHeight = kRow,
                             .mChoose = next},
                            {{.mCommand = group, .mWidth = 190, .mColour = Look::kBright},
                             {.mCommand = name, .mWidth = 480},
                             {.mCommand = value, .mTextFlags = kTextRight, .mColour = Look::kBright}});
    list.mListFlags |= ListBox::RefreshesAlways;
    BindInput(list, kInputRight, next);
    BindInput(list, kInputLeft, previous);
    PreferFocus(list);
}

#define RULES(prefix)                                                                                                  \
    prefix ".Rules.Group", prefix ".Rules.Name", prefix ".Rules.Value", prefix ".Rules.Next", prefix ".Rules.Previous"

static void AddFilterPage(DataSet &data)
{
    PageBuilder page(Names::kBrowserFilterPage);
    page.ShowBackdrop();
    page.AllowGoingBack();
    SetBindingName(page.GetPage().mInitCommand, "Frontend.Lobby.FilterBeginEditing");
    SetBindingName(page.GetPage().mDeinitCommand, "Frontend.Lobby.FiltersAccept");
    AddHeading(page.GetBody(), "Browser.Filter", 140);
    AddRuleList(page, 40, RULES("Frontend.Lobby.Filter"));
    page.AddHints(true,
                  {{"Hint.Reset", kInputX, "Frontend.Lobby.FiltersReset"},
                   {"Hint.Undo", kInputY, "Frontend.Lobby.FiltersCancel"}},
                  "Hint.Change");
    page.Write(data, Names::kFrontEndPagesFile);
}

#define SERVER(name) "Frontend.ServerSettings." name

static void AddMatchRulesPage(DataSet &data)
{
    PageBuilder page(Names::kMatchRulesPage);
    page.ShowBackdrop();
    page.AllowGoingBack();
    AddHeading(page.GetBody(), "Host.Rules", 140);
    AddRuleList(page, 40, RULES("Frontend.ServerSettings"));
    page.AddHints(true, {}, "Hint.Change");
    page.Write(data, Names::kFrontEndPagesFile);
}

/// The same pages open a new lobby and change the game of an existing one.
static void ShowWhenInLobby(GUIObject &object, bool isInLobby)
{
    ShowWhenAnswered(object, SERVER("IsInLobby"), nullptr, isInLobby ? "1" : "0");
}

static void BeginSettingsPage(PageBuilder &page)
{
    page.ShowBackdrop();
    page.AllowGoingBack();
    SetBindingName(page.GetPage().mInitCommand, SERVER("Init"));
    SetBindingName(page.GetPage().mUpdateCommand, SERVER("Update"));
    SetBindingName(page.GetPage().mDeinitCommand, SERVER("DeInit"));
    ShowWhenInLobby(AddHeading(page.GetBody(), "Online.Host", kHeadingLine), false);
    ShowWhenInLobby(AddHeading(page.GetBody(), "Lobby.Settings", kHeadingLine), true);
}

static ListBox &AddChoice(OptionList &list, u32 count, const char *key, const char *command, const char *variable)
{
    ListBox &choice = list.AddChoiceOf(count, key, command);
    choice.mSelectionSource.SetBindingName(variable);
    choice.mSelectionTarget.SetBindingName(variable);
    return choice;
}

/// The password can't be changed once the lobby is open.
static void EndSettingsPage(DataSet &data, PageBuilder &page, OptionList &list)
{
    ShowWhenInLobby(list.AddTextLine("Host.Password", SERVER("LobbyPassword"), 31, true), false);
    ShowWhenInLobby(list.AddOtherAction({.mKey = "Host.Done", .mIsBack = true, .mGoesBack = true}), true);
    Button &create = list.AddAction({.mKey = "Host.Create", .mCommand = SERVER("Create")});
    create.mButtonFlags = 0;
    ShowWhenInLobby(create, false);
    list.Link();
    page.AddHints(true);
    page.Write(data, Names::kFrontEndPagesFile);
}

static void AddMissionSettingsPage(DataSet &data)
{
    PageBuilder page(Names::kCoopSettingsPage);
    BeginSettingsPage(page);
    OptionList list(page.GetBody(), kTop);
    AddChoice(list, 5, "Host.Map", SERVER("PopulateMapList"), SERVER("MapIndex"));
    AddChoice(list, 4, "Host.Difficulty", SERVER("PopulateDifficultyList"), SERVER("CurrentDifficultyIndex"));
    AddChoice(list, 5, "Host.MoreEnemies", SERVER("PopulateSimulatePlayerList"), SERVER("CurrentSimulatePlayerIndex"));
    list.AddSwitch("Host.BulletCam", SERVER("BulletCam"));
    list.AddLevel("Host.Players", SERVER("MaxPlayers"), SERVER("Pop.Players"));
    list.AddTextLine("Host.Name", SERVER("LobbyName"), 40);
    EndSettingsPage(data, page, list);
}

static void AddMatchSettingsPage(DataSet &data)
{
    PageBuilder page(Names::kMatchSettingsPage);
    BeginSettingsPage(page);
    OptionList list(page.GetBody(), kTop);
    AddChoice(list, 10, "Host.Mode", SERVER("PopulateGameTypeList"), SERVER("GameTypeIndex"));
    AddChoice(list, 8, "Host.Map", SERVER("PopulateMapList"), SERVER("MapIndex"));
    list.AddLevel("Host.Players", SERVER("MaxPlayers"), SERVER("Pop.Players"));
    list.AddLevel("Host.Time", SERVER("TimeLimitMins"), SERVER("Pop.TimeLimit"));
    list.AddLevel("Host.Score", SERVER("ScoreLimit"), SERVER("Pop.ScoreLimit"));
    list.AddLevel("Host.Respawn", SERVER("RespawnTimeSecs"), SERVER("Pop.RespawnTime"));
    list.AddTextLine("Host.Name", SERVER("LobbyName"), 40);
    AddImage(page.GetBody(), MakePlace(776, 340, 420, 130), Look::kPanel);
    FillFrom(AddText(page.GetBody(), MakePlace(796, 350, 380, 110), nullptr, 0.66f, Look::kBright),
             SERVER("Pop.ModeNote"));
    list.AddAction({.mKey = "Host.Rules", .mPage = Names::kMatchRulesPage});
    EndSettingsPage(data, page, list);
}
#undef SERVER

#define QUICK(name) "Frontend.QuickMatch." name

/// Players who take any game only have to press the first button.
static void AddQuickPage(DataSet &data, const char *name, bool isMatch)
{
    PageBuilder page(name);
    page.ShowBackdrop();
    page.AllowGoingBack();
    SetBindingName(page.GetPage().mInitCommand, QUICK("OnInit"));
    SetBindingName(page.GetPage().mUpdateCommand, QUICK("OnUpdate"));
    SetBindingName(page.GetPage().mDeinitCommand, QUICK("OnDeInit"));
    AddHeading(page.GetBody(), "Online.Quick", kHeadingLine);
    OptionList list(page.GetBody(), kTop);
    Button &begin = list.AddAction({.mKey = "Quick.Begin", .mCommand = "Frontend.Browse.FindQuickmatch"});
    begin.mButtonFlags = 0;
    if (isMatch)
    {
        AddChoice(list, 8, "Host.Mode", QUICK("PopulateGameTypeFilterName"), QUICK("GameTypeIndex"));
    }
    ListBox &map = AddChoice(list, 9, "Host.Map", QUICK("PopulateMapFilterName"), QUICK("MapIndex"));
    ShowWhenAnswered(map, QUICK("HasMode"), nullptr, "1");
    list.Link();
    page.AddHints(true);
    page.Write(data, Names::kFrontEndPagesFile);
}
#undef QUICK

void AddOnlinePages(DataSet &data)
{
    AddNetworkMenuPage(data, Names::kCoopMenuPage, "Main.Together", Names::kCoopSettingsPage, kQuickMissionPage);
    AddNetworkMenuPage(data, Names::kMatchMenuPage, "Main.Versus", Names::kMatchSettingsPage, kQuickMatchPage);
    AddQuickPage(data, kQuickMissionPage, false);
    AddQuickPage(data, kQuickMatchPage, true);
    AddBrowserPage(data);
    AddFilterPage(data);
    AddMissionSettingsPage(data);
    AddMatchSettingsPage(data);
    AddMatchRulesPage(data);
}
}
