#include "entity/classes/volumes/conveyor.h"

#include "core/streams/maths_io.h"
#include "core/streams/stored_arrays.h"
#include "entity/core/entity_class.h"
#include "physics/force_volumes.h"

namespace Kovra
{
ConveyorForceField::~ConveyorForceField()
{
    RemoveVolumes();
}

void ConveyorForceField::RemoveVolumes()
{
    for (ConveyorForceVolume *volume : mVolumes)
    {
        volume->SetActive(false); // or it would push once more
        volume->RemoveLater();
    }
    mVolumes.TruncateArray(0);
}

void ConveyorForceField::SetVolumesActive(bool isActive)
{
    for (ConveyorForceVolume *volume : mVolumes)
    {
        volume->SetActive(isActive);
    }
}

void ConveyorForceField::ReapplyState()
{
    RemoveVolumes();
    for (const TurnedBox &box : mBoxes)
    {
        const OrientedBox place = {box.mBounds.GetHalfExtents(),
                                   box.mBounds.GetCentre() + mPosition,
                                   QuaternionToRows(NormalisedQuaternion(box.mRotation))};
        auto *volume = mVolumes.GrowArray() ? new (std::nothrow) ConveyorForceVolume(mVelocity, place) : nullptr;
        if (volume)
        {
            mVolumes.AppendToArray(volume);
        }
    }
    VolumeBase::ReapplyState();
    SetVolumesActive(IsActive());
}

void ConveyorForceField::Read(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    if (version > 1)
    {
        return;
    }
    VolumeBase::Read(stream);
    mVelocity = ReadVector3(stream);
    mAngles = ReadVector3(stream);
    if (version == 0)
    {
        mAngles = QuaternionToEulerAngles(QuaternionFromMatrix3(MatrixFromDirection(Normalised(mVelocity))));
    }
    ReadStoredArray(stream, mBoxes, kStoredBoxSize, [&stream] { return ReadTurnedBox(stream); });
    SetUpdateListExcluded(true);
}

void ConveyorForceField::Write(Stream &stream) const
{
    WriteStreamU32(stream, 1);
    VolumeBase::Write(stream);
    WriteStreamVector3(stream, mVelocity);
    WriteStreamVector3(stream, mAngles);
    WriteStreamU32(stream, mBoxes.GetCount());
    for (const TurnedBox &box : mBoxes)
    {
        WriteTurnedBox(stream, box);
    }
}

extern const EntityClass KovraEntityClass_ForceField_Conveyor = {
    ConveyorForceField::kClass, "KovraEntityClass_ForceField_Conveyor", CreateEntity<ConveyorForceField>};
}
