#include "net/lobby/search_results.h"

#include <algorithm>
#include <bit>

namespace Kovra
{
LobbySettingsBlock GetGameSettings(const PlayerSlot &slot)
{
    return std::bit_cast<LobbySettingsBlock>(slot.mAdvert.mAttributes);
}

bool SearchResults::Add(const PlayerSlot &slot)
{
    const u32 index = GetCount();
    if (index == kMost || !mSlots.GrowAndAppend(slot))
    {
        return false;
    }
    mOrder[index] = u16(index);
    return true;
}

void SearchResults::Sort(bool (*isBefore)(const PlayerSlot &first, const PlayerSlot &second))
{
    u16 *const end = mOrder + GetCount();
    std::sort(mOrder, end);
    if (isBefore)
    {
        std::stable_sort(
            mOrder, end, [this, isBefore](u16 first, u16 second) { return isBefore(mSlots[first], mSlots[second]); });
    }
}
}
