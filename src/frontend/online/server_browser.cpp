#include "frontend/online/server_browser.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/name_hash.h"
#include "core/text/wide_text.h"
#include "core/time/frame_timer.h"
#include "frontend/online/browser_filter.h"
#include "frontend/online/lobby_boxes.h"
#include "frontend/online/network_menus.h"
#include "frontend/online/page_commands.h"
#include "frontend/online/server_settings.h"
#include "gui/core/open_pages.h"
#include "gui/core/page_registry.h"
#include "gui/widgets/list_box.h"
#include "net/lobby/lobby.h"
#include "net/service/online_layer.h"
#include "resources/data_names.h"
#include "resources/levels/level_catalogue.h"

#include <algorithm>

namespace Kovra
{
namespace
{
enum class SortColumn : u32
{
    Name,
    Mode,
    Map,
    Players,
    Progress,
    Ping,
};
constexpr u32 kColumnCount = 6;
constexpr u32 kPingBars = 5;
constexpr u32 kListInterval = 150; // milliseconds, the shortest time between updates of the list
constexpr u16 kNoPing = 0xFFFF;    // not measured yet

struct Browser
{
    bool mIsOpen = false;
    bool mHasRefreshed = true; // the page searches once when it opens
    SortColumn mColumn = SortColumn::Ping;
    bool mIsAscending = true;
    i32 mShownColumn = 5;                      // console variable: the sorted column
    i32 mSelected = 0;                         // console variable: the selected row
    u32 mListedAt = 0;                         // milliseconds, when the rows were last updated
    u32 mSortedAt = 0;                         // milliseconds, when the games were last sorted
    u32 mResultCount = 0;                      // number of games when they were last sorted
    u32 mPingTimes[SearchResults::kMost] = {}; // milliseconds, when the bars of a row began to fill; 0: not yet
};
Browser sBrowser;
}

static bool IsSearching()
{
    const SearchState state = GetLobby().GetSearchState();
    return state == SearchState::Listing || state == SearchState::Measuring;
}

/// Returns null in a lobby and behind the last row.
static const PlayerSlot *FindGame(i32 row)
{
    return row >= 0 && GetLobby().GetState() == LobbyState::Idle
               ? GetLobby().GetSearchResults().GetPlayerSlot(static_cast<u32>(row))
               : nullptr;
}

static GameMode GetMode(const PlayerSlot &game)
{
    return static_cast<GameMode>(std::min(GetGameSettings(game).mGameMode, static_cast<u32>(GameMode::Unknown)));
}

static bool IsInProgress(const PlayerSlot &game)
{
    return GetGameSettings(game).mSwitches & LobbySettingsBlock::IsInProgress;
}

/// Returns the name that the host gave the game, or else the host's own.
static const char16_t *GetGameName(const PlayerSlot &game)
{
    return game.mDescription[0] ? game.mDescription : game.mName;
}

/// Returns null if this machine doesn't have the map.
static const char16_t *GetMapName(const PlayerSlot &game)
{
    const LevelEntry *entry = FindMap(GetGameSettings(game).mLevel, GetMode(game));
    return entry ? GetLevelDisplayName(*entry) : nullptr;
}

// Sorting

static i32 CompareMaps(const PlayerSlot &first, const PlayerSlot &second)
{
    const char16_t *firstName = GetMapName(first);
    const char16_t *secondName = GetMapName(second);
    // Unknown maps count as equal, or the order would contradict itself.
    return firstName && secondName ? CompareWideNoCase(firstName, secondName)
                                   : (firstName ? 0 : 1) - (secondName ? 0 : 1);
}

static i32 CompareGames(const PlayerSlot &first, const PlayerSlot &second)
{
    switch (sBrowser.mColumn)
    {
    case SortColumn::Name:
        return CompareWideNoCase(GetGameName(first), GetGameName(second));
    case SortColumn::Mode:
        return static_cast<i32>(GetMode(first)) - static_cast<i32>(GetMode(second));
    case SortColumn::Map:
        return CompareMaps(first, second);
    case SortColumn::Players:
        return static_cast<i32>(first.mAdvert.mMembers) - static_cast<i32>(second.mAdvert.mMembers);
    case SortColumn::Progress:
        return IsInProgress(first) - IsInProgress(second);
    case SortColumn::Ping:
        return first.mPing - second.mPing; // games without a ping come last
    }
    return 0;
}

static void SelectRow(i32 row)
{
    sBrowser.mSelected = row;
    if (ListBox *list = AsListBox(FindGUIWidget(HashNameContinue(HashName(Names::kBrowserPage), ".List"))))
    {
        list->SetListBoxSelection(row);
    }
}

/// Keeps the selection on the same game. The first row counts as not selected by the player.
static void SortGames()
{
    SearchResults &results = GetLobby().GetSearchResults();
    const PlayerSlot *chosen = sBrowser.mSelected > 0 ? FindGame(sBrowser.mSelected) : nullptr;
    results.Sort([](const PlayerSlot &first, const PlayerSlot &second)
                 { return sBrowser.mIsAscending ? CompareGames(first, second) < 0 : CompareGames(second, first) < 0; });
    sBrowser.mResultCount = results.GetCount();
    sBrowser.mSortedAt = gFrameTimer.mMilliseconds;
    sBrowser.mListedAt = 0; // update the rows at once
    for (u32 row = 0; chosen && row < results.GetCount(); ++row)
    {
        if (results.GetPlayerSlot(row) == chosen)
        {
            SelectRow(static_cast<i32>(row));
            return;
        }
    }
}

/// Choosing the same column again reverses the order.
static void SortBy(SortColumn column)
{
    sBrowser.mIsAscending = column != sBrowser.mColumn || !sBrowser.mIsAscending;
    sBrowser.mColumn = column;
    sBrowser.mShownColumn = static_cast<i32>(column);
    SortGames();
}

template <SortColumn kColumn>
static bool SortCommand()
{
    SortBy(kColumn);
    return true;
}

/// For players without a mouse: steps through the columns, each in both directions.
static void SortNextWay()
{
    const bool isNextColumn = !sBrowser.mIsAscending;
    SortBy(isNextColumn ? static_cast<SortColumn>((static_cast<u32>(sBrowser.mColumn) + 1) % kColumnCount)
                        : sBrowser.mColumn);
}

// Actions of the page

static void Refresh()
{
    if (!sBrowser.mIsOpen || GetLobby().GetState() != LobbyState::Idle || IsSearching())
    {
        return;
    }
    std::ranges::fill(sBrowser.mPingTimes, 0u);
    SelectRow(0);
    GetLobby().SetSearchFilter(PassesBrowserFilter);
    constexpr u32 kModeAttribute = 1;
    constexpr i32 kFirstMatch = static_cast<i32>(kFirstMatchMode);
    const SearchFilter filter = IsAdversarialMenuActive()
                                    ? SearchFilter{kModeAttribute, SearchFilter::Comparison::AtLeast, kFirstMatch}
                                    : SearchFilter{kModeAttribute, SearchFilter::Comparison::AtMost, kFirstMatch - 1};
    GetLobby().BeginListRefresh({&filter, 1});
}

static void OpenBrowser()
{
    sBrowser = {};
    sBrowser.mIsOpen = true;
    sBrowser.mHasRefreshed = GetLobby().GetState() != LobbyState::Idle;
    SortGames();
}

static void UpdateBrowser()
{
    KeepOneKindOfServer();
    if (sBrowser.mIsOpen && !sBrowser.mHasRefreshed)
    {
        Refresh();
        sBrowser.mHasRefreshed = true;
    }
    // Sorts again while games arrive and their pings are measured.
    const bool isTime = gFrameTimer.mMilliseconds - sBrowser.mSortedAt > kListInterval;
    if (GetLobby().GetSearchResults().GetCount() != sBrowser.mResultCount || (IsSearching() && isTime))
    {
        SortGames();
    }
}

static void CloseBrowser()
{
    sBrowser.mIsOpen = false;
    GetLobby().CancelSearch();
}

static void JoinSelected()
{
    if (const PlayerSlot *game = FindGame(sBrowser.mSelected))
    {
        JoinGame(static_cast<u32>(sBrowser.mSelected), game->mAdvert.mHasPassword);
    }
}

static bool JoinRow(i32 row, bool noArgument)
{
    const PlayerSlot *game = noArgument ? nullptr : FindGame(row);
    if (game)
    {
        JoinGame(static_cast<u32>(row), game->mAdvert.mHasPassword);
    }
    return game != nullptr;
}

// Contents of a row

using Game = const PlayerSlot &;

/// Returns false if the row has no game.
template <auto kPrint>
static bool ForRow(i32 row, bool noArgument)
{
    const PlayerSlot *game = noArgument ? nullptr : FindGame(row);
    return game && kPrint(*game);
}

template <auto kPrint>
static bool ForSelected()
{
    const PlayerSlot *game = FindGame(sBrowser.mSelected);
    return game ? kPrint(*game) : false;
}

static bool PrintName(Game game)
{
    return ConsolePrintLine(GetGameName(game));
}

static bool PrintMap(Game game)
{
    const char16_t *name = GetMapName(game);
    return ConsolePrintLine(name ? name : u"");
}

static bool PrintMode(Game game)
{
    return ConsolePrintLine(GetGameTypeName(GetMode(game)));
}

static bool PrintPlayers(Game game)
{
    return ConsolePrint(u"%d/%d", static_cast<i32>(game.mAdvert.mMembers), static_cast<i32>(game.mAdvert.mCapacity));
}

template <LobbySettingsBlock::Switch kSwitch, bool kWanted = true>
static bool PrintSwitch(Game game)
{
    return PrintAnswer(((GetGameSettings(game).mSwitches & kSwitch) != 0) == kWanted);
}

static bool PrintHasPassword(Game game)
{
    return PrintAnswer(game.mAdvert.mHasPassword);
}

static bool PrintHasTimeLimit(Game game)
{
    return PrintAnswer(GetGameSettings(game).mTimeLimit != 0);
}

static bool PrintTimeLimit(Game game)
{
    const i32 limit = GetGameSettings(game).mTimeLimit;
    return limit == 0 ? ConsolePrintLine(u"") : ConsolePrint(u"%d", limit);
}

static bool PrintIsSelected(i32 row, bool noArgument)
{
    return !noArgument && FindGame(row) && PrintAnswer(row == sBrowser.mSelected);
}

// Connection quality. The bars light up one after the other. Until the ping is known, a single light moves through
// them.

static u32 GetBarsOfPing(i32 ping)
{
    constexpr i32 kLimits[] = {400, 150, 80, 40}; // milliseconds
    return 1 + static_cast<u32>(std::ranges::count_if(kLimits, [ping](i32 limit) { return ping < limit; }));
}

static bool IsBarLit(Game game, u32 row, u32 bar)
{
    constexpr u32 kStep = 200; // milliseconds
    const u32 now = gFrameTimer.mMilliseconds;
    u32 &start = sBrowser.mPingTimes[row];
    if (start == 0)
    {
        if (game.mPing != kNoPing && (0 - now / kStep) % kPingBars == 1)
        {
            start = now;
            return false;
        }
        return (bar - now / kStep) % kPingBars == 1;
    }
    return game.mPing != kNoPing && bar < GetBarsOfPing(game.mPing) && now - start > bar * kStep;
}

template <u32 kBar>
static bool PrintPingBar(i32 row, bool noArgument)
{
    const PlayerSlot *game = noArgument ? nullptr : FindGame(row);
    return game && PrintAnswer(IsBarLit(*game, static_cast<u32>(row), kBar));
}

static bool PrintPingRange(i32 row, bool)
{
    const PlayerSlot *game = FindGame(row);
    u32 bars = game ? kPingBars : 0;
    while (bars > 0 && !IsBarLit(*game, static_cast<u32>(row), bars - 1))
    {
        --bars;
    }
    return game && ConsolePrint(u"%f", static_cast<f32>(bars) / kPingBars);
}

static bool PrintPing(i32 row, bool)
{
    const PlayerSlot *game = FindGame(row);
    return game &&
           (game->mPing == kNoPing ? ConsolePrintLine(u" ") : ConsolePrint(u"%d", static_cast<i32>(game->mPing)));
}

/// Says why the list is empty.
static bool PrintNoResults()
{
    const bool hasDouble = IsSteamRunning() && GetOnlineNode().People().HasDouble();
    return PrintMenuText(hasDouble ? "Browser.Double" : "Browser.Empty");
}

/// Prints whether it is time to update the rows, which isn't necessary in each frame.
static bool PrintMayUpdate()
{
    const u32 now = gFrameTimer.mMilliseconds;
    const bool isTime = now - sBrowser.mListedAt > kListInterval;
    sBrowser.mListedAt = isTime ? now : sBrowser.mListedAt;
    return PrintAnswer(isTime);
}

static void RegisterRowNames()
{
#define BROWSE(name) u"Frontend.Browse." name
    using Block = LobbySettingsBlock;
    RegisterUnsignedCommand(BROWSE("ListJoinGame"), JoinRow);
    RegisterUnsignedCommand(BROWSE("Pop.Desc"), ForRow<PrintName>);
    RegisterUnsignedCommand(BROWSE("Pop.MapName"), ForRow<PrintMap>);
    RegisterUnsignedCommand(BROWSE("Pop.GameType"), ForRow<PrintMode>);
    RegisterUnsignedCommand(BROWSE("Vis.NumPlayers"), ForRow<PrintPlayers>);
    RegisterUnsignedCommand(BROWSE("Vis.InLobby"), ForRow<PrintSwitch<Block::IsInProgress, false>>);
    RegisterUnsignedCommand(BROWSE("Vis.InProgress"), ForRow<PrintSwitch<Block::IsInProgress>>);
    RegisterUnsignedCommand(BROWSE("Vis.PingA"), PrintPingBar<0>);
    RegisterUnsignedCommand(BROWSE("Vis.PingB"), PrintPingBar<1>);
    RegisterUnsignedCommand(BROWSE("Vis.PingC"), PrintPingBar<2>);
    RegisterUnsignedCommand(BROWSE("Vis.PingD"), PrintPingBar<3>);
    RegisterUnsignedCommand(BROWSE("Vis.PingE"), PrintPingBar<4>);
    RegisterUnsignedCommand(BROWSE("Pop.PingRange"), PrintPingRange, "Output the ping range from 0 to 1.")
        ->mNeedsArgument = true;
    RegisterUnsignedCommand(BROWSE("Pop.PingActual"), PrintPing, "Output the numeric value of the servers ping.")
        ->mNeedsArgument = true;
    RegisterUnsignedCommand(BROWSE("Vis.IsDedicated"), ForRow<PrintSwitch<Block::IsDedicated>>);
    RegisterUnsignedCommand(BROWSE("Vis.IsPeerToPeer"), ForRow<PrintSwitch<Block::IsDedicated, false>>);
    RegisterUnsignedCommand(BROWSE("Vis.HasPassword"), ForRow<PrintHasPassword>);
    RegisterUnsignedCommand(BROWSE("Vis.IsSelected"), PrintIsSelected);
    RegisterCommand(BROWSE("Vis.Selected.IsDedicated"), ForSelected<PrintSwitch<Block::IsDedicated>>);
    RegisterCommand(BROWSE("Vis.Selected.IsFriendlyFire"), ForSelected<PrintSwitch<Block::FriendlyFire>>);
    RegisterCommand(BROWSE("Vis.Selected.IsTimeLimit"), ForSelected<PrintHasTimeLimit>);
    RegisterCommand(BROWSE("Pop.Selected.TimeLimit"), ForSelected<PrintTimeLimit>);
    // The browser doesn't show score limits.
    RegisterCommand(BROWSE("Vis.Selected.IsScoreLimit"), ForSelected<[](Game) { return PrintAnswer(false); }>);
    RegisterCommand(BROWSE("Pop.Selected.ScoreLimit"), ForSelected<[](Game) { return ConsolePrintLine(u""); }>);
}

void RegisterServerBrowser()
{
    constexpr i32 kMostRows = 0x7FFFFFFF;
    sBrowser = {};
    RegisterBrowserFilter();
    RegisterRowNames();
    RegisterIntVariable(BROWSE("SelectedGame"), &sBrowser.mSelected, -kMostRows - 1, kMostRows);
    RegisterIntVariable(BROWSE("SortColumn"), &sBrowser.mShownColumn, 0, kColumnCount - 1)->mReadOnly = true;
    RegisterCommand(BROWSE("Init"), RunAction<OpenBrowser>);
    RegisterCommand(BROWSE("Update"), RunAction<UpdateBrowser>);
    RegisterCommand(BROWSE("DeInit"), RunAction<CloseBrowser>);
    RegisterCommand(BROWSE("Refresh"), RunAction<Refresh>);
    RegisterCommand(BROWSE("CanRefresh"), Answer<[] { return !IsSearching(); }>);
    RegisterCommand(
        BROWSE("DoListAction"),
        [] { return true; },
        "Show the page of the game's host, if the online service has pages of players.");
    RegisterCommand(BROWSE("CancelRefresh"), RunAction<[] { GetLobby().CancelSearch(); }>);
    RegisterCommand(BROWSE("IsRefreshing"), Answer<IsSearching>);
    RegisterCommand(BROWSE("NoResults"),
                    Answer<[] { return !IsSearching() && GetLobby().GetSearchResults().GetCount() == 0; }>);
    RegisterCommand(BROWSE("Pop.NoResults"), PrintNoResults);
    RegisterCommand(BROWSE("JoinLobby"), RunAction<JoinSelected>);
#define SORT_HELP(column)                                                                                              \
    "Set sorting search results by " column ". If already set then toggle ascending or descending sort."
    RegisterCommand(BROWSE("SortServerName"), SortCommand<SortColumn::Name>, SORT_HELP("server name"));
    RegisterCommand(BROWSE("SortGametype"), SortCommand<SortColumn::Mode>, SORT_HELP("gametype"));
    RegisterCommand(BROWSE("SortMap"), SortCommand<SortColumn::Map>, SORT_HELP("map"));
    RegisterCommand(BROWSE("SortPlayers"), SortCommand<SortColumn::Players>, SORT_HELP("player count"));
    RegisterCommand(BROWSE("SortProgress"), SortCommand<SortColumn::Progress>, SORT_HELP("in game/lobby"));
    RegisterCommand(BROWSE("SortLatency"), SortCommand<SortColumn::Ping>, SORT_HELP("latency"));
    RegisterCommand(BROWSE("SortNextWay"), RunAction<SortNextWay>);
    RegisterCommand(BROWSE("OpenFilter"), RunAction<[] { LeadToPage(HashName(Names::kBrowserFilterPage)); }>);
    RegisterCommand(BROWSE("ServerListAllowUpdate"), PrintMayUpdate);
#undef SORT_HELP
#undef BROWSE
}
}
