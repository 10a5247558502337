#pragma once

#include "data/level/land.h"

namespace Kovra
{
/// It is early morning there.
LevelLight GetSluiceLight();
LandShape GetSluiceLand();
/// The water that stands behind the dams.
void AddCanalWater(WorldMesh &mesh);
}
