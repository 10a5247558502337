#pragma once

// The level's wind, as it affects bullets.

#include "core/maths/vector.h"

namespace Kovra
{
/// Returns true if the game's options and rules enable wind.
bool IsWindEnabled();
/// In metres a second. Zero without wind.
Vector3 GetWindVector();
}
