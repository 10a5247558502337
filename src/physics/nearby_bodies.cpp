#include "physics/nearby_bodies.h"

#include "physics/body_sweep.h"
#include "physics/physics_component.h"
#include "physics/physics_world.h"

namespace Kovra
{
void CollectNearbyBodies(DynamicArray<NearbyBody> &outBodies, const Bounds &box, u32 categories)
{
    static DynamicArray<PhysicsBody *> sFound; // keeps its memory
    outBodies.TruncateArray(0);
    QueryBodiesInBox(sFound, box, SweepBodies);
    for (const PhysicsBody *body : sFound)
    {
        if (!(body->mCategory & categories) || body->Has(BodyPassesOthers) || body->mOwner == kNoEntity)
        {
            continue;
        }
        const Vector3 velocity =
            body->mKind == BodyKind::FrameMoved ? body->mFrameVelocity : body->mLinearVelocity / kPhysicsStep;
        outBodies.GrowAndAppend({body->mOwner, body->mId, body->GetBox(), velocity});
    }
}

EntityId FindBodyCarrier(BodyId id)
{
    const PhysicsBody *body = FindPhysicsBodyById(id);
    return body && body->mCarrier != kNoBody ? FindBodyOwner(body->mCarrier) : kNoEntity;
}

EntityId FindBodyCarrier(const PhysicsComponent *component)
{
    return component ? FindBodyCarrier(component->GetBodyId()) : kNoEntity;
}
}
