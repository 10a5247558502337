#pragma once

// Limits how often each player may do something: a few times in a row, then once per interval. Otherwise, a program
// could keep a host busy, or leave no turn to the others.
//
//     static RateLimit sTexts(500, 10);
//     if (sTexts.Take(user, gFrameTimer.mMilliseconds))

#include "core/types.h"

namespace Kovra
{
class RateLimit
{
public:
    /// interval: milliseconds. burst: how many times in a row.
    constexpr explicit RateLimit(u32 interval, u32 burst = 1) : mInterval(interval), mLongest(interval * burst) {}

    /// Returns false if the player has to wait. who: a user or an address. now: milliseconds.
    [[nodiscard]] bool IsFree(u64 who, u32 now) const;
    /// Counts one time, whether it was free or not.
    void Count(u64 who, u32 now);
    /// Counts one time if it is free, else returns false.
    [[nodiscard]] bool Take(u64 who, u32 now);

private:
    struct Entry
    {
        u64 mWho = 0;
        u32 mEnd = 0; // milliseconds; when the intervals of all counted times are over
    };

    u32 GetTimeLeft(const Entry &entry, u32 now) const;

    u32 mInterval;
    u32 mLongest;       // time that can be left
    Entry mEntries[64]; // a new one replaces the one with the least time left
};

/// Returns false if something that takes so many seconds can't be done yet, else uses them up. usedUntil: kept by the
/// caller. most: seconds that can be left over, because a guest's delayed messages arrive all at once.
[[nodiscard]] inline bool TakeTime(f32 &usedUntil, f32 seconds, f32 now, f32 most)
{
    const f32 begin = usedUntil > now - most ? usedUntil : now - most;
    const bool isLeft = begin + seconds <= now; // false for NaN
    usedUntil = isLeft ? begin + seconds : usedUntil;
    return isLeft;
}
}
