#include "frontend/online/leaderboards_page.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/format.h"
#include "frontend/online/page_commands.h"
#include "frontend/screens/menu_camera.h"
#include "frontend/screens/result_statistics.h"
#include "gui/core/open_pages.h"
#include "play/game_settings.h"
#include "play/selected_level.h"
#include "play/server_mode.h"
#include "resources/levels/level_catalogue.h"
#include "saves/boards/leaderboards.h"
#include "saves/users/local_user.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace Kovra
{
namespace
{
constexpr u32 kPageRows = 25;

struct BoardView
{
    i32 mBoard = kFirstSoloBoard; // console variable
    bool mIsFriendsOnly = false;  // console variable
    bool mIsOwnMissing = false;   // the player looked for himself but isn't on the board
    i32 mSelection = 0;           // console variable: the selected row of the page
    bool mShowsDebug = false;     // console variable, for pages
    u32 mFirst = 0;               // first row of the board on the page
    u32 mCount = 0;               // rows on the board
    bool mIsRead = false;
    BoardRow mRows[kPageRows];
};
BoardView sView;
}

static u32 GetShownCount()
{
    return std::min(kPageRows, sView.mCount - std::min(sView.mFirst, sView.mCount));
}

static void ShowFrom(u32 first)
{
    const u32 board = static_cast<u32>(sView.mBoard);
    sView.mIsRead = true;
    sView.mCount = CountBoardRows(board, sView.mIsFriendsOnly);
    sView.mFirst = sView.mCount > 0 ? std::min(first, sView.mCount - 1) : 0;
    for (u32 row = 0; row < GetShownCount(); ++row)
    {
        sView.mRows[row] = GetBoardRow(board, sView.mIsFriendsOnly, sView.mFirst + row);
    }
}

/// Scrolls to the player's own row, in the middle of the page.
static void ShowOwnPlace()
{
    const i32 own = FindOwnPlace(static_cast<u32>(sView.mBoard), sView.mIsFriendsOnly);
    sView.mIsOwnMissing = own < 0;
    ShowFrom(own > static_cast<i32>(kPageRows / 2) ? static_cast<u32>(own) - kPageRows / 2 : 0);
    sView.mSelection = own < 0 ? 0 : own - static_cast<i32>(sView.mFirst);
}

// The boards

static const LevelEntry *FindMission(u32 board)
{
    const bool isSolo = board < kFirstCoopBoard;
    return board < kFirstSoloBoard ? nullptr
                                   : GetListedLevel(board - (isSolo ? kFirstSoloBoard : kFirstCoopBoard),
                                                    isSolo ? LevelList::Solo : LevelList::Campaign);
}

/// Returns whether to list the board: only for missions that exist. Co-op and match boards also need an entry.
static bool IsOffered(u32 board)
{
    const bool isSolo = board >= kFirstSoloBoard && board < kFirstCoopBoard;
    return (board == kMatchBoard || FindMission(board)) && (isSolo || CountBoardRows(board, false) > 0);
}

static void SelectBoard(i32 board)
{
    if (board >= 0 && board < static_cast<i32>(kBoardCount))
    {
        sView.mBoard = board;
        ShowOwnPlace();
    }
}

/// Selects the next board in the list, wrapping around at the ends.
template <i32 kStep>
static void ToggleBoard()
{
    constexpr i32 kCount = kBoardCount;
    i32 board = sView.mBoard;
    for (i32 left = kCount; left > 0; --left)
    {
        board = (board + kStep + kCount) % kCount;
        if (IsOffered(static_cast<u32>(board)))
        {
            break;
        }
    }
    SelectBoard(board);
}

// Actions of the page

static void OpenBoards()
{
    LoadBoards();
    if (!IsOffered(static_cast<u32>(sView.mBoard)))
    {
        ToggleBoard<1>();
    }
    ShowOwnPlace();
}

static void ToggleFriends()
{
    sView.mIsFriendsOnly = !sView.mIsFriendsOnly;
    ShowOwnPlace();
}

static void PageDown()
{
    if (sView.mFirst + GetShownCount() < sView.mCount)
    {
        ShowFrom(sView.mFirst + kPageRows);
    }
}

static void PageUp()
{
    ShowFrom(sView.mFirst > kPageRows ? sView.mFirst - kPageRows : 0);
}

/// Shows the next rows and starts again after the last, so that one key is enough.
static void TurnPage()
{
    const u32 before = sView.mFirst;
    PageDown();
    if (sView.mFirst == before)
    {
        ShowFrom(0);
    }
    sView.mSelection = 0;
}

static void GoToTop()
{
    ShowFrom(0);
}

/// Adds the player of a row to the friends, or removes him.
static bool ChangeFriend(i32 row, bool noArgument)
{
    if (!noArgument && row >= 0 && row < static_cast<i32>(GetShownCount()))
    {
        const u64 user = sView.mRows[row].mUser;
        SetFriend(user, !IsFriend(user));
        ShowFrom(sView.mFirst);
    }
    return true;
}

// Console commands for the page

template <class Get, Get kGet>
static bool PrintNumber()
{
    return ConsolePrint(u"%d", static_cast<i32>(kGet()));
}

static bool IsReading()
{
    return !sView.mIsRead;
}

static bool IsOnFirstPage()
{
    return sView.mFirst == 0;
}
static bool IsOnLastPage()
{
    return sView.mFirst + GetShownCount() >= sView.mCount;
}
static bool IsOwnMissing()
{
    return sView.mIsOwnMissing;
}
static u32 GetEntryCount()
{
    return sView.mCount;
}

template <bool (*Print)(const BoardRow &)>
static bool ForRow(i32 row, bool noArgument)
{
    return noArgument || (row >= 0 && row < static_cast<i32>(GetShownCount()) && Print(sView.mRows[row]));
}

static bool PrintRank(const BoardRow &row)
{
    return ConsolePrint(u"%u", row.mRank);
}

static bool PrintName(const BoardRow &row)
{
    return ConsolePrintLine(row.mName);
}

static bool PrintIsOwn(const BoardRow &row)
{
    return ConsolePrint(u"%d", row.mUser == GetUserId());
}

static bool PrintIsFriend(const BoardRow &row)
{
    return ConsolePrint(u"%d", row.mUser != GetUserId() && IsFriend(row.mUser));
}

static bool PrintValue(const BoardRow &row, u32 column)
{
    const BoardDesc &board = GetBoard(static_cast<u32>(sView.mBoard));
    const bool hasMore = column < board.mColumnCount && row.mEntry.mValues[board.mColumnCount - 1] == 1;
    if (column != 0 && !hasMore) // the entry has only a score
    {
        return ConsolePrintLine(u"0");
    }
    const i32 value = row.mEntry.mValues[column];
    const u32 statistic = board.mStatistics[column];
    const bool isTime = statistic == 1023 || statistic == 1026 || statistic == 1028;
    return isTime ? ConsolePrint(u"%02d:%02d:%02d", value / 3600, value / 60 % 60, value % 60)
                  : ConsolePrint(u"%d", value);
}

template <u32 kColumn>
static bool PrintColumn(const BoardRow &row)
{
    return PrintValue(row, kColumn);
}

/// Finds the column first: it differs between boards.
template <u32 kStatistic>
static bool PrintStatistic(const BoardRow &row)
{
    const BoardDesc &board = GetBoard(static_cast<u32>(sView.mBoard));
    const u16 *const end = board.mStatistics + board.mColumnCount;
    return PrintValue(row, static_cast<u32>(std::find(board.mStatistics, end, kStatistic) - board.mStatistics));
}

static bool PrintStatName(i32 column, bool noArgument)
{
    const BoardDesc &board = GetBoard(static_cast<u32>(sView.mBoard));
    if (noArgument || column < 0 || column >= static_cast<i32>(board.mColumnCount))
    {
        return noArgument;
    }
    const char16_t *name = GetStatName(board.mStatistics[column]);
    return name ? ConsolePrintLine(name) : ConsolePrint(u"Stat %d (ID: %d)", column, i32(board.mStatistics[column]));
}

/// Prints for example "Last Light, alone".
static bool PrintTitle(i32 board, bool noArgument)
{
    if (!noArgument && board == static_cast<i32>(kMatchBoard))
    {
        return PrintMenuText("Boards.Matches");
    }
    const LevelEntry *mission = noArgument ? nullptr : FindMission(static_cast<u32>(board));
    const char *key = board < static_cast<i32>(kFirstCoopBoard) ? "Boards.Alone" : "Boards.Together";
    const char16_t *name = mission ? GetLevelDisplayName(*mission) : nullptr;
    return noArgument || (mission && ConsolePrint(u"%s, %s", name ? name : u"", GetMenuText(key)));
}

static bool SelectBoardByNumber(i32 board, bool noArgument)
{
    if (!noArgument)
    {
        SelectBoard(board);
    }
    return true;
}

/// Prints whether the number is that of the selected board or row.
template <i32 BoardView::*kValue, bool kIsIt>
static bool PrintIsValue(i32 number, bool noArgument)
{
    return noArgument || ConsolePrint(u"%d", (sView.*kValue == number) == kIsIt);
}

template <u32... kColumns>
static void RegisterColumns(std::integer_sequence<u32, kColumns...>)
{
    char16_t name[64];
    ((FormatWideString(name, std::size(name), u"Network.Leaderboards.Col%u", kColumns),
      RegisterUnsignedCommand(name, ForRow<PrintColumn<kColumns>>)),
     ...);
}

void RegisterLeaderboardCommands()
{
#define BOARDS(name) u"Network.Leaderboards." name
#define PAGE(name) u"FrontEnd.Leaderboards." name
    sView = {};
    constexpr i32 kMost = 0x7FFFFFFF;
    RegisterIntVariable(BOARDS("Current"), &sView.mBoard, 0, kBoardCount - 1)->mReadOnly = true;
    RegisterBoolVariable(BOARDS("FriendsOnly"), &sView.mIsFriendsOnly)->mReadOnly = true;
    RegisterIntVariable(PAGE("Row"), &sView.mSelection, 0, kMost);
    RegisterCommand(BOARDS("Init"), RunAction<OpenBoards>);
    RegisterCommand(BOARDS("NumEntries"), PrintNumber<decltype(&GetEntryCount), GetEntryCount>);
    RegisterCommand(BOARDS("IsDataPending"), PrintNumber<decltype(&IsReading), IsReading>);
    RegisterIntCommand(BOARDS("SetCurrent"), SelectBoardByNumber);
    RegisterCommand(BOARDS("ToggleFriendsOnly"), RunAction<ToggleFriends>);
    RegisterCommand(BOARDS("PageUp"), RunAction<PageUp>);
    RegisterCommand(BOARDS("PageDown"), RunAction<PageDown>);
    RegisterCommand(BOARDS("IsOnFirstPage"), PrintNumber<decltype(&IsOnFirstPage), IsOnFirstPage>);
    RegisterCommand(BOARDS("IsOnLastPage"), PrintNumber<decltype(&IsOnLastPage), IsOnLastPage>);
    RegisterCommand(BOARDS("GotoTop"), RunAction<GoToTop>);
    RegisterCommand(BOARDS("FindLoggedInUser"), RunAction<ShowOwnPlace>);
    RegisterCommand(BOARDS("LoggedInUserNotFound"), PrintNumber<decltype(&IsOwnMissing), IsOwnMissing>);
    RegisterUnsignedCommand(BOARDS("Rank"), ForRow<PrintRank>);
    RegisterUnsignedCommand(BOARDS("Name"), ForRow<PrintName>);
    RegisterUnsignedCommand(BOARDS("LoggedInUserVis"), ForRow<PrintIsOwn>);
    RegisterUnsignedCommand(BOARDS("DoPlayerListAction"), ChangeFriend);
    RegisterColumns(std::make_integer_sequence<u32, 15>()); // pages may ask for more columns than boards have
    RegisterUnsignedCommand(PAGE("Kills"), ForRow<PrintStatistic<1004>>);
    RegisterUnsignedCommand(PAGE("BestShot"), ForRow<PrintStatistic<1012>>);
    RegisterUnsignedCommand(PAGE("FarthestKill"), ForRow<PrintStatistic<1014>>);
    RegisterUnsignedCommand(PAGE("Time"), ForRow<PrintStatistic<1023>>);
    RegisterCommand(u"FrontEnd.Main.OnLeaderboardsPressed", [] { return LeadToPage(HashName("Leaderboards")); });
    RegisterCommand(PAGE("OnBack"), RunAction<[] {
                        ActivateCutscene(gGameSettings.mIsCampaign ? "leaderboards-mainmenu"
                                                                   : "leaderboards-multiplayer");
                    }>);
    RegisterCommand(PAGE("ToggleLeaderboards"), RunAction<ToggleBoard<1>>);
    RegisterCommand(PAGE("ToggleLeaderboardsBack"), RunAction<ToggleBoard<-1>>);
    RegisterUnsignedCommand(PAGE("PopulateStatName"), PrintStatName);
    RegisterUnsignedCommand(PAGE("PopulateLeaderboardTitle"), PrintTitle);
    RegisterUnsignedCommand(PAGE("PopulateLeaderboardList"), PrintTitle);
    RegisterUnsignedCommand(PAGE("OnSelectLeaderboard"), SelectBoardByNumber);
    RegisterUnsignedCommand(PAGE("IsCurrentLeaderboardVis"), PrintIsValue<&BoardView::mBoard, true>);
    RegisterUnsignedCommand(PAGE("IsNotCurrentLeaderboardVis"), PrintIsValue<&BoardView::mBoard, false>);
    RegisterUnsignedCommand(PAGE("IsPlayerSelectedVis"), PrintIsValue<&BoardView::mSelection, true>);
    RegisterUnsignedCommand(PAGE("IsPlayerNotSelectedVis"), PrintIsValue<&BoardView::mSelection, false>);
    RegisterUnsignedCommand(PAGE("IsFriend"), ForRow<PrintIsFriend>);
    RegisterCommand(PAGE("Title"), [] { return PrintTitle(sView.mBoard, false) || ConsolePrintLine(u""); });
    RegisterCommand(PAGE("Scope"),
                    [] { return PrintMenuText(sView.mIsFriendsOnly ? "Boards.Friends" : "Boards.All"); });
    RegisterCommand(PAGE("TurnPage"), RunAction<TurnPage>);
    RegisterBoolVariable(BOARDS("SinglePlayer.ShowDebug"), &sView.mShowsDebug);
#undef BOARDS
#undef PAGE
}

// Scores

static bool IsBestKept(u32 board, u32 statistic)
{
    return board == 0 ? statistic == 1010 || statistic == 1012 || statistic == 1014
                      : (statistic >= 1005 && statistic <= 1010) || (statistic >= 1012 && statistic <= 1022) ||
                            (statistic >= 1024 && statistic <= 1033) || (statistic == 1004 && !IsAdversarialGame());
}

static void EnterGame(u32 board)
{
    LoadBoards();
    const BoardEntry *old = GetOwnEntry(board);
    const BoardEntry before = old ? *old : BoardEntry();
    const BoardDesc &desc = GetBoard(board);
    BoardEntry entry;
    for (u32 column = 0; column + 1 < desc.mColumnCount; ++column)
    {
        const u32 statistic = desc.mStatistics[column];
        const i64 now = GetStatValue(statistic);
        const i64 then = before.mValues[column];
        const i64 value = IsBestKept(board, statistic) ? std::max(now, then) : now + then;
        entry.mValues[column] = static_cast<i32>(std::min<i64>(value, 0x7FFFFFFF));
    }
    entry.mValues[desc.mColumnCount - 1] = 1;
    EnterScore(board, entry);
}

void EnterGameOnBoards()
{
    if (IsDedicatedServer())
    {
        return; // nobody has played here
    }
    if (IsAdversarialGame())
    {
        EnterGame(kMatchBoard);
        return;
    }
    const bool isSolo = !IsMultiplayerGame();
    const i32 mission = FindLevelIndex(GetCurrentLevelName(), isSolo ? LevelList::Solo : LevelList::Campaign);
    if (mission >= 0 && !gGameSettings.mIsBenchmark)
    {
        EnterGame(static_cast<u32>(mission) + (isSolo ? kFirstSoloBoard : kFirstCoopBoard));
    }
}
}
