#pragma once

// The hill on which the fort stands, and the ravine before it.

#include "data/level/land.h"

namespace Kovra
{
LandShape GetFortLand();

/// The middle of the road that leads up to the bridge, so far north.
Vector3 FindRoad(f32 north);
}
