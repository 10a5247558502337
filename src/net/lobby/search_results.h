#pragma once

// The games found by a search (lobby.h), in display order.
//
// Main thread.

#include "net/lobby/game_settings.h"
#include "net/service/online_service.h"

namespace Kovra
{
/// Returns the rules and the level of a found game.
LobbySettingsBlock GetGameSettings(const PlayerSlot &slot);

class SearchResults
{
public:
    static constexpr u32 kMost = OnlineService::kMostResults;

    u32 GetCount() const { return mSlots.GetCount(); }
    /// Returns null beyond the last one.
    const PlayerSlot *GetPlayerSlot(u32 index) const { return index < GetCount() ? &mSlots[mOrder[index]] : nullptr; }

    /// Returns false if the list is full.
    bool Add(const PlayerSlot &slot);
    void Clear() { mSlots.ClearBuffer(); }
    /// isBefore: returns true if the first game goes before the second. Null keeps the order in which they were found.
    void Sort(bool (*isBefore)(const PlayerSlot &first, const PlayerSlot &second));

private:
    DynamicArray<PlayerSlot> mSlots;
    u16 mOrder[kMost];
};
}
