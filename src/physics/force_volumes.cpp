#include "physics/force_volumes.h"

#include "core/containers/object_table.h"
#include "physics/physics_step.h"

namespace Kovra
{
static ObjectTable<ForceVolume> sVolumes(16);
static i32 sNextSerial = 0;
static void (*sMoveBodiesInBox)(const OrientedBox &box, const Vector3 &motion) = nullptr;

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
    if (sMoveBodiesInBox)
    {
        sMoveBodiesInBox(mBox, mVelocity * kPhysicsStep);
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

void SetBodyMover(void (*moveBodiesInBox)(const OrientedBox &box, const Vector3 &motion))
{
    sMoveBodiesInBox = moveBodiesInBox;
}
}
