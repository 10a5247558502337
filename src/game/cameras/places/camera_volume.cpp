#include "game/cameras/places/camera_volume.h"

#include "core/streams/record_fields.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_record.h"
#include "entity/core/turned_box.h"

#include <algorithm>
#include <utility>

namespace Kovra
{
static constinit ClassInstanceTable<CameraVolumeClient> sCameraVolumes{8};

// Settings

Vector3 CameraSettings::FindPlace(const Vector3 &subject) const
{
    if (mMode != Mode::Path && mMode != Mode::ClosedPath)
    {
        return mPoint;
    }
    Vector3 nearest = mPath[0];
    const u32 count = mMode == Mode::ClosedPath ? kPathPoints : kPathPoints - 1;
    for (u32 i = 0; i < count; ++i)
    {
        const Vector3 &start = mPath[i], way = mPath[(i + 1) % kPathPoints] - start;
        const f32 length = Dot3(way, way);
        const f32 part = length > 0 ? std::clamp(Dot3(subject - start, way) / length, 0.0f, 1.0f) : 0;
        const Vector3 place = start + way * part;
        nearest = Length3(place - subject) < Length3(nearest - subject) ? place : nearest;
    }
    return nearest;
}

void CameraSettings::TransferFields(RecordFields &fields) const
{
    constexpr u32 kClosedPathFlag = 0x10;
    fields.Set(*this, {});
    const u32 version = fields.Value(2u);
    if (version != 1 && version != 2)
    {
        return;
    }
    fields(mMode, mFlags, mScale, mFieldOfView, mTarget);
    fields.Set(mScale, version == 2 ? mScale : 2);
    const u32 idCount = version == 2 ? fields.Count(mIdCount, sizeof(EntityId)) : 0;
    for (u32 i = 0; i < idCount; ++i)
    {
        i < kMostIds ? fields(mIds[i]) : fields.Unused(sizeof(EntityId));
    }
    fields.Set(mIdCount, std::min(idCount, kMostIds));

    const bool isPath = mMode == Mode::Path || mMode == Mode::ClosedPath;
    const u32 form = fields.Value(isPath ? 2u : 0u);
    if (isPath && form <= 2)
    {
        fields(mPath);
        fields.If(form >= 1, mPathValue);
        fields.If(form == 2, mPathWord);
    }
    else if ((mMode == Mode::Behind || mMode == Mode::Fixed) && form == 0)
    {
        fields(mMode == Mode::Fixed ? mPoint : mAngles);
    }
    else
    {
        fields.Set(*this, {});
    }
    if (mFlags & kClosedPathFlag)
    {
        fields.Set(mMode, mMode == Mode::Path ? Mode::ClosedPath : mMode);
        fields.Set(mFlags, mFlags & ~kClosedPathFlag);
    }
}

// On the host

/// Reads records of older versions, which hold only boxes.
static void ReadBoxes(RecordFields &fields, CameraRegion &region)
{
    const u32 version = fields.Value(0u);
    if (version > 2)
    {
        return;
    }
    for (u32 left = version >= 1 ? fields.Count(0, kStoredBoxSize) : 0; left > 0; --left)
    {
        TurnedBox box;
        fields(box);
        region.mVolume.AddShape(new (std::nothrow) VolumeBox(box.mBounds, box.mRotation));
    }
    fields.If(version >= 2, region.mPriority);
}

CameraVolume::CameraVolume(EntityId id) : LogicBlock(kClass, id)
{
    SetUpdateListExcluded(true);
}

void CameraVolume::TransferFields(RecordFields &fields) const
{
    i32 version = fields.Value(1);
    if (version >= static_cast<i32>(kFirstGameVersion))
    {
        version = fields.Value(1);
    }
    LogicBlock::TransferFields(fields);
    version > 0 ? fields(mRegion.mVolume, mRegion.mPriority) : ReadBoxes(fields, fields.Edit(mRegion));
    fields(mRegion.mSettings);
}

// On every machine

CameraVolumeClient::CameraVolumeClient(EntityId id) : ClientObject(CameraVolume::kClass, id)
{
    sCameraVolumes.AddClassInstance(*this);
}

CameraVolumeClient::~CameraVolumeClient()
{
    sCameraVolumes.RemoveClassInstance(*this);
}

void CameraVolumeClient::Read(Stream &stream)
{
    CameraVolume entity(kReaderId);
    entity.Read(stream);
    mOwnState = entity.GetEffectiveState();
    mRegion = std::move(entity.mRegion);
}

bool CameraVolumeClient::FindBetterCameraVolume(const Vector3 &point, EntityId owner, i64 &bestPriority) const
{
    if (!IsActive() || mRegion.mPriority <= bestPriority || (mOwnerFilter != kNoEntity && mOwnerFilter != owner) ||
        !mRegion.mVolume.ContainsPoint(point))
    {
        return false;
    }
    bestPriority = mRegion.mPriority;
    return true;
}

const CameraVolumeClient *FindCameraVolume(const Vector3 &point, EntityId owner)
{
    const CameraVolumeClient *best = nullptr;
    i64 priority = -1;
    for (const CameraVolumeClient *volume : sCameraVolumes)
    {
        best = volume->FindBetterCameraVolume(point, owner, priority) ? volume : best;
    }
    return best;
}

extern const EntityClass KovraEntityClass_CameraVolume = {
    .mId = CameraVolume::kClass,
    .mName = "KovraEntityClass_CameraVolume",
    .mCreate = CreateEntity<CameraVolume>,
    .mCreateWithData = CreateClientWithData<CameraVolumeClient>,
};
}
