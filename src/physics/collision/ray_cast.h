#pragma once

#include "physics/collision/object_tree.h"

namespace Kovra
{
/// The nearest hit of what doesn't move: the level's triangles and its placed meshes. `hit` begins anew with the
/// query's length. Any thread, while nothing is loaded.
bool RayTestStaticWorld(const RayQuery &query, RayHit &hit);

/// The nearest hit of all there is, the things that move included. `hit` begins anew with the query's length. Main
/// thread.
bool CastRay(const RayQuery &query, RayHit &hit, const RayFilter &filter = {});

/// The point on the static floor below, or the point itself when there is none within depth, in metres. A floor that is
/// 10 centimetres above it counts too.
Vector3 FindGroundBelow(const Vector3 &point, f32 depth = 2.5f);

/// Moves a point for a time, seconds, and lets it bounce off the static world, twice at most. restitution: how much of
/// its speed against the surface it keeps, 0 to 1. True when it bounced.
bool MovePointWithBounce(Vector3 &position, Vector3 &velocity, f32 restitution, f32 time);
}
