#pragma once

#include "core/maths/vector.h"

namespace Kovra
{
/// Data from files and other machines may contain infinities and NaN.
inline bool IsFinite(const Vector3 &vector)
{
    return __builtin_isfinite(vector.x + vector.y + vector.z);
}
}
