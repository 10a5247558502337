#include "ai/characters/near_misses.h"

#include "core/containers/dynamic_array.h"
#include "core/maths/random.h"
#include "core/time/frame_timer.h"
#include "game/characters/characters.h"
#include "physics/collision/object_tree.h"
#include "physics/collision/ray_cast.h"

#include <cmath>

namespace Kovra
{
/// True if a shot at the point hits the entity first. The world's surface may lie a little behind the point.
static bool IsMetFirst(EntityId shooter, const Vector3 &origin, const Vector3 &point, EntityId what)
{
    constexpr f32 kGive = 0.1f; // metres
    const Vector3 way = point - origin;
    const f32 distance = Length3(way);
    RayHit hit;
    CastRay({.mStart = origin, .mDirection = Normalised(way), .mLength = distance + kGive, .mIgnoredEntity = shooter},
            hit);
    return hit.HitSomething() && hit.mEntity == what &&
           (what != kNoEntity || std::fabs(hit.mDistance - distance) <= kGive);
}

namespace
{
struct Thing
{
    EntityId mEntity = kNoEntity;
    Vector3 mPlace;
};
}

/// Picks a random object near the point, visible or not. Returns false if there is none.
static bool ChooseThing(const Vector3 &point, f32 radius, Thing &outThing)
{
    constexpr u32 kMost = 6;
    DynamicArray<Thing> things;
    const auto look = [&](const CollidableObject &object)
    {
        const Vector3 place = object.GetRayBounds().GetCentre();
        if (things.GetCount() < kMost && !FindActorClient(object.GetRayEntity()) && Length3(place - point) <= radius)
        {
            things.GrowAndAppend({object.GetRayEntity(), place});
        }
    };
    BoxWalkObjects({{point.x - radius, point.x + radius},
                    {point.y - radius, point.y + radius},
                    {point.z - radius, point.z + radius}},
                   look);
    if (things.IsEmpty())
    {
        return false;
    }
    outThing = things[u32(RandomIntInRange(0, i32(things.GetCount()) - 1))];
    return true;
}

/// Finds a wall beside, above or below the target, and moves the point there.
static bool FindWall(EntityId shooter, const Vector3 &origin, f32 radius, Vector3 &point)
{
    constexpr u32 kTries = 3;
    const Matrix3 seen = MatrixFromDirection(Normalised(point - origin));
    for (u32 i = 0; i < kTries; ++i)
    {
        const f32 angle = RandomFloatInRange(0, 2 * kPi);
        const Vector3 side = ToWorld(seen, Normalised(Vector3{std::cos(angle), std::sin(angle), 0.6f}));
        RayHit wall;
        if (!RayTestStaticWorld({.mStart = point, .mDirection = side, .mLength = radius}, wall))
        {
            continue;
        }
        const Vector3 place = point + side * wall.mDistance;
        if (IsMetFirst(shooter, origin, place, kNoEntity))
        {
            point = place;
            return true;
        }
    }
    return false;
}

bool NearMisses::ChoosePoint(EntityId shooter, const Vector3 &origin, Vector3 &target)
{
    const f32 roll = RandomFloatInRange(0, 100), now = gFrameTimer.mScaledTime;
    const bool isPaused = now - mLastThing < mThingPause && now >= mLastThing;
    if (Thing thing; roll < mThingChance && !isPaused && ChooseThing(target, mRadius, thing))
    {
        if (!IsMetFirst(shooter, origin, thing.mPlace, thing.mEntity))
        {
            return false; // may succeed with the next shot
        }
        target = thing.mPlace;
        mLastThing = now;
        return true;
    }
    return roll < mWallChance && FindWall(shooter, origin, mRadius, target);
}
}
