#pragma once

// States that the entity half of an object sends regularly. Each class begins its payload of MessageId::ClassState with
// one of these. Layouts can't change.

#include "core/maths/quaternion.h"

namespace Kovra
{
enum ObjectStateBits : u32
{
    ObjectIsDamageable = 1,
    ObjectHasAi = 2,
    ObjectStatusIsOver = 4,
};

/// For props and pickups.
struct ObjectStatePayload
{
    u32 mBits = 0; // ObjectStateBits
    Quaternion mRotation;
    Vector3 mPosition;
    f32 mHealth = 0;
    NameHash mModel = 0;
    NameHash mAnimation = 0;
    u32 mAnimationFlags = 0;
    u32 mStateFlags = 0; // PhysicalObject::StateFlags
    EntityId mAttachParent = kNoEntity;
    u32 mAttachParameter = 0;
    NameHash mBlueprintName = 0; // 0: unchanged
    NameHash mStatusEffect = 0;
};
static_assert(sizeof(ObjectStatePayload) == 68);

/// For characters and vehicles, which animate themselves.
struct BasicObjectStatePayload
{
    u32 mBits = 0; // only bit 0 has the same meaning for all
    Quaternion mRotation;
    Vector3 mPosition;
    f32 mHealth = 0;
    u32 mStateFlags = 0;
    EntityId mAttachParent = kNoEntity;
    u32 mAttachParameter = 0;
    NameHash mBlueprintName = 0;
};
static_assert(sizeof(BasicObjectStatePayload) == 52);

/// For lifts and projectiles, whose client halves are created from it.
struct FullObjectStatePayload
{
    Quaternion mRotation;
    Vector3 mPosition;
    f32 mHealth = 0;
    NameHash mModelParts[3] = {};
    NameHash mAnimation = 0;
    u32 mAnimationFlags = 0;
    f32 mAnimationTime = 0;
    f32 mAnimationRate = 1;
    u32 mStateFlags = 0;
    EntityId mAttachParent = kNoEntity;
    u32 mAttachParameter = 0;
    NameHash mBlueprintName = 0;
    u16 mClockSpeed = 100;
    u8 mClockCycle = 0;
    u8 mUnused = 0;
};
static_assert(sizeof(FullObjectStatePayload) == 80);
}
