#include "entity/classes/volumes/conveyor.h"

#include "core/streams/record_fields.h"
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

void ConveyorForceField::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(1u);
    if (version > 1)
    {
        return;
    }
    VolumeBase::TransferFields(fields);
    fields(mVelocity, mAngles);
    if (version == 0)
    {
        const Matrix3 direction = MatrixFromDirection(Normalised(mVelocity));
        fields.Set(mAngles, QuaternionToEulerAngles(QuaternionFromMatrix3(direction)));
    }
    fields(mBoxes);
}

extern const EntityClass KovraEntityClass_ForceField_Conveyor = {
    ConveyorForceField::kClass, "KovraEntityClass_ForceField_Conveyor", CreateEntity<ConveyorForceField>};
}
