#pragma once

// The players who are banned from the lobbies that this machine hosts. Each port has its own file, and bans are saved
// at once:
//
//     u32 version   1
//     u32 count
//     BanEntry      for each
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// Stored in the file: the layout must not change.
struct BanEntry
{
    u64 mUser = 0;
    char16_t mName[64] = {};

    bool operator==(const BanEntry &other) const { return mUser == other.mUser; }
};
static_assert(sizeof(BanEntry) == 136);

/// Call it each time that a host opens the port, before anybody joins.
void LoadBanList(u16 port);
/// Clears the list in memory, but not the file.
void ClearBanList();

/// Returns true if the user is banned permanently.
bool IsBanned(u64 user);
/// Returns null beyond the last. 0 is the newest.
const BanEntry *GetBan(u32 index);
/// Both do nothing while no list is loaded, since they would overwrite the bans in the file.
void AddBan(u64 user, const char16_t *name);
void RemoveBan(u64 user);

/// Bans a player who was voted out, until the game ends. Not saved. Call it on all machines, as each may become
/// the host.
void BanForThisGame(u64 user);
bool IsVotedOut(u64 user);
void EndBansForThisGame();
}
