#include "online/lobby/search_results.h"

#include <algorithm>

namespace Kovra
{
bool SearchResults::Add(const ServerListEntry &entry)
{
    if (mCount == kMostSearchResults)
    {
        return false;
    }
    mEntries[mCount] = entry;
    mOrder[mCount] = u16(mCount);
    ++mCount;
    return true;
}

void SearchResults::Sort(bool (*isBefore)(const ServerListEntry &first, const ServerListEntry &second))
{
    std::sort(mOrder, mOrder + mCount);
    if (isBefore)
    {
        std::stable_sort(mOrder,
                         mOrder + mCount,
                         [this, isBefore](u16 first, u16 second)
                         { return isBefore(mEntries[first], mEntries[second]); });
    }
}
}
