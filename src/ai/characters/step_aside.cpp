#include "ai/characters/step_aside.h"

#include "game/characters/actor.h"
#include "game/objects/vehicles/vehicle.h"
#include "physics/collision/ray_cast.h"
#include "physics/nearby_bodies.h"
#include "physics/physics_component.h"

#include <cmath>

namespace Kovra
{
namespace
{
/// A position relative to the path of an approaching vehicle.
struct Lane
{
    Vector3 mAside;  // unit vector to the right of the vehicle, level
    f32 mOffset = 0; // metres to the right of the vehicle's middle
    f32 mHalfWidth = 0;
};
}

/// Returns false if the vehicle won't pass the place soon.
static bool FindLane(const Vehicle &vehicle, const Vector3 &place, const Vector3 &look, Lane &outLane)
{
    constexpr f32 kLeastSpeed = 1, kHeight = 2.5f;                 // metres a second, metres
    constexpr f32 kSide = -0.2f, kWhenSeen = 1.7f, kWhenHeard = 1; // cosine of the edge of view, seconds of foresight
    const PhysicsComponent *body = vehicle.GetPhysicsComponent();
    const EntityCollisionShape *shape = body ? body->GetPhysicsComponentShape() : nullptr;
    if (!shape || vehicle.mSpeed < kLeastSpeed || vehicle.IsDestroyed())
    {
        return false;
    }
    const Vector3 half = shape->GetBounds().GetHalfExtents(), way = place - vehicle.GetPosition();
    const Vector3 forward = vehicle.GetOrientation().GetForward();
    const Vector3 ahead = Normalised({forward.x, 0, forward.z});
    const f32 distance = Dot3(way, ahead);
    outLane = {Cross3(kWorldDown, ahead), 0, half.x};
    outLane.mOffset = Dot3(way, outLane.mAside);
    const f32 foresight = Dot3(Normalised(way), look) < -kSide ? kWhenSeen : kWhenHeard;
    return distance > -half.z && distance < half.z + foresight * vehicle.mSpeed && std::fabs(way.y) < kHeight;
}

/// True if the way is free and there is ground at its end.
static bool HasRoom(const Actor &actor, const Vector3 &way, f32 distance)
{
    constexpr f32 kKnee = 0.6f, kDeepest = 1.2f; // metres
    static constexpr u16 kPeople[] = {kActorClass};
    const RayFilter others = {.mExcludedKinds = {kPeople, 1}};
    const Vector3 start = actor.GetPosition() + kWorldUp * kKnee;
    RayHit hit;
    return !CastRay({.mStart = start, .mDirection = way, .mLength = distance, .mIgnoredEntity = actor.GetId()},
                    hit,
                    others) &&
           CastRay(
               {.mStart = start + way * distance, .mDirection = kWorldDown, .mLength = kKnee + kDeepest}, hit, others);
}

bool FindWayAside(const Actor &actor, const Vector3 &look, const Vector3 &heading, Vector3 &outWay)
{
    constexpr f32 kClear = 0.7f, kWaits = 1.5f; // metres from the vehicle's side
    const PhysicsComponent *body = actor.GetPhysicsComponent();
    if (actor.mVehicle != kNoEntity || actor.mTurret != kNoEntity || actor.GetPosture() == Posture::Down || !body)
    {
        return false;
    }
    for (const Vehicle *vehicle : GetVehicles())
    {
        Lane lane;
        const Vector3 place = actor.GetPosition();
        if (!FindLane(*vehicle, place, look, lane) || std::fabs(lane.mOffset) > lane.mHalfWidth + kWaits ||
            FindBodyCarrier(body->GetBodyId()) == vehicle->GetId())
        {
            continue;
        }
        const f32 side = lane.mOffset < 0 ? -1 : 1, left = lane.mHalfWidth + kClear - std::fabs(lane.mOffset);
        if (left < 0)
        {
            outWay = {};
            if (Dot3(heading, lane.mAside) * side < 0)
            {
                return true;
            }
            continue;
        }
        outWay = lane.mAside * side;
        if (HasRoom(actor, outWay, left + 0.5f))
        {
            return true;
        }
        outWay = -outWay;
        if (HasRoom(actor, outWay, 2 * std::fabs(lane.mOffset) + left + 0.5f))
        {
            return true;
        }
    }
    return false;
}
}
