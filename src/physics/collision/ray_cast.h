#pragma once

#include "physics/collision/ray_query.h"

namespace Kovra
{
/// The nearest hit of what doesn't move: the level's triangles and its placed meshes. `hit` begins anew with the
/// query's length. Any thread, while nothing is loaded.
bool RayTestStaticWorld(const RayQuery &query, RayHit &hit);
}
