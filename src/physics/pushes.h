#pragma once

// Pushes all bodies in a place, for blasts, wind and traps. Main thread, between the steps of the world.

#include "core/containers/dynamic_array.h"
#include "core/maths/bounds.h"
#include "physics/body_id.h"

namespace Kovra
{
struct PushableBody
{
    BodyId mId;
    EntityId mOwner;
    Vector3 mCentre; // of mass
};

/// Replaces the list with the free and frame-moved bodies whose bounds meet the box.
void CollectPushableBodies(DynamicArray<PushableBody> &outBodies, const Bounds &box);
/// impulse: kilogram metres per second. Ignores a body that was removed.
void PushBody(BodyId body, const Vector3 &impulse, const Vector3 &point);
}
