#pragma once

// The path of one bullet. A player's bullet falls, is slowed down by what it goes through, and ricochets; all others
// fly straight to the first thing that they hit.
//
// Main thread; a bullet's messages are delivered within the call, so shooter and target may be gone afterwards.

#include "core/maths/vector.h"

namespace Kovra
{
class Firearm;
struct RayHit;

/// How a surface affects bullets, from its blueprint. Costs are in power.
struct PenetrationParams
{
    f32 mBaseCost = 20;
    f32 mCostPerMetre = 100;
    f32 mRicochetCost = 1;
    f32 mMinAngle = 0.5f, mMaxAngle = 1; // of a ricochet, radians from the normal
    f32 mDeflection = 0.3f;
};
PenetrationParams ReadSurfacePenetrationParams(NameHash material);

/// Payload of MessageId::NearMiss: a bullet has just missed somebody. The layout can't change.
struct NearMissPayload
{
    NameHash mAnimationSet = 0; // of the weapon
    u32 mOne = 1;
    Vector3 mPlace; // where it was nearest
    f32 mStrength = 1;
    EntityId mShooter = kNoEntity;
    u32 mKind = 0; // StimulusKind
};
static_assert(sizeof(NearMissPayload) == 32);

/// serial: 0 for shots that no player fires.
void FireShot(const Firearm &weapon, const Vector3 &origin, const Vector3 &direction, i32 serial);

/// Moves a bullet by a step, with gravity and wind. Returns the distance that it has covered.
f32 StepBullet(const Firearm &weapon, EntityId shooter, Vector3 &position, Vector3 &direction, f32 length, f32 &speed,
               RayHit &hit);
}
