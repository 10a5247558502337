#include "game/objects/damage_volume.h"

#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "core/time/frame_timer.h"
#include "entity/core/entity_class.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/characters/damage_event.h"
#include "game/objects/game_physical_object.h"
#include "game/objects/object_hooks.h"
#include "game/objects/volume_occupants.h"
#include "physics/collision/object_tree.h"

namespace Kovra
{
void MultiDamageVolume::Hurt(const GamePhysicalObject &object) const
{
    constexpr f32 kLethalDamage = 1023;
    const bool isLethal = (mShapeFlags & IsLethal) != 0;
    DamageEvent event = MakeDamageEvent(mDamageType, object.GetId(), isLethal ? kLethalDamage : mDamage, GetId());
    event.mPosition = object.GetPosition();
    event.mDirection = -kWorldUp;
    event.mNormal = kWorldUp;
    event.mImpulse = 1;
    SendDamageEvent(event);
    // A downed character dies at once: a friend who came to help him would die too.
    if (const Actor *fallen = isLethal ? FindActor(event.mTarget) : nullptr;
        fallen && fallen->GetHealth() > 0 && fallen->GetPosture() == Posture::Down)
    {
        SendEntityMessage(*fallen, CreateEntityMessage(MessageId::MakeDead));
    }
}

static bool CanBeHurt(const GamePhysicalObject &object)
{
    return IsEntityLive(object) && object.IsDamageable() && object.GetHealth() > 0 && !gIsDamageOff;
}

/// Finds all targets before it hurts any: one that is hurt may be removed, and take others along.
void MultiDamageVolume::UpdateDamageVolume()
{
    mCountdown -= gFrameTimer.mScaledFrameTime;
    if (mCountdown > 0 && !(mShapeFlags & IsLethal))
    {
        return;
    }
    mCountdown = mInterval;
    DynamicArray<EntityId> found;
    const auto look = [&](const GamePhysicalObject &object)
    {
        if (CanBeHurt(object) && IsObjectInVolume(object, mVolume) != mIsInverted)
        {
            found.GrowAndAppend(object.GetId());
        }
    };
    if (!(mDamageFlags & DealsDamage))
    {
        return;
    }
    if (mIsInverted)
    {
        for (const GamePhysicalObject *object : GetGamePhysicalObjects())
        {
            look(*object);
        }
    }
    else if (!mVolume.GetShapes().IsEmpty())
    {
        const auto lookUp = [&](const CollidableObject &object)
        {
            if (const GamePhysicalObject *entity = FindGamePhysicalObject(object.GetRayEntity()))
            {
                look(*entity);
            }
        };
        BoxWalkObjects(GrowBounds(mVolume.GetBounds(), kObjectTreeMargin), lookUp);
    }
    for (const EntityId id : found)
    {
        if (const GamePhysicalObject *object = FindGamePhysicalObject(id))
        {
            Hurt(*object);
        }
    }
}

void MultiDamageVolume::Update()
{
    if (!IsEntityLive(*this))
    {
        return;
    }
    if (gFrameTimer.mScaledFrameTime > 0)
    {
        UpdateDamageVolume();
    }
    if (mFollowed.mId != kNoEntity)
    {
        mFollowed.MoveVolume(mVolume, (mShapeFlags & FollowsRotation) != 0);
    }
}

static void ReadOldBoxes(Stream &stream, u32 count, VolumeShapeSet &volume)
{
    constexpr u32 kBoxSize = 10 * sizeof(f32);
    count = CheckStreamCount(stream, count, kBoxSize);
    for (u32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        const Vector3 least = ReadVector3(stream), most = ReadVector3(stream);
        const Quaternion rotation = ReadQuaternion(stream);
        volume.AddShape(new (std::nothrow)
                            VolumeBox({{least.x, most.x}, {least.y, most.y}, {least.z, most.z}}, rotation));
    }
}

/// The record begins with that of a logic entity, whose version also tells how this one goes on.
void MultiDamageVolume::Read(Stream &stream)
{
    const u32 logicVersion = ReadLogicRecord(stream);
    const u32 version = ReadStreamU32(stream);
    mDamageFlags = ReadStreamU32(stream);
    mShapeFlags = ReadStreamU32(stream);
    const u32 boxCount = version == 0 ? ReadStreamU32(stream) : 0;
    mDamage = ReadStreamF32(stream);
    if (version >= 2)
    {
        mFollowed.mId = ReadStreamU32(stream);
        mFollowed.mPosition = ReadVector3(stream);
        mFollowed.mRotation = ReadQuaternion(stream);
    }
    mVolume.Clear();
    if (version >= 1)
    {
        mVolume.Read(stream);
    }
    else
    {
        ReadOldBoxes(stream, boxCount, mVolume);
        mShapeFlags &= ~3u;
    }
    if (logicVersion >= 4)
    {
        const u32 ownVersion = ReadStreamU32(stream);
        mInterval = ReadStreamF32(stream);
        mIsInverted = ownVersion >= 5 && ReadStreamBool(stream);
        mDamageType = ownVersion >= 6 ? ReadStreamU32(stream) : mDamageType;
    }
    else if (logicVersion <= 1)
    {
        mDamageFlags |= DealsDamage;
    }
}

void MultiDamageVolume::Write(Stream &stream) const
{
    LogicBlock::Write(stream);
    WriteStreamU32(stream, 2);
    WriteStreamU32(stream, mDamageFlags);
    WriteStreamU32(stream, mShapeFlags);
    WriteStreamF32(stream, mDamage);
    WriteStreamU32(stream, mFollowed.mId);
    WriteStreamVector3(stream, mFollowed.mPosition);
    WriteQuaternion(stream, mFollowed.mRotation);
    mVolume.Write(stream);
    WriteStreamU32(stream, 6);
    WriteStreamF32(stream, mInterval);
    WriteStreamBool(stream, mIsInverted);
    WriteStreamU32(stream, mDamageType);
}

extern const EntityClass KovraEntityClass_MultiDamageVolume = {
    MultiDamageVolume::kClass, "KovraEntityClass_MultiDamageVolume", CreateEntity<MultiDamageVolume>};
}
