#pragma once

// Marks that shots leave on what they hit. Main thread.

#include "core/maths/vector.h"

namespace Kovra
{
struct EntityMessage;

/// Payload of MessageId::HitRecord: a shot or an explosion has hit the level. The layout can't change.
struct ImpactRecord
{
    u32 mTag = 0;
    NameHash mDamageType = 0; // or the effect of what has exploded
    NameHash mWeapon = 0;     // or item
    EntityId mShooter = kNoEntity;
    EntityId mSecondId = kNoEntity;
    u32 mUnused = 0;
    f32 mHundred = 100;
    Vector3 mPosition;
    Vector3 mDirection; // of flight
    Vector3 mNormal;
    NameHash mEffect = 0;
    NameHash mMaterial = 0;
    u16 mSurfaceFlags = 0;
    u16 mAlsoUnused = 0;
    u32 mCameraShake = 0; // of thrown items
};
static_assert(sizeof(ImpactRecord) == 80);

/// The record of MessageId::HitRecord or PackedHitRecord. False when the payload is damaged.
[[nodiscard]] bool ReadImpactRecord(const EntityMessage &message, ImpactRecord &outRecord);
/// For a multiplayer game the packed form. Null when there are no messages left.
[[nodiscard]] EntityMessage *CreateImpactMessage(const ImpactRecord &record);

/// A mark, with what else belongs to such a hit: the owner of the decals chooses by the names.
struct DecalRequest
{
    Vector3 mPosition;
    Vector3 mDirection;
    Vector3 mNormal;
    NameHash mEffect = 0;
    NameHash mDecalSet = 0; // 0: the surface has none
    NameHash mMaterial = 0;
    EntityId mInstigator = kNoEntity;
    EntityId mStruck = kNoEntity; // none: the level
    i32 mPart = -1;
};

/// Entered by their owners at start-up; null: not built yet.
extern void (*gSpawnDecal)(const DecalRequest &request);
extern void (*gStartCameraShakeAt)(NameHash shake, const Vector3 &position);

/// A mark on a surface of the level.
void SpawnSurfaceDecal(const Vector3 &position, const Vector3 &direction, const Vector3 &normal, NameHash effect,
                       NameHash material, EntityId instigator);

/// What this machine shows of an impact: those that nobody can see leave nothing.
void ShowImpactRecord(const ImpactRecord &record);

/// Start-up: lets this machine show the impacts that the host tells about.
void StartImpacts();
}
