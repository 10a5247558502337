#pragma once

#include "core/maths/matrix.h"
#include "physics/body_id.h"

namespace Kovra
{
class PhysicsComponent;
struct BodyPlace;

/// Bodies that a lift may not run into.
struct LiftObstacles
{
    bool mFreeBodies = false;
    bool mFrameMovedBodies = false;
};

/// Returns whether a lift that moves to this place would push into a body. Bodies that ride on it, those that it moves
/// away from, and small loose pieces don't count. Main thread.
bool IsLiftBlockedByBody(const PhysicsComponent &lift, const Vector3 &position, const Matrix3 &orientation,
                         LiftObstacles obstacles);

/// Gets how far its carrier has moved the body in the last frame. Returns false if the body has no carrier.
bool FindCarrierMotion(const PhysicsComponent &rider, Vector3 &outMotion);
/// Returns how far ahead of its body a rider is drawn, because the body follows its carrier one frame late. Owners who
/// place a rider put its body that far back: the next step of the physics takes it the rest of the way.
Vector3 GetRideAhead(const PhysicsComponent &rider);
/// Returns the place of a carrier to which the bodies of its riders belong until the next step of the physics: they
/// follow it one frame late.
BodyPlace GetPlaceForRiders(const PhysicsComponent &carrier);
/// Returns the body's carrier and gets its heading, in radians about the vertical. kNoBody if the body has no carrier.
BodyId FindCarrierHeading(const PhysicsComponent &rider, f32 &outHeading);
}
