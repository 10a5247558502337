#pragma once

#include "entity/core/client_object.h"
#include "entity/core/logic_block.h"
#include "physics/collision/volume_shapes.h"

namespace Kovra
{
/// How a camera behaves within a part of a level. Angles in radians.
struct CameraSettings
{
    enum class Mode : u32
    {
        Behind, // the character, from an angle of its own
        Fixed,  // at a place
        Path,   // between places
        ClosedPath,
    };
    static constexpr u32 kMostIds = 4;
    static constexpr u32 kPathPoints = 4;

    Mode mMode = Mode::Behind;
    u32 mFlags = 0;
    f32 mScale = 1;
    f32 mFieldOfView = kPi / 3;
    EntityId mTarget = kNoEntity;
    u32 mIdCount = 0;
    EntityId mIds[kMostIds] = {kNoEntity, kNoEntity, kNoEntity, kNoEntity};
    Vector3 mAngles{0, kPi / 6, 0};
    Vector3 mPoint;
    Vector3 mPath[kPathPoints];
    f32 mPathValue = 2;
    u32 mPathWord = 0;

    /// Returns the camera's position for a character at `subject`. Not for Behind.
    Vector3 FindPlace(const Vector3 &subject) const;

    /// Uses the values above if the data is of an unknown form.
    void TransferFields(RecordFields &fields) const;
};

struct CameraRegion
{
    VolumeShapeSet mVolume;
    u32 mPriority = 50;
    CameraSettings mSettings;
};

/// Switches its region on and off, on all machines.
class CameraVolume : public LogicBlock
{
public:
    static constexpr u16 kClass = 51;

    explicit CameraVolume(EntityId id);

    bool MirrorsStateToClient() const override { return true; }
    void TransferFields(RecordFields &fields) const override;

    CameraRegion mRegion;
};

class CameraVolumeClient : public ClientObject
{
public:
    explicit CameraVolumeClient(EntityId id);
    ~CameraVolumeClient() override;

    void Read(Stream &stream) override;

    /// Returns true if the volume contains the point, applies to the owner of the camera, and has a higher priority
    /// than bestPriority, which it then raises.
    bool FindBetterCameraVolume(const Vector3 &point, EntityId owner, i64 &bestPriority) const;

    EntityId mOwnerFilter = kNoEntity; // kNoEntity: for anybody
    CameraRegion mRegion;
};

/// Returns the volume of highest priority around a point, or null if there is none.
const CameraVolumeClient *FindCameraVolume(const Vector3 &point, EntityId owner);
}
