#pragma once

// Lists the bodies around a character who has to get past them. Main thread, between the steps of the world.

#include "core/containers/dynamic_array.h"
#include "physics/body_id.h"
#include "physics/collision/oriented_box.h"

namespace Kovra
{
class PhysicsComponent;

/// A body as it was when the list was made.
struct NearbyBody
{
    EntityId mEntity;
    BodyId mBody;
    OrientedBox mBox;
    Vector3 mVelocity; // metres per second
};

/// Replaces the list with all bodies that meet the box and have one of these categories. Leaves out bodies that let
/// others pass, bodies without an owner, and the static world.
void CollectNearbyBodies(DynamicArray<NearbyBody> &outBodies, const Bounds &box, u32 categories);

/// Returns the entity on which the body rides, or kNoEntity. The component may be null.
EntityId FindBodyCarrier(BodyId body);
EntityId FindBodyCarrier(const PhysicsComponent *component);
}
