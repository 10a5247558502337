#include "game/cameras/places/camera_volume.h"

#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_record.h"

#include <algorithm>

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

void CameraSettings::Read(Stream &stream)
{
    constexpr u32 kClosedPathFlag = 0x10;
    *this = {};
    const u32 version = ReadStreamU32(stream);
    if (version != 1 && version != 2)
    {
        return;
    }
    const u32 mode = ReadStreamU32(stream);
    mFlags = ReadStreamU32(stream);
    mScale = ReadStreamF32(stream);
    mFieldOfView = ReadStreamF32(stream);
    mTarget = ReadStreamU32(stream);
    const u32 idCount = version == 2 ? ReadStreamCount(stream, sizeof(u32)) : 0;
    mScale = version == 2 ? mScale : 2;
    for (u32 i = 0; i < idCount; ++i)
    {
        const EntityId id = ReadStreamU32(stream);
        if (i < kMostIds)
        {
            mIds[i] = id;
        }
    }
    mIdCount = std::min(idCount, kMostIds);

    const u32 form = ReadStreamU32(stream);
    mMode = static_cast<Mode>(mode);
    if (mMode == Mode::Behind && form == 0)
    {
        mAngles = ReadVector3(stream);
    }
    else if (mMode == Mode::Fixed && form == 0)
    {
        mPoint = ReadVector3(stream);
    }
    else if ((mMode == Mode::Path || mMode == Mode::ClosedPath) && form <= 2)
    {
        for (Vector3 &point : mPath)
        {
            point = ReadVector3(stream);
        }
        mPathValue = form >= 1 ? ReadStreamF32(stream) : mPathValue;
        mPathWord = form == 2 ? ReadStreamU32(stream) : 0;
    }
    else
    {
        *this = {};
    }
    if (mFlags & kClosedPathFlag)
    {
        mMode = mMode == Mode::Path ? Mode::ClosedPath : mMode;
        mFlags &= ~kClosedPathFlag;
    }
}

void CameraSettings::Write(Stream &stream) const
{
    WriteStreamU32(stream, 2);
    WriteStreamU32(stream, static_cast<u32>(mMode));
    WriteStreamU32(stream, mFlags);
    WriteStreamF32(stream, mScale);
    WriteStreamF32(stream, mFieldOfView);
    WriteStreamU32(stream, mTarget);
    WriteStreamU32(stream, mIdCount);
    for (u32 i = 0; i < mIdCount; ++i)
    {
        WriteStreamU32(stream, mIds[i]);
    }
    const bool isPath = mMode == Mode::Path || mMode == Mode::ClosedPath;
    WriteStreamU32(stream, isPath ? 2 : 0);
    if (!isPath)
    {
        WriteStreamVector3(stream, mMode == Mode::Fixed ? mPoint : mAngles);
        return;
    }
    for (const Vector3 &point : mPath)
    {
        WriteStreamVector3(stream, point);
    }
    WriteStreamF32(stream, mPathValue);
    WriteStreamU32(stream, mPathWord);
}

// The record that both halves read

/// Reads records of older versions, which hold only boxes.
static void ReadBoxes(Stream &stream, CameraRegion &region)
{
    const u32 version = ReadStreamU32(stream);
    if (version > 2)
    {
        return;
    }
    constexpr u32 kBoxSize = 10 * sizeof(f32);
    for (u32 count = version >= 1 ? ReadStreamCount(stream, kBoxSize) : 0; count > 0; --count)
    {
        const Vector3 low = ReadVector3(stream), high = ReadVector3(stream);
        const Quaternion rotation = ReadQuaternion(stream);
        const Bounds box = {{low.x, high.x}, {low.y, high.y}, {low.z, high.z}};
        region.mVolume.AddShape(new (std::nothrow) VolumeBox(box, rotation));
    }
    region.mPriority = version >= 2 ? ReadStreamU32(stream) : CameraRegion().mPriority;
}

static void ReadRecord(Stream &stream, LogicBlock &logic, CameraRegion &region)
{
    i32 version = static_cast<i32>(ReadStreamU32(stream));
    if (version >= static_cast<i32>(kFirstGameVersion))
    {
        version = static_cast<i32>(ReadStreamU32(stream));
    }
    logic.LogicBlock::Read(stream);
    region.mVolume.Clear();
    if (version <= 0)
    {
        ReadBoxes(stream, region);
    }
    else
    {
        region.mVolume.Read(stream);
        region.mPriority = ReadStreamU32(stream);
    }
    region.mSettings.Read(stream);
}

CameraVolume::CameraVolume(EntityId id) : LogicBlock(kClass, id)
{
    SetUpdateListExcluded(true);
}

void CameraVolume::Read(Stream &stream)
{
    ReadRecord(stream, *this, mRegion);
}

void CameraVolume::Write(Stream &stream) const
{
    WriteStreamU32(stream, 1);
    LogicBlock::Write(stream);
    mRegion.mVolume.Write(stream);
    WriteStreamU32(stream, mRegion.mPriority);
    mRegion.mSettings.Write(stream);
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
    LogicBlock entity(CameraVolume::kClass, kReaderId);
    ReadRecord(stream, entity, mRegion);
    mOwnState = entity.GetEffectiveState();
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
