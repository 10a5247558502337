#pragma once

// The first half of a step: free bodies move as if they were alone. The solver then deals with what they ran into.
// On the thread that has the body.

#include "core/maths/vector.h"

namespace Kovra
{
struct PhysicsBody;

/// Moves the body with its carrier, in the first step of a frame. Clears the carrier; the next contact sets it again.
void RideCarrier(PhysicsBody &body);
/// Moves a free body that is awake.
void IntegrateBody(PhysicsBody &body);

/// Returns the velocity that gravity will add to such a body in the next step.
Vector3 GetStepGravity(const PhysicsBody &body);

/// Call it after a free body has been shifted away from `from`. Moves it back as far as its centre has passed into the
/// static world: contacts are found from the centre, so they can always push the body out again. Updates its bounds.
void KeepCentreOutOfWorld(PhysicsBody &body, const Vector3 &from);
}
