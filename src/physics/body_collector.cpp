/*
 * Replaces the old snapshot with copies of the bodies that now stand in the derived class's box
 * and pass its filters, so the values grow old until the next call.
 */
#include "physics/body_collector.h"

#include "physics/collision/sweep.h"
#include "physics/physics_body.h"
#include "physics/physics_world.h"

namespace Kovra
{
void BodyCollector::UpdateBodies()
{
    mBodies.TruncateArray(0);
    DynamicArray<PhysicsBody *> bodies;
    QueryBodiesInBox(bodies, ComputeBox(), SweepBodies);
    for (const PhysicsBody *body : bodies)
    {
        if (!(body->mCategory & GroupMask()) || body->Has(BodyPassesOthers) || IsExcluded(body->mId))
        {
            continue;
        }
        const bool isFrameMoved = body->mKind == BodyKind::FrameMoved;
        const OrientedBox box = body->GetBox();
        // The velocity becomes metres a second: mFrameVelocity is that already, but
        // mLinearVelocity counts metres a step and is divided by the step's length.
        mBodies.GrowAndAppend({.mBody = body->mId,
                               .mOwner = body->mOwner,
                               .mKind = body->mKind,
                               .mIsCapsule = body->mShapeKind == BodyShapeKind::Capsule,
                               .mVelocity = isFrameMoved ? body->mFrameVelocity : body->mLinearVelocity / kPhysicsStep,
                               .mBox = box,
                               .mBounds = GetOrientedBoxBounds(box)});
    }
}
}
