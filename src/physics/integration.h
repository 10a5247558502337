#pragma once

// The first half of a step: free bodies move as if they were alone. The solver then deals with what they ran into.
// On the thread that has the body.

#include "core/maths/vector.h"

namespace Kovra
{
struct PhysicsBody;

/// In the first step of a frame: with what its carrier has done since the one before. It has none afterwards.
void RideCarrier(PhysicsBody &body);
/// A free body that is awake.
void IntegrateBody(PhysicsBody &body);

/// What the next step's gravity will add to the velocity of such a body.
Vector3 GetStepGravity(const PhysicsBody &body);

/// After a free body has been shifted from there: takes it back as far as its centre has passed into the static world.
/// Its contacts are found from the centre, so they can always push it out again. Renews its bounds.
void KeepCentreOutOfWorld(PhysicsBody &body, const Vector3 &from);
}
