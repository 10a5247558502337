#pragma once

// A bullet on its way, for those who follow it: bullet_path.cpp lets it fly, bullet_impact.cpp says what it does to
// what it meets.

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
    const AmmoRecord *mAmmo;
    EntityId mShooter;
    i32 mSerial;
    bool mIsPlayers;
    bool mIsScoped;
    ShotScore &mScore; // of players' shots

    Vector3 mPosition;
    Vector3 mDirection;
    f32 mSpeed;
    f32 mPower;
    f32 mFullPower;
    f32 mTravelled = 0;
    bool mIsFirstImpact = true;
    // Who was hit already, and takes no more.
    EntityId mHitEntities[kMostPoints] = {};
    u32 mHitCount = 0;

    Vector3 mPoints[kMostPoints];
    u32 mPointCount = 0;
    u32 mLastRicochet = ~0u; // point; ~0: none
};

/// CastRay, but what moves is met where the bullet of gBulletTest will find it.
bool CastBulletRay(const RayQuery &query, RayHit &hit);

/// It hurts, leaves marks and goes on, or has no power left. Whoever was hit may be gone afterwards.
void ProcessBulletImpact(Bullet &bullet, const RayHit &hit);

/// The most damage that a player's bullet can do where the event says that it hit.
f32 ComputeMostDamage(const Firearm &weapon, const DamageEvent &event);
}
