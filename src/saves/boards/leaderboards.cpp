/*
 * Builds the boards in memory from one signed file per player. LoadBoards reads the files into
 * sBoards.mPlayers, SortBoards makes a ranking for each board, and the row functions walk those
 * rankings. EnterScore and UpdateNameOnBoards change the player's own record and sign and save it
 * again. TakeBoardFile only checks and stores a file from elsewhere, so its scores appear with the
 * next LoadBoards.
 */
#include "saves/boards/leaderboards.h"

#include "core/console/print.h"
#include "core/containers/dynamic_array.h"
#include "core/memory/aligned.h"
#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "platform/files/files.h"
#include "platform/files/folder_listing.h"
#include "platform/system/clock.h"
#include "platform/system/signatures.h"
#include "saves/profile/cloud_file.h"
#include "saves/users/local_user.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <iterator>
#include <vector>

namespace Kovra
{
// The position in this table is the board's number, which is also written into the files, so rows
// must keep their places: solo boards start at 1, coop boards at 6. The column count includes the
// closing 0.
static constexpr BoardDesc kBoards[kBoardCount] = {
    {"DRAVIK2_LB_GENERAL", 10, {1011, 1010, 1012, 1014, 1016, 1004, 1019, 1020, 1023, 0}},
    {"DRAVIK2_LB_CAMPAIGNSOLO_00", 8, {1010, 1012, 1013, 1004, 1014, 1016, 1023, 0}},
    {"DRAVIK2_LB_CAMPAIGNSOLO_01", 8, {1010, 1012, 1013, 1004, 1014, 1016, 1023, 0}},
    {"DRAVIK2_LB_CAMPAIGNSOLO_02", 8, {1010, 1012, 1013, 1004, 1014, 1016, 1023, 0}},
    {"DRAVIK2_LB_CAMPAIGNSOLO_03", 8, {1010, 1012, 1013, 1004, 1014, 1016, 1023, 0}},
    {"DRAVIK2_LB_CAMPAIGNSOLO_04", 8, {1010, 1012, 1013, 1004, 1014, 1016, 1023, 0}},
    {"DRAVIK2_LB_CAMPAIGNCOOP_00", 8, {1010, 1012, 1013, 1004, 1014, 1016, 1023, 0}},
    {"DRAVIK2_LB_CAMPAIGNCOOP_01", 8, {1010, 1012, 1013, 1004, 1014, 1016, 1023, 0}},
    {"DRAVIK2_LB_CAMPAIGNCOOP_02", 8, {1010, 1012, 1013, 1004, 1014, 1016, 1023, 0}},
    {"DRAVIK2_LB_CAMPAIGNCOOP_03", 8, {1010, 1012, 1013, 1004, 1014, 1016, 1023, 0}},
    {"DRAVIK2_LB_CAMPAIGNCOOP_04", 8, {1010, 1012, 1013, 1004, 1014, 1016, 1023, 0}},
};

static constexpr char kFriendsFile[] = "friends.cld";
static constexpr char kEnding[] = ".board";
static constexpr u32 kVersion = 2;
static constexpr u32 kFirstWithDate = 2;
// A file with entries on all 11 boards takes 4 + 8 + 66 + 4 + 11 * 44 = 566 bytes, plus the key
// and the signature.
static constexpr u32 kLargestFile = 1024; // a message to any lobby has room for it

namespace
{
struct Player
{
    u64 mId = 0;
    i64 mDate = 0; // of his last game, seconds since 1970; newer than that of each older file
    char16_t mName[33] = {};
    bool mIsOnBoard[kBoardCount] = {};
    BoardEntry mEntries[kBoardCount];
};

// The rankings hold positions instead of pointers because mPlayers may move its elements when it
// grows. They must be rebuilt with SortBoards after players or scores change.
struct Boards
{
    std::vector<Player> mPlayers;
    std::vector<u32> mOrder[kBoardCount]; // places in mPlayers
    std::vector<u64> mFriends;
    u64 mOwner = 0; // whose friends those are
};
Boards sBoards;
}

const BoardDesc &GetBoard(u32 board)
{
    return kBoards[board < kBoardCount ? board : 0];
}

// The files

static void WritePlayer(Stream &stream, const Player &player)
{
    // ReadPlayer expects the same order. The key has to follow the version directly, because
    // GetBoardFileUser picks it from that fixed offset.
    WriteStreamU32(stream, kVersion);
    WriteStreamBytes(stream, sizeof(PublicKey), &GetUserKey().mPublic);
    WriteStreamBytes(stream, sizeof player.mDate, &player.mDate);
    WriteStreamBytes(stream, sizeof player.mName, player.mName);
    // Only boards with an entry are written, each preceded by its number, so the reader needs to
    // know how many follow.
    WriteStreamU32(stream, static_cast<u32>(std::count(player.mIsOnBoard, std::end(player.mIsOnBoard), true)));
    for (u32 board = 0; board < kBoardCount; ++board)
    {
        if (player.mIsOnBoard[board])
        {
            WriteStreamU32(stream, board);
            WriteStreamBytes(stream, sizeof(BoardEntry), &player.mEntries[board]);
        }
    }
}

/// Names come from other people: no line breaks, and no signs of keys.
static void CleanName(char16_t (&name)[33])
{
    // The name is copied from the file as raw bytes and may fill all 33 units, so the end is set
    // before the loop looks for it.
    name[32] = 0;
    for (char16_t *letter = name; *letter; ++letter)
    {
        // Replaces control characters, surrogates and the private use area. A line feed becomes
        // '?', 'é' stays, and a character stored as a surrogate pair becomes two '?'.
        const bool isPlain = *letter >= u' ' && (*letter < 0xD800 || *letter >= 0xF900);
        *letter = isPlain ? *letter : u'?';
    }
}

/// Returns false if the file isn't signed by the player whom it names.
static bool ReadPlayer(Span<const u8> file, Player &outPlayer)
{
    Signature signature;
    if (file.mCount <= sizeof signature)
    {
        return false;
    }
    // The signature is the tail of the file and covers everything before it.
    const Span<const u8> data = {file.mData, static_cast<u32>(file.mCount - sizeof signature)};
    memcpy(&signature, file.mData + data.mCount, sizeof signature);
    MemoryStream stream(data);
    const u32 version = ReadStreamU32(stream);
    PublicKey key;
    ReadStreamBytes(stream, sizeof key, &key);
    // The key comes from the file itself, so a valid signature only shows that the holder of that
    // key wrote the file. Whose file it is follows from the id, which is made from the same key.
    if (version == 0 || version > kVersion || !IsSignedBy(key, data, signature))
    {
        return false;
    }
    outPlayer.mId = MakeUserId(key);
    // Version 1 has no date. mDate then stays 0, so a file with a present-day date counts as
    // newer.
    if (version >= kFirstWithDate)
    {
        ReadStreamBytes(stream, sizeof outPlayer.mDate, &outPlayer.mDate);
    }
    ReadStreamBytes(stream, sizeof outPlayer.mName, outPlayer.mName);
    CleanName(outPlayer.mName);
    const u32 count = ReadStreamCount(stream, 4 + sizeof(BoardEntry));
    for (u32 i = 0; i < count; ++i)
    {
        const u32 board = ReadStreamU32(stream);
        BoardEntry entry;
        ReadStreamBytes(stream, sizeof entry, &entry);
        // An entry for an unknown board is read in full before it is dropped, which keeps the
        // stream at the start of the next one.
        if (board < kBoardCount)
        {
            outPlayer.mIsOnBoard[board] = true;
            outPlayer.mEntries[board] = entry;
        }
    }
    return !stream.HasFailed();
}

namespace
{
struct FileName
{
    explicit FileName(u64 user)
    {
        // The largest id has 20 digits. With ".board" and the final zero that makes 27 characters,
        // which fit.
        std::snprintf(mText, sizeof mText, "%llu%s", static_cast<unsigned long long>(user), kEnding);
    }

