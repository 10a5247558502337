#pragma once

// What the entity half of an object sends of itself again and again: the head of the payload of MessageId::ClassState.
// Each class has one of these forms at the front of its own record. Layouts can't change.

#include "core/maths/quaternion.h"

namespace Kovra
{
enum ObjectStateBits : u32
{
    ObjectIsDamageable = 1,
    ObjectHasAi = 2,
    ObjectStatusIsOver = 4,
};

/// Of props and pickups.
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
    NameHash mBlueprintName = 0; // 0: as before
    NameHash mStatusEffect = 0;
};
static_assert(sizeof(ObjectStatePayload) == 68);

/// Of characters and vehicles, which animate themselves.
struct BasicObjectStatePayload
{
    u32 mBits = 0; // bit 0 alone is the same for all
    Quaternion mRotation;
    Vector3 mPosition;
    f32 mHealth = 0;
    u32 mStateFlags = 0;
    EntityId mAttachParent = kNoEntity;
    u32 mAttachParameter = 0;
    NameHash mBlueprintName = 0;
};
static_assert(sizeof(BasicObjectStatePayload) == 52);

/// Of lifts and projectiles, whose client halves are made from it.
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
