#pragma once

// Tells whether a player can have done by now what his machine reports. Each deed uses up the time that it takes.
// Reports that were delayed arrive all at once, so some time may be left over.
//
//     if (!mShots.Take(1 / shotsPerSecond, gFrameTimer.mGameClock, 2)) { return; } // too early

#include "core/types.h"

namespace Kovra
{
class TimeAllowance
{
public:
    /// Returns false if fewer than `seconds` are left. most: seconds that can be left over.
    [[nodiscard]] bool Take(f32 seconds, f32 now, f32 most)
    {
        const f32 begin = mUsedUntil > now - most ? mUsedUntil : now - most;
        const bool isLeft = begin + seconds <= now; // false for NaN
        mUsedUntil = isLeft ? begin + seconds : mUsedUntil;
        return isLeft;
    }

private:
    f32 mUsedUntil = 0;
};
}
