#pragma once

// The games that a search has found (lobby.h), in the order in which they are shown.
//
// Main thread.

#include "net/lobby/game_settings.h"
#include "net/service/online_service.h"

namespace Kovra
{
/// The rules and the level of a game that was found.
LobbySettingsBlock GetGameSettings(const PlayerSlot &slot);

class SearchResults
{
public:
    static constexpr u32 kMost = OnlineService::kMostResults;

    u32 GetCount() const { return mSlots.GetCount(); }
    /// Null behind the last one.
    const PlayerSlot *GetPlayerSlot(u32 index) const { return index < GetCount() ? &mSlots[mOrder[index]] : nullptr; }

    /// False when the list is full.
    bool Add(const PlayerSlot &slot);
    void Clear() { mSlots.ClearBuffer(); }
    /// isBefore: whether the first one stands in front of the second. Null: as they were found.
    void Sort(bool (*isBefore)(const PlayerSlot &first, const PlayerSlot &second));

private:
    DynamicArray<PlayerSlot> mSlots;
    u16 mOrder[kMost];
};
}
