#pragma once

// The games that a search has found (lobby.h). Indices are those of the list as it is shown: sorted, once somebody has
// sorted it.
//
// Main thread.

#include "online/lobby/game_settings.h"

namespace Kovra
{
inline constexpr u32 kMostSearchResults = 512;

/// One lobby, or one server.
struct ServerListEntry
{
    u64 mLobby = 0;      // of the online layer; 0 for a server
    u64 mHost = 0;       // its user
    u32 mServerIPv4 = 0; // host order; 0 for a lobby
    u16 mServerPort = 0;
    char16_t mName[41] = {}; // that the host has given his game
    u32 mPlayerCount = 0;
    u32 mCapacity = 0;
    u32 mPrivateSlots = 0;
    i16 mPing = -1; // milliseconds; -1: not measured yet
    bool mNeedsPassword = false;
    bool mHasFailed = false; // somebody tried to join it a short time ago
    LobbySettingsBlock mSettings;

    bool HasSwitch(LobbySettingsBlock::Switch value) const { return (mSettings.mSwitches & value) != 0; }
};

class SearchResults
{
public:
    u32 GetCount() const { return mCount; }
    /// Null behind the last one.
    const ServerListEntry *GetServerListEntry(u32 index) const
    {
        return index < mCount ? &mEntries[mOrder[index]] : nullptr;
    }

    /// False when the list is full.
    bool Add(const ServerListEntry &entry);
    void Clear() { mCount = 0; }
    /// isBefore: whether the first one stands in front of the second. Null: as they were found.
    void Sort(bool (*isBefore)(const ServerListEntry &first, const ServerListEntry &second));

private:
    ServerListEntry mEntries[kMostSearchResults];
    u16 mOrder[kMostSearchResults];
    u32 mCount = 0;
};
}
