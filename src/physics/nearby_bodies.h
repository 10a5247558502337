#pragma once

// Which bodies are around, as somebody sees them who has to get past. Main thread, between the steps of the world.

#include "core/containers/dynamic_array.h"
#include "physics/body_id.h"
#include "physics/collision/oriented_box.h"

namespace Kovra
{
/// A body as it was when the list was made.
struct NearbyBody
{
    EntityId mEntity;
    BodyId mBody;
    OrientedBox mBox;
    Vector3 mVelocity; // metres per second
};

/// Replaces the list with all bodies that meet the box and have one of these categories. Bodies that let others pass
/// aren't among them, nor the static world.
void CollectNearbyBodies(DynamicArray<NearbyBody> &outBodies, const Bounds &box, u32 categories);

/// Who takes along what stands on him. kNoEntity: it stands on nobody.
EntityId FindBodyCarrier(BodyId body);
}
