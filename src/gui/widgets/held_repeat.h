#pragma once

#include "core/types.h"

namespace Kovra
{
/// A held direction steps at once, again after a first delay, and then regularly.
struct HeldRepeat
{
    f32 mFirstDelay = 0.5f; // seconds
    f32 mInterval = 0.2f;

    /// Call it once a frame. Returns true when it is time for a step.
    bool StepRepeat(bool isHeld, f32 seconds)
    {
        const bool isFirst = isHeld && !mIsHeld;
        mIsHeld = isHeld;
        mWait = isFirst ? mFirstDelay : mWait - seconds;
        if (!isHeld || isFirst || mWait >= 0)
        {
            return isFirst;
        }
        mWait += mInterval;
        return true;
    }

private:
    bool mIsHeld = false;
    f32 mWait = 0;
};
}
