#pragma once

// The land around the fort, out to the horizon: the hill, the ravine, a valley full of mist, mountains, woods, clouds.

#include "render/world/world_mesh.h"

namespace Kovra
{
/// sunset: the level direction in which the sun goes down. Mountains leave it free, and clouds glow there.
void AddLand(WorldMesh &mesh, const Vector3 &sunset);
}