    char mText[32];
};
}

// Appends to outFile, so callers pass an empty array. If memory can't be reserved, it stays empty
// and the result is false.
static bool ReadFile(const char *name, DynamicArray<u8> &outFile)
{
    char path[kLongestPath];
    u32 size = 0;
    char *bytes = BuildSharedPath(name, path, sizeof path) && PathExists(path) ? ReadWholeFile(path, kLargestFile, size)
                                                                               : nullptr;
    const bool isRead = bytes && outFile.ReserveArray(size);
    for (u32 i = 0; isRead && i < size; ++i)
    {
        outFile.AppendToArray(u8(bytes[i]));
    }
    FreeHeap(bytes);
    return isRead;
}

static void LoadPlayer(const char *name)
{
    DynamicArray<u8> file;
    Player player;
    const bool isRead = ReadFile(name, file) && ReadPlayer({file.begin(), file.GetCount()}, player);
    // A copy under another name doesn't count twice.
    const bool isKnown =
        std::ranges::any_of(sBoards.mPlayers, [&](const Player &other) { return other.mId == player.mId; });
    if (isRead && !isKnown)
    {
        sBoards.mPlayers.push_back(player);
    }
}

static void SortBoards()
{
    for (u32 board = 0; board < kBoardCount; ++board)
    {
        std::vector<u32> &order = sBoards.mOrder[board];
        order.clear();
        for (u32 i = 0; i < sBoards.mPlayers.size(); ++i)
        {
            if (sBoards.mPlayers[i].mIsOnBoard[board])
            {
                order.push_back(i);
            }
        }
        const auto score = [board](u32 player) { return sBoards.mPlayers[player].mEntries[board].mValues[0]; };
        // A stable sort keeps equal scores in the order of mPlayers: scores of 50, 80 and 50 for
        // players 0, 1 and 2 give the order 1, 0, 2.
        std::ranges::stable_sort(order, [&](u32 first, u32 second) { return score(first) > score(second); });
    }
}

static void LoadFriends()
{
    sBoards.mFriends.clear();
    // Set before the file is read, so that a user without a friends file isn't looked up again on
    // each call of IsFriend.
    sBoards.mOwner = GetUserId();
    DynamicArray<u8> friends;
    if (!ReadOwnFile(kFriendsFile, friends))
    {
        return;
    }
    MemoryStream stream(friends.begin(), friends.GetCount());
    for (u32 left = ReadStreamCount(stream, 8); left > 0; --left)
    {
        u64 user = 0;
        ReadStreamBytes(stream, sizeof user, &user);
        sBoards.mFriends.push_back(user);
    }
}

/// Calls it with the name of each file.
template <class Function>
static void WalkFiles(Function function)
{
    char folder[kLongestPath];
    FolderListing listing;
    if (!BuildSharedPath("", folder, sizeof folder) || !listing.ReadFolder(folder))
    {
        return;
    }
    for (const FolderEntry &entry : listing.GetEntries())
    {
        const size_t length = strlen(entry.mName);
        // sizeof kEnding is 7, as it counts the final zero, so at least one character must precede
        // the ending. For "7.board" the length is 7 and the comparison starts at 7 + 1 - 7 = 1.
        const bool isBoard = length >= sizeof kEnding && !strcmp(entry.mName + length + 1 - sizeof kEnding, kEnding);
        if (isBoard && !entry.mIsFolder)
        {
            function(entry.mName);
        }
    }
}

void LoadBoards()
{
    // Saves still under way are waited for, or the boards could be built from the files they are
    // about to replace.
    WaitForSavedFiles();
    sBoards.mPlayers.clear();
    WalkFiles(LoadPlayer);
    SortBoards();
    LoadFriends();
}

static void ReportFailure(bool isSaved)
{
    if (!isSaved)
    {
        ConsolePrint(u"The leaderboards can't be saved");
    }
}

static void SaveBoardFile(u64 user, Span<const u8> file)
{
    // A save can fail at once or later. ReportFailure is called here for the first case and passed
    // along for the second.
    if (!SaveCloudFile(FileName(user).mText, file, ReportFailure, Wrapping::Shared))
    {
        ReportFailure(false);
    }
}

// Files of other machines

bool ReadBoardFile(u64 user, DynamicArray<u8> &outFile)
{
    return user != 0 && ReadFile(FileName(user).mText, outFile);
}

u64 GetBoardFileUser(Span<const u8> file)
{
    PublicKey key;
    if (file.mCount < sizeof kVersion + sizeof key)
    {
        return 0;
    }
    memcpy(&key, file.mData + sizeof kVersion, sizeof key);
    return MakeUserId(key);
}

/// Seconds since 1970. 0 for an old file, and for one that names a day to come: it would stay for ever.
static i64 ReadFileDate(Span<const u8> file)
{
    constexpr i64 kDay = 24 * 60 * 60; // by which clocks may differ
    MemoryStream stream(file);
    const u32 version = ReadStreamU32(stream);
    PublicKey key;
    i64 date = 0;
    ReadStreamBytes(stream, sizeof key, &key);
    ReadStreamBytes(stream, sizeof date, &date);
    // A date more than 86400 seconds ahead of this machine's clock becomes 0, which puts the file
    // among the first that DropOldestFile picks.
    return version >= kFirstWithDate && !stream.HasFailed() && date <= ReadSystemDate() + kDay ? date : 0;
}

/// Never drops the scores of users of this machine or of the player's friends. Returns false if there are no others.
static bool DropOldestFile()
{
    char path[kLongestPath] = {};
    i64 oldest = 0;
    WalkFiles(
        [&](const char *name)
        {
            DynamicArray<u8> file;
            if (!ReadFile(name, file))
            {
                return;
            }
            const u64 user = GetBoardFileUser({file.begin(), file.GetCount()});
            const i64 date = ReadFileDate({file.begin(), file.GetCount()});
            // An empty path means that there is no candidate yet. This needs its own test because
            // oldest starts at 0, and no date after 1970 is below that.
            if ((*path == 0 || date < oldest) && !IsFriend(user) && !PlaysHere(user))
            {
                oldest = BuildSharedPath(name, path, sizeof path) ? date : oldest;
            }
        });
    // Also false if the file can't be deleted, in which case TakeBoardFile doesn't store the new
    // one.
    return *path != 0 && DeleteFile(path);
}

bool TakeBoardFile(u64 user, Span<const u8> file)
{
    constexpr u32 kMostPlayers = 500; // who have a file: each is read when boards are
    Player player;
    // The simple comparisons come before ReadPlayer, which has to check the signature.
    if (user == 0 || file.mCount > kLargestFile || GetBoardFileUser(file) != user || !ReadPlayer(file, player))
    {
        return false;
    }
    DynamicArray<u8> knownFile;
    Player known;
    // A stored file that can't be read or verified counts as unknown, so a valid one may replace
    // it whatever its date.
    const bool isKnown = ReadBoardFile(user, knownFile) && ReadPlayer({knownFile.begin(), knownFile.GetCount()}, known);
    u32 count = 0;
    if (!isKnown)
    {
        WalkFiles([&count](const char *) { ++count; });
    }
    // A known player's file must be strictly newer; one with the same date is ignored. A new
    // player's file is stored directly while there are up to 499 files, and from 500 on only after
    // another has been dropped.
    if (isKnown ? player.mDate > known.mDate : count < kMostPlayers || DropOldestFile())
    {
        SaveBoardFile(user, file);
    }
    return true;
}

// Reading boards

static const std::vector<u32> &GetOrder(u32 board)
{
    return sBoards.mOrder[board < kBoardCount ? board : 0];
}

u32 CountBoardRows(u32 board, bool onlyFriends)
{
    const std::vector<u32> &order = GetOrder(board);
    return static_cast<u32>(
        std::ranges::count_if(order, [=](u32 i) { return !onlyFriends || IsFriend(sBoards.mPlayers[i].mId); }));
}

BoardRow GetBoardRow(u32 board, bool onlyFriends, u32 place)
{
    const std::vector<u32> &order = GetOrder(board);
    for (u32 rank = 0; rank < order.size(); ++rank)
    {
        const Player &player = sBoards.mPlayers[order[rank]];
        // The place counts down only on rows that are listed, so the friend test must come first.
        // If the ranking is A, B, C and only B and C are friends, place 1 passes B, becomes 0 and
        // returns C with rank 3.
        if ((!onlyFriends || IsFriend(player.mId)) && place-- == 0)
        {
            // The name points into sBoards.mPlayers, so the row must not be used after LoadBoards
            // or after EnterScore has added a player.
            return {player.mId, player.mName, rank + 1, player.mEntries[board]};
        }
    }
    return {};
}

// The result counts listed rows and fits GetBoardRow with the same arguments; it isn't the rank.
i32 FindOwnPlace(u32 board, bool onlyFriends)
{
    const u32 count = CountBoardRows(board, onlyFriends);
    for (u32 place = 0; place < count; ++place)
    {
        if (GetBoardRow(board, onlyFriends, place).mUser == GetUserId())
        {
            return static_cast<i32>(place);
        }
    }
    return -1;
}

// The pointer is valid until mPlayers is changed.
static Player *FindOwn()
{
    const auto own = std::ranges::find(sBoards.mPlayers, GetUserId(), &Player::mId);
    return own != sBoards.mPlayers.end() ? &*own : nullptr;
}

const BoardEntry *GetOwnEntry(u32 board)
{
    const Player *own = FindOwn();
    return own && board < kBoardCount && own->mIsOnBoard[board] ? &own->mEntries[board] : nullptr;
}

static void SaveOwn(Player &own)
{
    GetUserName(own.mName);
    // The date grows with every save even if the clock was set back: after 1000, a clock at 900
    // gives 1001. Otherwise other machines would take the new file for an old one and ignore it.
    own.mDate = std::max(ReadSystemDate(), own.mDate + 1);
    MemoryStream stream;
    WritePlayer(stream, own);
    // Signed before the signature is appended, so that it covers exactly the bytes that ReadPlayer
    // passes to the check.
    const Signature signature = SignData(GetUserKey(), stream.GetData());
    WriteStreamBytes(stream, sizeof signature, &signature);
    SaveBoardFile(GetUserId(), stream.GetData());
}

void UpdateNameOnBoards()
{
    LoadBoards();
    // A player without a file gets none just for a new name.
    if (Player *own = FindOwn())
    {
        SaveOwn(*own);
    }
}

// Needs LoadBoards first. Without it the player's own record isn't found, his existing file is set
// aside as unreadable, and the new one holds only this entry.
void EnterScore(u32 board, const BoardEntry &entry)
{
    if (board >= kBoardCount || GetUserId() == 0)
    {
        return;
    }
    Player *own = FindOwn();
    if (!own)
    {
        char path[kLongestPath];
        if (BuildSharedPath(FileName(GetUserId()).mText, path, sizeof path) && PathExists(path))
        {
            SetFileAside(path); // it couldn't be read
        }
        own = &sBoards.mPlayers.emplace_back();
        own->mId = GetUserId();
    }
    own->mIsOnBoard[board] = true;
    own->mEntries[board] = entry;
    // Sorting only rebuilds the rankings and doesn't move players, so own is still valid
    // afterwards.
    SortBoards();
    SaveOwn(*own);
}

bool IsFriend(u64 user)
{
    if (sBoards.mOwner != GetUserId()) // also asked by those who look at no board
    {
        LoadFriends();
    }
    return user == GetUserId() || std::ranges::find(sBoards.mFriends, user) != sBoards.mFriends.end();
}

void SetFriend(u64 user, bool isFriend)
{
    // IsFriend also loads the current user's list if another user's is in memory, so the change
    // below applies to the right one.
    if (user == GetUserId() || user == 0 || IsFriend(user) == isFriend)
    {
        return;
    }
    if (isFriend)
    {
        sBoards.mFriends.push_back(user);
    }
    else
    {
        std::erase(sBoards.mFriends, user);
    }
    // The file is always rewritten as a whole: the owner, the count, then 8 bytes for each friend.
    MemoryStream stream;
    WriteOwner(stream);
    WriteStreamU32(stream, static_cast<u32>(sBoards.mFriends.size()));
    WriteStreamBytes(stream, static_cast<u32>(sBoards.mFriends.size() * sizeof(u64)), sBoards.mFriends.data());
    SaveCloudFile(kFriendsFile, stream.GetData());
}
}
