#include "physics/force_volumes.h"

#include "core/containers/object_table.h"
#include "physics/integration.h"
#include "physics/physics_world.h"

namespace Kovra
{
static ObjectTable<ForceVolume> sVolumes(16);
static i32 sNextSerial = 0;

ForceVolume::ForceVolume() : mSerial(sNextSerial++)
{
    sVolumes.InsertHashTableEntry(u32(mSerial), this);
}

ForceVolume::~ForceVolume()
{
    sVolumes.RemoveHashTableEntry(u32(mSerial), this);
}

void ConveyorForceVolume::Apply()
{
    const Vector3 motion = gPhysicsWorld.mDilation * kPhysicsStep * mVelocity;
    QueryBodiesInBox(mBodies, GetOrientedBoxBounds(mBox), SweepFreeBodies | SweepFrameMovedBodies | SweepPassingBodies);
    for (PhysicsBody *body : mBodies)
    {
        if (!IntersectOrientedBoxes(mBox, body->GetBox()))
        {
            continue;
        }
        if (body->mKind == BodyKind::FrameMoved)
        {
            body->mConveyedMotion += motion;
            continue;
        }
        WakePhysicsBody(*body);
        KeepCentreOutOfWorld(*body, std::exchange(body->mPosition, body->mPosition + motion));
    }
}

void ApplyForceVolumes()
{
    for (ForceVolume *volume : sVolumes)
    {
        if (volume->mIsActive)
        {
            volume->Apply();
        }
        if (volume->mIsRemoved)
        {
            delete volume;
        }
    }
}

void DestroyAllForceVolumes()
{
    for (ForceVolume *volume : sVolumes)
    {
        delete volume;
    }
    sNextSerial = 0;
}
}
