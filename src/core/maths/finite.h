#pragma once

#include "core/maths/vector.h"

namespace Kovra
{
/// What comes from files and other machines may hold infinities, and what is no number.
inline bool IsFinite(const Vector3 &vector)
{
    return __builtin_isfinite(vector.x + vector.y + vector.z);
}
}
