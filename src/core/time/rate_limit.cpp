/*
 * Keeps one end time for each recent player and moves it back by an interval with each counted
 * time.
 */
#include "core/time/rate_limit.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
u32 RateLimit::GetTimeLeft(const Entry &entry, u32 now) const
{
    // With mEnd 100 and now 101 this is 4294967295, more than mLongest, so nothing is left.
    const u32 left = entry.mEnd - now; // wraps round once it is over
    return left <= mLongest ? left : 0;
}

bool RateLimit::IsFree(u64 who, u32 now) const
{
    const Entry *entry = std::ranges::find(mEntries, who, &Entry::mWho);
    // One more interval must fit: with 500 ms and a burst of 10, up to 4500 ms may be left.
    // Unknown players are free.
    return entry == std::end(mEntries) || GetTimeLeft(*entry, now) + mInterval <= mLongest;
}

void RateLimit::Count(u64 who, u32 now)
{
    Entry *entry = std::ranges::find(mEntries, who, &Entry::mWho);
    if (entry == std::end(mEntries))
    {
        entry =
            std::ranges::min_element(mEntries, {}, [this, now](const Entry &other) { return GetTimeLeft(other, now); });
        *entry = {who, now};
    }
    // The cap keeps the wait to one interval, however many times were counted.
    entry->mEnd = now + std::min(GetTimeLeft(*entry, now) + mInterval, mLongest);
}

bool RateLimit::Take(u64 who, u32 now)
{
    const bool isFree = IsFree(who, now);
    if (isFree)
    {
        Count(who, now);
    }
    return isFree;
}
}
