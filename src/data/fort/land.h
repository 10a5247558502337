#pragma once

// The hill on which the fort stands, and the ravine before it.

#include "data/level/land.h"

namespace Kovra
{
LandShape GetFortLand();

/// Returns the middle of the road to the bridge, at this many metres north.
Vector3 FindRoad(f32 north);
}
