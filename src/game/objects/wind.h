#pragma once

// The wind of the level, as bullets feel it.

#include "core/maths/vector.h"

namespace Kovra
{
/// Whether the game's options and rules want it.
bool IsWindEnabled();
/// Metres a second. Zero where no wind blows.
Vector3 GetWindVector();
}
