#pragma once

#include "core/maths/quaternion.h"
#include "entity/core/trigger_base.h"
#include "physics/collision/volume_shapes.h"

namespace Kovra
{
/// An object that a volume moves along with.
struct FollowedObject
{
    /// Moves the volume by the object's movement since the last call.
    void MoveVolume(VolumeShapeSet &volume, bool withRotation);

    EntityId mId = kNoEntity;
    Vector3 mPosition; // where it was last
    Quaternion mRotation;
};

/// Base of triggers that wait for somebody to be inside a volume.
class VolumeTriggerBase : public TriggerBase
{
public:
    enum TriggerFlags : u32
    {
        Triggered = 1,
        DisabledWhenUntriggered = 2,
        Inverted = 4, // triggers when the volume is empty
        HasClient = 8,
        FollowsRotation = 16,
    };

    VolumeTriggerBase(u16 classId, EntityId id) : TriggerBase(classId, id) {}

    void Update() override;
    bool IsKindOf(u16 classId) const override;
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    void TransferFields(RecordFields &fields) const override;
    bool MirrorsStateToClient() const override { return (mTriggerFlags & HasClient) != 0; }
    void ReplicateState(EntityId player, bool reliable) override;
    bool IsTriggered() const override { return (mTriggerFlags & Triggered) != 0; }

    virtual bool ContainsPoint(const Vector3 &point) const { return mVolume.ContainsPoint(point); }

    VolumeShapeSet mVolume;
    EntityId mFilter = kNoEntity; // the entity it waits for, in classes that support this
    u32 mTriggerFlags = DisabledWhenUntriggered;
    EntityId mOccupant = kNoEntity;
    f32 mHoldTime = -1; // seconds until it untriggers even if somebody is inside; negative: never
    FollowedObject mFollowed;

protected:
    /// Returns an entity that is inside, or kNoEntity.
    virtual EntityId SelectOccupant() = 0;
    /// Returns how many are inside, in classes that support this.
    virtual u32 CountOccupants() { return 0; }
    /// Returns true to skip this frame's update.
    virtual bool SkipUpdate() { return false; }

    bool ShouldTrigger() override;
    bool ShouldUntrigger() override;
    void OnActivate() override;
    void OnDeactivate() override;
    void OnUntrigger() override;
    void OnDestroy() override;
    void WriteClientState(Stream &stream) const override;

private:
    static constexpr f32 kNever = 1e30f;

    f32 mUntriggerTime = kNever; // game clock
};
}
