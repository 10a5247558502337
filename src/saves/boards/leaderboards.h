#pragma once

// Boards that rank players by their score. Each player has a file with all his entries, signed with his key, in a
// folder that all players of this machine share: nobody can change another's. What is listed is read from those files.
// Those of other machines come from lobbies (board_exchange.h).
//
//     LoadBoards();
//     for (u32 place = 0; place < CountBoardRows(board, onlyFriends); ++place)
//     {
//         const BoardRow row = GetBoardRow(board, onlyFriends, place);
//     }
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
template <class T>
class DynamicArray;

struct BoardDesc
{
    static constexpr u32 kMostColumns = 10;

    const char *mName;
    u32 mColumnCount;
    u16 mStatistics[kMostColumns]; // ids of GetStatValue; the first is the score. 0: the last column, always 1
};

inline constexpr u32 kBoardCount = 11;
inline constexpr u32 kMatchBoard = 0;     // of all games against others
inline constexpr u32 kFirstSoloBoard = 1; // one for each mission
inline constexpr u32 kFirstCoopBoard = 6;
const BoardDesc &GetBoard(u32 board);

struct BoardEntry
{
    i32 mValues[BoardDesc::kMostColumns] = {};
};

struct BoardRow
{
    u64 mUser = 0; // 0: there is none
    const char16_t *mName = u"";
    u32 mRank = 0; // from 1 on, among all
    BoardEntry mEntry;
};

/// Reads the files of all players. Those that aren't signed by whom they name are left out.
void LoadBoards();

/// The highest score first.
u32 CountBoardRows(u32 board, bool onlyFriends);
BoardRow GetBoardRow(u32 board, bool onlyFriends, u32 place);
/// -1: he isn't on the board.
i32 FindOwnPlace(u32 board, bool onlyFriends);

/// Null when the player has none.
const BoardEntry *GetOwnEntry(u32 board);
/// In place of the old one.
void EnterScore(u32 board, const BoardEntry &entry);
/// After the player has chosen another name: the boards show it at once.
void UpdateNameOnBoards();

// The files, for other machines

/// Nothing, and false, when he has none.
bool ReadBoardFile(u64 user, DynamicArray<u8> &outFile);
/// Who says that it's his. 0 for what can't be one.
u64 GetBoardFileUser(Span<const u8> file);
/// From another machine. It is kept when it is newer than what is known of him. False unless he has signed it.
bool TakeBoardFile(u64 user, Span<const u8> file);

// Whom the player has named his friends. One is one's own friend.
bool IsFriend(u64 user);
void SetFriend(u64 user, bool isFriend);
}
