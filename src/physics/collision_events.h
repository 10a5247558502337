#pragma once

// What has collided in the last frame of the physics world, for sounds, particles and damage. Bodies ask for it with
// BodyReportsContacts and BodyReportsImpacts. Main thread.

#include "core/maths/vector.h"
#include "physics/body_id.h"

namespace Kovra
{
struct CollisionEvent
{
    bool IsStatic() const { return mSecondBody == kNoBody && mSecondEntity == kNoEntity; }

    Vector3 mPoint;
    Vector3 mVelocity; // of the first as seen from the second, metres per second
    Vector3 mNormal;   // towards the first
    EntityId mFirstEntity = kNoEntity;
    BodyId mFirstBody = kNoBody;
    EntityId mSecondEntity = kNoEntity; // none for the static world
    BodyId mSecondBody = kNoBody;
    NameHash mSurface = 0; // of the static world
};

/// At most one for each pair of bodies, and one for each body with the static world. Until the next physics task, also
/// when that has no step to make.
Span<const CollisionEvent> GetCollisionEvents();

// For the physics world.

void QueueCollisionEvent(const CollisionEvent &event);
void ResetEventList();
}
