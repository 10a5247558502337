#include "game/objects/damage_volume.h"

#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/core/entity_class.h"
#include "entity/core/turned_box.h"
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

/// The record begins with that of a logic entity, whose version also tells how this one goes on.
void MultiDamageVolume::TransferFields(RecordFields &fields) const
{
    const u32 logicVersion = TransferLogicRecord(fields);
    const u32 version = fields.Value(2u);
    fields(mDamageFlags, mShapeFlags);
    const u32 boxCount = version == 0 ? fields.Value(0u) : 0;
    fields(mDamage);
    fields.If(version >= 2, mFollowed.mId, mFollowed.mPosition, mFollowed.mRotation);
    if (version >= 1)
    {
        fields(mVolume);
    }
    else
    {
        for (u32 left = CheckStreamCount(fields.GetStream(), boxCount, kStoredBoxSize); left > 0; --left)
        {
            TurnedBox box;
            fields(box);
            fields.Edit(mVolume).AddShape(new (std::nothrow) VolumeBox(box.mBounds, box.mRotation));
        }
        fields.Set(mShapeFlags, mShapeFlags & ~3u);
    }
    if (logicVersion >= 4)
    {
        const u32 ownVersion = fields.Value(6u);
        fields(mInterval);
        fields.If(ownVersion >= 5, mIsInverted);
        fields.If(ownVersion >= 6, mDamageType);
    }
    fields.Set(mDamageFlags, mDamageFlags | (logicVersion <= 1 ? DealsDamage : 0u));
}

extern const EntityClass KovraEntityClass_MultiDamageVolume = {
    MultiDamageVolume::kClass, "KovraEntityClass_MultiDamageVolume", CreateEntity<MultiDamageVolume>};
}
