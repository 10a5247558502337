#pragma once

#include "physics/collision/object_tree.h"

namespace Kovra
{
/// Finds the nearest hit in the static world: the level's triangles and its placed meshes. Resets `hit` to the query's
/// length first. Any thread, while nothing is loaded.
bool RayTestStaticWorld(const RayQuery &query, RayHit &hit);

/// Finds the nearest hit in the static world and of moving objects. Resets `hit` to the query's length first. Main
/// thread.
bool CastRay(const RayQuery &query, RayHit &hit, const RayFilter &filter = {});

/// Returns the point on the static floor below, or the point itself if there is none within `depth` metres. A floor up
/// to 10 centimetres above the point counts too.
Vector3 FindGroundBelow(const Vector3 &point, f32 depth = 2.5f);

/// Moves a point for `time` seconds and lets it bounce off the static world, twice at most. restitution: how much of
/// its speed against the surface it keeps, 0 to 1. Returns true if it bounced.
bool MovePointWithBounce(Vector3 &position, Vector3 &velocity, f32 restitution, f32 time);
}
