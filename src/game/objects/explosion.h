#pragma once

// Applies explosions to everything around them. To cause one, fill in a record:
//
//     ExplosionRecord blast{.mDamageType = type, .mInstigator = thrower, .mDamage = 150, .mImpulse = 40,
//                           .mInnerRadius = 2, .mOuterRadius = 6, .mPosition = place};
//     ApplyExplosion(blast);  // on the host
//
// Other machines post MessageId::Explosion, and the host applies it.
//
// Damage is full up to the inner radius and falls to zero at the outer one. Targets behind cover only take the share
// that is visible from the centre. Explosions triggered by another one are queued until that is finished, so a heap of
// mines neither nests nor counts twice. Main thread.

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
    EntityId mInstigator = kNoEntity; // gets the credit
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

/// Does nothing if the outer radius is below the inner one.
void ApplyExplosion(const ExplosionRecord &record);

/// Reads MessageId::Explosion or PackedExplosion. Returns false if the payload is damaged.
[[nodiscard]] bool ReadExplosionRecord(const EntityMessage &message, ExplosionRecord &outRecord);
/// Uses the packed form in multiplayer games. Returns null if no message is free.
[[nodiscard]] EntityMessage *CreateExplosionMessage(const ExplosionRecord &record);

/// Returns the strength of a blast at a distance, 0 to 1.
f32 GetBlastShare(f32 distance, f32 innerRadius, f32 outerRadius);

/// Finds the origin of a request to blast an object: the position of its source, or of the sender. Without a source,
/// the request gives the direction in which the object at `place` is thrown. Returns false if neither exists.
[[nodiscard]] bool FindBlastOrigin(const EntityMessage &message, const BlastPayload &request, const Vector3 &place,
                                   Vector3 &outOrigin);

/// Shows an explosion on this machine: the effect, sound and camera shake of that name.
void ShowExplosion(const Vector3 &position, const Vector3 &normal, NameHash effect);

/// Start-up.
void StartExplosions();
/// Call it at the end of a level.
void DropWaitingExplosions();
}
