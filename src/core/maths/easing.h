#pragma once

#include "core/types.h"

namespace Kovra
{
/// How a change from 0 to 1 runs. Data files hold these numbers; all others count as Linear.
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

/// The x that EvaluateEasing turns into y. y in 0 to 1.
f32 InvertEasing(f32 y, Easing easing);

/// How far something that takes `duration` has come after `elapsed`. Without a duration it is over at once.
constexpr f32 EaseFactor(f32 elapsed, f32 duration, Easing easing)
{
    return EvaluateEasing(duration > 0 ? elapsed / duration : 1, easing);
}

/// Exactly the target once that is within the step, which isn't negative.
constexpr f32 MoveTowards(f32 value, f32 target, f32 step)
{
    return value + step < target ? value + step : value - step > target ? value - step : target;
}
}
