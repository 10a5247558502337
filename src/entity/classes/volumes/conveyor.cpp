#include "entity/classes/volumes/conveyor.h"

#include "core/streams/record_fields.h"
#include "entity/core/entity_class.h"
#include "physics/force_volumes.h"

namespace Kovra
{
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

ConveyorClient::~ConveyorClient()
{
    SetVolumesActive(false); // or they would push once more
    for (ConveyorForceVolume *volume : mVolumes)
    {
        volume->RemoveLater();
    }
}

void ConveyorClient::SetVolumesActive(bool isActive)
{
    for (ConveyorForceVolume *volume : mVolumes)
    {
        volume->SetActive(isActive);
    }
}

void ConveyorClient::Read(Stream &stream)
{
    ConveyorForceField entity(kReaderId);
    entity.Read(stream);
    for (const TurnedBox &box : entity.mBoxes)
    {
        const OrientedBox place = {box.mBounds.GetHalfExtents(),
                                   box.mBounds.GetCentre() + entity.mPosition,
                                   QuaternionToRows(NormalisedQuaternion(box.mRotation))};
        auto *volume = mVolumes.GrowArray() ? new (std::nothrow) ConveyorForceVolume(entity.mVelocity, place) : nullptr;
        if (volume)
        {
            mVolumes.AppendToArray(volume);
        }
    }
    mOwnState = entity.GetEffectiveState();
    SetVolumesActive(IsActive());
}

extern const EntityClass KovraEntityClass_ForceField_Conveyor = {
    .mId = ConveyorForceField::kClass,
    .mName = "KovraEntityClass_ForceField_Conveyor",
    .mCreate = CreateEntity<ConveyorForceField>,
    .mCreateWithData = CreateClientWithData<ConveyorClient>,
};
}
