#pragma once

#include "core/maths/matrix.h"
#include "physics/body_id.h"

namespace Kovra
{
class PhysicsComponent;

/// What a lift may not run into.
struct LiftObstacles
{
    bool mFreeBodies = false;
    bool mFrameMovedBodies = false;
};

/// Whether a lift that goes to this place would push into a body. Those that ride on it, those that it moves away from,
/// and small loose pieces don't count. Main thread.
bool IsLiftBlockedByBody(const PhysicsComponent &lift, const Vector3 &position, const Matrix3 &orientation,
                         LiftObstacles obstacles);

/// How far what the body stands on has taken it in the last frame. False: it stands on nothing that carries.
bool FindCarrierMotion(const PhysicsComponent &rider, Vector3 &outMotion);

/// What carries the body, and where that points, in radians about the vertical. kNoBody: it stands on nothing that
/// does.
BodyId FindCarrierHeading(const PhysicsComponent &rider, f32 &outHeading);
}
