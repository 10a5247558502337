/*
 * Hands one RayHit through the tests in turn, its distance limiting what later ones can find, so
 * the reset must come first.
 */
#include "physics/collision/ray_cast.h"

#include "physics/collision/instance_meshes.h"
#include "physics/collision/static_world.h"
#include "physics/collision/triangle_cache.h"

namespace Kovra
{
bool RayTestStaticWorld(const RayQuery &query, RayHit &hit)
{
    hit = RayHit(query.mLength);
    RayTestStaticQuads(query, hit);
    RayTestInstanceMeshes(query, hit);
    return hit.mHitWorld;
}

bool CastRay(const RayQuery &query, RayHit &hit, const RayFilter &filter)
{
    RayTestStaticWorld(query, hit);
    RayTestObjects(query, hit, filter);
    return hit.HitSomething();
}

Vector3 FindGroundBelow(const Vector3 &point, f32 depth)
{
    constexpr f32 kLift = 0.1f;
    RayQuery query;
    query.mStart = point + kLift * kWorldUp;
    query.mDirection = kWorldDown;
    query.mLength = depth;
    RayHit hit;
    // Takes the lift off again: a hit at 0.04 leaves -0.06 along the way down, a floor 6
    // centimetres above the point.
    return RayTestStaticWorld(query, hit) ? point + (hit.mDistance - kLift) * kWorldDown : point;
}

bool MovePointWithBounce(Vector3 &position, Vector3 &velocity, f32 restitution, f32 time)
{
    constexpr f32 kGap = 0.01f; // of the way, kept from what it hits
    bool hasBounced = false;
    for (u32 pass = 0; pass < 2 && time > 0; ++pass)
    {
        RayQuery query;
        query.mStart = position;
        query.mDirection = velocity * time;
        query.mExcludeMask = TriangleCache::kDefaultExcludeMask;
        // The direction is the whole remaining motion, so distances are parts of it and 1 is its
        // end.
        RayHit hit(1);
        if (!RayTestStaticQuads(query, hit))
        {
            position += query.mDirection;
            break;
        }
        position += (hit.mDistance > kGap ? hit.mDistance - kGap : 0) * query.mDirection;
        // With a restitution of 0.5, a speed of -4 along the normal becomes -4 + 1.5 * 4 = 2,
        // while the speed along the surface stays.
        velocity -= (1 + restitution) * Dot3(velocity, hit.mNormal) * hit.mNormal;
        time *= 1 - hit.mDistance;
        hasBounced = true;
    }
    return hasBounced;
}
}
