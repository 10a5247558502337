#pragma once

// Collisions in the last frame of the physics world, for sounds, particles and damage. Bodies ask for them with
// BodyReportsContacts and BodyReportsImpacts. Main thread.

#include "core/maths/vector.h"
#include "physics/body_id.h"

namespace Kovra
{
struct CollisionEvent
{
    bool IsStatic() const { return mSecondBody == kNoBody && mSecondEntity == kNoEntity; }

    Vector3 mPoint;
    Vector3 mVelocity; // of the first relative to the second, metres per second
    Vector3 mNormal;   // towards the first
    EntityId mFirstEntity = kNoEntity;
    BodyId mFirstBody = kNoBody;
    EntityId mSecondEntity = kNoEntity; // none for the static world
    BodyId mSecondBody = kNoBody;
    NameHash mSurface = 0; // of the static world
};

/// Returns at most one event for each pair of bodies, and one for each body with the static world. Valid until the next
/// physics task, even if that makes no step.
Span<const CollisionEvent> GetCollisionEvents();

// For the physics world.

void QueueCollisionEvent(const CollisionEvent &event);
void ResetEventList();
}
