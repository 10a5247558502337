#include "entity/core/volume_trigger_base.h"

#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/core/entity_lists.h"
#include "entity/core/volume_base.h"
#include "entity/messages/creation_data.h"
#include "entity/messages/message_router.h"
#include "entity/values/typed_value.h"

namespace Kovra
{
namespace
{
constexpr u16 kVolumeTriggerClass = 78;

enum PropertyKey : NameHash
{
    OccupantProperty = 0xD136BC23,
    OccupantCountProperty = 0x1E6BD8B3,
};
}

void FollowedObject::MoveVolume(VolumeShapeSet &volume, bool withRotation)
{
    BaseEntity *object = FindEntity(mId);
    Vector3 position;
    if (!object || !GetEntityPosition(*object, position))
    {
        return;
    }
    Quaternion rotation;
    const bool isTurned = withRotation && GetEntityRotation(*object, rotation) &&
                          __builtin_memcmp(&rotation, &mRotation, sizeof(rotation)) != 0;
    if (!isTurned && position == mPosition)
    {
        return;
    }
    const Quaternion turn = isTurned ? rotation * ConjugateQuaternion(mRotation) : Quaternion();
    volume.Transform(turn, position - RotateVector3ByQuaternion(turn, mPosition));
    mPosition = position;
    mRotation = isTurned ? rotation : mRotation;
}

bool VolumeTriggerBase::IsKindOf(u16 classId) const
{
    return classId == kVolumeTriggerClass || TriggerBase::IsKindOf(classId);
}

void VolumeTriggerBase::Update()
{
    if (SkipUpdate())
    {
        return;
    }
    if (mFollowed.mId != kNoEntity)
    {
        mFollowed.MoveVolume(mVolume, (mTriggerFlags & FollowsRotation) != 0);
    }
    TriggerBase::Update();
}

bool VolumeTriggerBase::ShouldTrigger()
{
    if (IsTriggered())
    {
        return false;
    }
    const EntityId occupant = SelectOccupant();
    const bool isOccupied = occupant != kNoEntity;
    if (isOccupied == ((mTriggerFlags & Inverted) != 0))
    {
        return false;
    }
    mTriggerFlags |= Triggered;
    mOccupant = occupant;
    mUntriggerTime = mHoldTime >= 0 ? gFrameTimer.mScaledTime + mHoldTime : kNever;
    return true;
}

bool VolumeTriggerBase::ShouldUntrigger()
{
    if (!IsTriggered())
    {
        return false;
    }
    const bool isOccupied = SelectOccupant() != kNoEntity;
    return isOccupied == ((mTriggerFlags & Inverted) != 0) || gFrameTimer.mScaledTime > mUntriggerTime;
}

void VolumeTriggerBase::OnActivate()
{
    if ((mTriggerFlags & HasClient) && IsActive()) // its links may have switched it back
    {
        SendToClientObjects(*this, MessageId::Activate);
    }
    TriggerBase::OnActivate();
}

void VolumeTriggerBase::OnDeactivate()
{
    if ((mTriggerFlags & HasClient) && !IsActive())
    {
        SendToClientObjects(*this, MessageId::Deactivate);
    }
}

void VolumeTriggerBase::OnUntrigger()
{
    mTriggerFlags &= ~u32(Triggered);
    TriggerBase::OnUntrigger(); // whoever hears of it may still ask who was inside
    mOccupant = kNoEntity;
    if (mTriggerFlags & DisabledWhenUntriggered)
    {
        SetEntityEnabled(false);
    }
}

void VolumeTriggerBase::OnDestroy()
{
    if (mTriggerFlags & HasClient)
    {
        SendToClientObjects(*this, MessageId::Destroy);
    }
    TriggerBase::OnDestroy();
}

bool VolumeTriggerBase::GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query)
{
    switch (key)
    {
    case OccupantProperty:
        outValue.AssignEntityRefValue({mOccupant, 2});
        return true;
    case OccupantCountProperty:
        outValue.AssignIntValue(static_cast<i32>(CountOccupants()));
        return true;
    default:
        return TriggerBase::GetProperty(key, outValue, query);
    }
}

void VolumeTriggerBase::ReplicateState(EntityId player, bool reliable)
{
    if (mTriggerFlags & HasClient)
    {
        MemoryStream &stream = GetScratchStream();
        WriteClientState(stream);
        SendCreationData(*this, stream, player, reliable);
    }
}

void VolumeTriggerBase::WriteClientState(Stream &stream) const
{
    TriggerBase::WriteClientState(stream);
    WriteStreamU32(stream, mTriggerFlags);
    WriteStreamU32(stream, mFilter);
    WriteStreamF32(stream, mHoldTime);
    WriteRecord(stream, mVolume);
}

void VolumeTriggerBase::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Version(5);
    TriggerBase::TransferFields(fields);
    fields(mTriggerFlags, mFilter);
    fields.If(version >= 1, mFollowed.mId);
    fields.If(version >= 2, mFollowed.mPosition, mFollowed.mRotation);
    fields.If(version >= 3, mOccupant);
    fields.Unused(version < 4 ? 1 : 0);
    if (version >= 5)
    {
        fields(mHoldTime);
        fields.Set(mUntriggerTime, gFrameTimer.mScaledTime + fields.Value(mUntriggerTime - gFrameTimer.mScaledTime));
    }
    fields(mVolume);
}
}
