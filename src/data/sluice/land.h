#pragma once

#include "data/level/land.h"

namespace Kovra
{
/// Early morning light.
LevelLight GetSluiceLight();
LandShape GetSluiceLand();
/// Adds the water behind the dams.
void AddCanalWater(WorldMesh &mesh);
}
