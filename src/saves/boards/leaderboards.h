#pragma once

// Boards that rank players by their score. Each player has one file with all their entries, signed with their key, in a
// folder that all players of this machine share, so nobody can change another player's scores. The boards are built
// from those files. Files of players on other machines come from lobbies (board_exchange.h).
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
inline constexpr u32 kMatchBoard = 0;     // all adversarial games
inline constexpr u32 kFirstSoloBoard = 1; // one for each mission
inline constexpr u32 kFirstCoopBoard = 6;
const BoardDesc &GetBoard(u32 board);

struct BoardEntry
{
    i32 mValues[BoardDesc::kMostColumns] = {};
};

struct BoardRow
{
    u64 mUser = 0; // 0: there is no such row
    const char16_t *mName = u"";
    u32 mRank = 0; // from 1 on, among all players
    BoardEntry mEntry;
};

/// Reads the files of all players and skips those not signed by the player they name.
void LoadBoards();

/// Rows are sorted by score, highest first.
u32 CountBoardRows(u32 board, bool onlyFriends);
BoardRow GetBoardRow(u32 board, bool onlyFriends, u32 place);
/// Returns -1 if the player isn't on the board.
i32 FindOwnPlace(u32 board, bool onlyFriends);

/// Returns null if the player has no entry.
const BoardEntry *GetOwnEntry(u32 board);
/// Replaces the player's previous entry.
void EnterScore(u32 board, const BoardEntry &entry);
/// Call after the player has chosen another name, to show it on the boards at once.
void UpdateNameOnBoards();

// The files, as exchanged with other machines

/// Returns false and leaves outFile empty if the user has no file.
bool ReadBoardFile(u64 user, DynamicArray<u8> &outFile);
/// Returns the id of the user whose key the file contains, without checking the signature. 0 if it is too short.
u64 GetBoardFileUser(Span<const u8> file);
/// Takes a file from another machine and keeps it if it is newer than the known one. Returns false unless the user has
/// signed it.
bool TakeBoardFile(u64 user, Span<const u8> file);

// Friends are the users whom the player has added as such. Players count as their own friends.
bool IsFriend(u64 user);
void SetFriend(u64 user, bool isFriend);
}
