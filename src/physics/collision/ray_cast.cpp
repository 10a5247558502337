#include "physics/collision/ray_cast.h"

#include "physics/collision/instance_meshes.h"
#include "physics/collision/static_world.h"

namespace Kovra
{
bool RayTestStaticWorld(const RayQuery &query, RayHit &hit)
{
    hit = RayHit(query.mLength);
    RayTestStaticQuads(query, hit);
    RayTestInstanceMeshes(query, hit);
    return hit.mHitWorld;
}
}
