#include "core/maths/easing.h"

#include "core/maths/scalar.h"

#include <cmath>

namespace Kovra
{
f32 InvertEasing(f32 y, Easing easing)
{
    switch (easing)
    {
    case Easing::SlowStart:
        return std::sqrt(y);
    case Easing::SlowEnd:
        return 1 - std::sqrt(1 - y);
    case Easing::SlowEnds:
        // The middle one of the three roots of 3x^2 - 2x^3 = y.
        return 0.5f + std::cos((std::acos(ClampValue(1 - 2 * y, -1, 1)) - 2 * kPi) / 3);
    default:
        return y;
    }
}
}
