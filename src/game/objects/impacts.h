#pragma once

// Marks that shots leave on what they hit. Main thread.

#include "core/maths/vector.h"

namespace Kovra
{
struct EntityMessage;

/// Sound of a bullet that narrowly misses the listener.
inline constexpr char kPassingBulletSound[] = "Bullet.Passes";

/// First part of both impact records. Layouts can't change.
struct ImpactBase
{
    u32 mTag = 0;
    NameHash mDamageType = 0; // or the exploded thing's effect
    NameHash mWeapon = 0;     // or item
    EntityId mShooter = kNoEntity;
    EntityId mSecondId = kNoEntity;
    i32 mShot = 0; // serial of a player's shot
    f32 mAmount = 0;
    Vector3 mPosition;
    Vector3 mDirection; // of flight
    Vector3 mNormal;
    NameHash mEffect = 0;
};

/// Payload of MessageId::HitRecord: a shot or an explosion has hit the level.
struct ImpactRecord : ImpactBase
{
    NameHash mMaterial = 0;
    u16 mSurfaceFlags = 0;
    u16 mUnused = 0;
    u32 mCameraShake = 0; // of thrown items
};
static_assert(sizeof(ImpactRecord) == 80);

/// Payload of MessageId::EntityHit: a shot or an explosion has hit the receiving object. It does no damage.
struct EntityImpactRecord : ImpactBase
{
    EntityId mTarget = kNoEntity;
    NameHash mMaterialEffect = 0; // of the place that was hit
};
static_assert(sizeof(EntityImpactRecord) == 76);

// Read either form of the message. Return false if the payload is damaged.
[[nodiscard]] bool ReadImpactRecord(const EntityMessage &message, ImpactRecord &outRecord);
[[nodiscard]] bool ReadImpactRecord(const EntityMessage &message, EntityImpactRecord &outRecord);
// Use the packed form in multiplayer games. Return null if no message is free.
[[nodiscard]] EntityMessage *CreateImpactMessage(const ImpactRecord &record);
[[nodiscard]] EntityMessage *CreateImpactMessage(const EntityImpactRecord &record);

/// Describes a mark and the hit that made it. The owner of the decals chooses the mark by the names.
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
    i32 mBone = -1; // of the struck object, if known
};

/// Finds the surface's data, which name its effect and marks. Returns null if there are none.
const struct Blueprint *FindStruckSurface(const DecalRequest &request);

/// Shows a hit: the mark, and the particles that fly out of the surface.
void ShowImpact(const DecalRequest &request);

/// Entered by the decals' owner at start-up. Null: no marks.
extern void (*gSpawnDecal)(const DecalRequest &request);

/// Calls ShowImpact for a surface of the level.
void SpawnSurfaceDecal(const Vector3 &position, const Vector3 &direction, const Vector3 &normal, NameHash effect,
                       NameHash material, EntityId instigator);

/// Leaves a mark without the effects of a shot, and plays the surface's sound. volume: 0 to 1.
void SpawnSurfaceMark(const Vector3 &position, const Vector3 &direction, const Vector3 &normal, NameHash effect,
                      NameHash material, EntityId instigator, f32 volume);

/// Shows an impact on this machine. Shots out of sight leave no mark.
void ShowImpactRecord(const ImpactRecord &record);

/// Start-up: shows the impacts that the host sends.
void StartImpacts();
}
