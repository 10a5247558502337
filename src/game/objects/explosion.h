#pragma once

// What an explosion does to everything around it. Who lets something go off fills a record:
//
//     ExplosionRecord blast{.mDamageType = type, .mInstigator = thrower, .mDamage = 150, .mImpulse = 40,
//                           .mInnerRadius = 2, .mOuterRadius = 6, .mPosition = place};
//     ApplyExplosion(blast);  // on the host
//
// Other machines post MessageId::Explosion, and the host applies it.
//
// It hurts in full up to the inner radius, and ever less up to the outer one; who is behind cover gets only the share
// that is seen from its middle. What else goes off by it has its turn when the first one is over, so a heap of mines
// neither nests nor counts twice. Main thread.

#include "core/maths/vector.h"

namespace Kovra
{
struct BlastPayload;
struct EntityMessage;

/// Payload of MessageId::Explosion: the layout can't change.
struct ExplosionRecord
{
    u32 mTag = 0;
    NameHash mDamageType = 0;
    NameHash mItem = 0; // or weapon
    EntityId mSource = kNoEntity;
    EntityId mInstigator = kNoEntity; // who gets the credit
    i32 mShot = 0;                    // serial of a player's shot
    f32 mDamage = 0;
    u32 mZero = 0;
    f32 mImpulse = 0;
    EntityId mIgnored = kNoEntity;
    u32 mAlsoZero = 0;
    f32 mInnerRadius = 0, mOuterRadius = 0; // metres
    u8 mStopsAtWalls = 1;
    u8 mUnused[3] = {};
    Vector3 mPosition;
    u8 mFlag = 0;
    u8 mAlsoUnused[3] = {};
};
static_assert(sizeof(ExplosionRecord) == 72);

/// Nothing when the outer radius is below the inner one.
void ApplyExplosion(const ExplosionRecord &record);

/// The record of MessageId::Explosion or PackedExplosion. False when the payload is damaged.
[[nodiscard]] bool ReadExplosionRecord(const EntityMessage &message, ExplosionRecord &outRecord);
/// For a multiplayer game the packed form. Null when there are no messages left.
[[nodiscard]] EntityMessage *CreateExplosionMessage(const ExplosionRecord &record);

/// How much of a blast is left at a distance, 0 to 1.
f32 GetBlastShare(f32 distance, f32 innerRadius, f32 outerRadius);

/// Where a request to blast an object comes from: a source, else the sender. Without a source the request says in which
/// direction the object at `place` is thrown. False when nobody is there.
[[nodiscard]] bool FindBlastOrigin(const EntityMessage &message, const BlastPayload &request, const Vector3 &place,
                                   Vector3 &outOrigin);

/// What this machine shows of an explosion: a flash, and sound, effect and camera shake of that name.
void ShowExplosion(const Vector3 &position, const Vector3 &normal, NameHash effect);

/// Start-up.
void StartExplosions();
/// For the end of a level.
void DropWaitingExplosions();
}
