#pragma once

// Marks that shots leave on what they hit. Main thread.

#include "core/maths/vector.h"

namespace Kovra
{
struct EntityMessage;

/// Sound of a bullet that just misses an ear.
inline constexpr char kPassingBulletSound[] = "Bullet.Passes";

/// What both kinds of impact begin with. Layouts can't change.
struct ImpactBase
{
    u32 mTag = 0;
    NameHash mDamageType = 0; // or the effect of what has exploded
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

/// Payload of MessageId::EntityHit: the same for an object, which gets it. It hurts nobody.
struct EntityImpactRecord : ImpactBase
{
    EntityId mTarget = kNoEntity;
    NameHash mMaterialEffect = 0; // of where it was hit
};
static_assert(sizeof(EntityImpactRecord) == 76);

// The record of either form of the message. False when the payload is damaged.
[[nodiscard]] bool ReadImpactRecord(const EntityMessage &message, ImpactRecord &outRecord);
[[nodiscard]] bool ReadImpactRecord(const EntityMessage &message, EntityImpactRecord &outRecord);
// For a multiplayer game the packed form. Null when there are no messages left.
[[nodiscard]] EntityMessage *CreateImpactMessage(const ImpactRecord &record);
[[nodiscard]] EntityMessage *CreateImpactMessage(const EntityImpactRecord &record);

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
    i32 mBone = -1; // of what was struck, if it is known
};

/// What the data say about the surface: its effect and its marks. Null without data.
const struct Blueprint *FindStruckSurface(const DecalRequest &request);

/// What a hit looks like: the mark, and what it throws out of the surface.
void ShowImpact(const DecalRequest &request);

/// Entered by their owners at start-up; null: nobody does it.
extern void (*gSpawnDecal)(const DecalRequest &request);

/// ShowImpact on a surface of the level.
void SpawnSurfaceDecal(const Vector3 &position, const Vector3 &direction, const Vector3 &normal, NameHash effect,
                       NameHash material, EntityId instigator);

/// Only the mark, of what is no shot, and how the surface sounds. volume: 0 to 1.
void SpawnSurfaceMark(const Vector3 &position, const Vector3 &direction, const Vector3 &normal, NameHash effect,
                      NameHash material, EntityId instigator, f32 volume);

/// What this machine shows of an impact: those that nobody can see leave nothing.
void ShowImpactRecord(const ImpactRecord &record);

/// Start-up: lets this machine show the impacts that the host tells about.
void StartImpacts();
}
