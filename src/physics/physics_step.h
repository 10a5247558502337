#pragma once

#include "core/types.h"

namespace Kovra
{
/// The physics world advances in steps of this length, seconds.
inline constexpr f32 kPhysicsStep = 1.0f / 90;
}
