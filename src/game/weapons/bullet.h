#pragma once

// A bullet in flight, for the files that follow it: bullet_path.cpp moves it, bullet_impact.cpp says what it does to
// what it hits.

#include "game/weapons/firearm.h"
#include "game/weapons/shot_score.h"
#include "game/weapons/shot_trails.h"

namespace Kovra
{
struct AmmoRecord;
struct DamageEvent;
struct RayHit;
struct RayQuery;

struct Bullet
{
    static constexpr u32 kMostPoints = ShotTrailRecord::kMostPoints;

    bool HasHit(EntityId entity) const;

    const Firearm &mWeapon;
    const AmmoRecord *mAmmo = nullptr;
    EntityId mShooter = kNoEntity;
    i32 mSerial = 0;
    bool mIsPlayers = true;
    bool mIsScoped = false;
    ShotScore &mScore; // of players' shots

    Vector3 mPosition;
    Vector3 mDirection;
    f32 mSpeed = 0;
    f32 mPower = mWeapon.mPenetrationPower;
    f32 mFullPower = mPower;
    f32 mTravelled = 0;
    bool mIsFirstImpact = true;
    // Entities that were hit already, and take no more damage.
    EntityId mHitEntities[kMostPoints] = {};
    u32 mHitCount = 0;

    Vector3 mPoints[kMostPoints];
    u32 mPointCount = 0;
    u32 mLastRicochet = ~0u; // point; ~0: none
};

/// Like CastRay, but meets moving objects where the bullet of gBulletTest will find them.
bool CastBulletRay(const RayQuery &query, RayHit &hit);

/// Does damage and leaves marks. The bullet goes on, or has no power left. The target may be gone afterwards.
void ProcessBulletImpact(Bullet &bullet, const RayHit &hit);

/// Returns true if the level's walls between two points are thin enough for the weapon's bullets.
bool PassesWalls(const Firearm &weapon, const Vector3 &from, const Vector3 &to);

/// Returns the most damage that a player's bullet can do at the point that the event names.
f32 ComputeMostDamage(const Firearm &weapon, const DamageEvent &event);
}
