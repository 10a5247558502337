#pragma once

#include "core/types.h"

namespace Kovra
{
/// The shape of a change from 0 to 1. Data files hold these numbers; unknown ones count as Linear.
enum class Easing : u32
{
    Linear,
    SlowStart, // x^2
    SlowEnd,   // (2 - x) x
    SlowEnds,  // (3 - 2x) x^2
};

/// x in 0 to 1.
constexpr f32 EvaluateEasing(f32 x, Easing easing)
{
    switch (easing)
    {
    case Easing::SlowStart:
        return x * x;
    case Easing::SlowEnd:
        return (2 - x) * x;
    case Easing::SlowEnds:
        return (3 - 2 * x) * x * x;
    default:
        return x;
    }
}

/// Inverts EvaluateEasing: returns the x that gives y. y in 0 to 1.
f32 InvertEasing(f32 y, Easing easing);

/// Returns the eased progress after `elapsed` out of `duration`, which is 1 at once without a duration.
constexpr f32 EaseFactor(f32 elapsed, f32 duration, Easing easing)
{
    return EvaluateEasing(duration > 0 ? elapsed / duration : 1, easing);
}

/// Returns exactly the target once it is within the step. The step mustn't be negative.
constexpr f32 MoveTowards(f32 value, f32 target, f32 step)
{
    return value + step < target ? value + step : value - step > target ? value - step : target;
}
}
