#pragma once

// The players who are banned from the lobbies that this machine hosts. Each port has a file of its own, and a ban is in
// it at once:
//
//     u32 version   1
//     u32 count
//     BanEntry      for each
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// Its layout can't change: it is that of the file.
struct BanEntry
{
    u64 mUser = 0;
    char16_t mName[64] = {};

    bool operator==(const BanEntry &other) const { return mUser == other.mUser; }
};
static_assert(sizeof(BanEntry) == 136);

/// Each time that a host opens the port, before anybody joins.
void LoadBanList(u16 port);
/// The file stays.
void ClearBanList();

/// For good, or voted out.
bool IsBanned(u64 user);
/// The newest is 0; null behind the last.
const BanEntry *GetBan(u32 index);
/// Both do nothing while no list is loaded: they would write a file without those who are in it.
void AddBan(u64 user, const char16_t *name);
void RemoveBan(u64 user);

/// The others have voted him out: he may come again after the game. In no file.
void BanForThisGame(u64 user);
void EndBansForThisGame();
}
