#include "physics/lift_room.h"

#include "physics/physics_world.h"

#include <cmath>

namespace Kovra
{
/// Boards of a crate, a bottle: they are pushed aside, or lie below it.
static bool IsSmallPiece(const PhysicsBody &body)
{
    constexpr f32 kMostVolume = 0.02f; // cubic metres
    const Vector3 half = body.GetBox().mHalfExtents;
    return 8 * half.x * half.y * half.z < kMostVolume;
}

bool IsLiftBlockedByBody(const PhysicsComponent &lift, const Vector3 &position, const Matrix3 &orientation,
                         LiftObstacles obstacles)
{
    const EntityCollisionShape *shape = lift.GetPhysicsComponentShape();
    if (!shape || (!obstacles.mFreeBodies && !obstacles.mFrameMovedBodies))
    {
        return false;
    }
    const OrientedBox box = MakeOrientedBox(shape->GetBounds(), TransposeMatrix3ToRows(orientation), position);
    const Vector3 motion = position - lift.GetPhysicsBodyPosition();
    const u16 kinds =
        u16((obstacles.mFreeBodies ? SweepFreeBodies : 0) | (obstacles.mFrameMovedBodies ? SweepFrameMovedBodies : 0));
    DynamicArray<PhysicsBody *> bodies;
    QueryBodiesInBox(bodies, GetOrientedBoxBounds(box), kinds);
    for (const PhysicsBody *body : bodies)
    {
        const bool isRider = body->mCarrier == lift.GetBodyId();
        const bool isInWay = !isRider && !(body->mKind == BodyKind::Free && IsSmallPiece(*body));
        if (isInWay && body->TakesPart() && MayBodiesCollide(*body, *lift.GetBody()) &&
            DoesBoxMoveInto(box, position, motion, body->GetBox()))
        {
            return true;
        }
    }
    return false;
}

bool FindCarrierMotion(const PhysicsComponent &rider, Vector3 &outMotion)
{
    const BodyTracker *tracker = FindCarrierTracker(*rider.GetBody());
    outMotion =
        tracker ? tracker->CarryPoint(rider.GetPhysicsBodyPosition()) - rider.GetPhysicsBodyPosition() : Vector3{};
    return tracker != nullptr;
}

Vector3 GetRideAhead(const PhysicsComponent &rider)
{
    const BodyTracker *tracker = FindCarrierTracker(*rider.GetBody());
    const PhysicsBody *carrier = FindPhysicsBodyById(rider.GetBody()->mCarrier);
    return tracker ? GetDrawnCentre(*carrier).mPosition - tracker->mPosition : Vector3();
}

BodyPlace GetPlaceForRiders(const PhysicsComponent &carrier)
{
    const BodyTracker &tracker = carrier.GetBody()->mTracker;
    return {tracker.mPosition - ToWorld(tracker.mRotation, carrier.GetBody()->mShape.mCentre),
            StoreMatrix3Transposed(tracker.mRotation)};
}

BodyId FindCarrierHeading(const PhysicsComponent &rider, f32 &outHeading)
{
    const PhysicsBody *carrier = FindPhysicsBodyById(rider.GetBody()->mCarrier);
    if (!carrier || !carrier->mIsCarrier)
    {
        return kNoBody;
    }
    const Vector4 &forward = carrier->mRotation.mAxes[2];
    outHeading = std::atan2(forward.x, forward.z);
    return rider.GetBody()->mCarrier;
}
}
