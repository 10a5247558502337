#include "physics/pushes.h"

#include "physics/physics_world.h"

namespace Kovra
{
void CollectPushableBodies(DynamicArray<PushableBody> &outBodies, const Bounds &box)
{
    DynamicArray<PhysicsBody *> bodies;
    QueryBodiesInBox(bodies, box, SweepFreeBodies | SweepFrameMovedBodies | SweepPassingBodies);
    outBodies.TruncateArray(0);
    for (const PhysicsBody *body : bodies)
    {
        outBodies.GrowAndAppend({body->mId, body->mOwner, body->mPosition});
    }
}

void PushBody(BodyId id, const Vector3 &impulse, const Vector3 &point)
{
    PhysicsBody *body = FindPhysicsBodyById(id);
    if (!body || !body->IsMovable())
    {
        return;
    }
    if (body->mKind == BodyKind::FrameMoved)
    {
        body->mFrameVelocity += impulse * body->mInverseMass;
    }
    ApplyImpulseAtArm(*body, point - body->mPosition, impulse * kPhysicsStep);
    WakePhysicsBody(*body);
}
}
