#pragma once

// Particle effects: fire, smoke, sparks, dust. Data files describe them; whoever shows one holds its handle.
//
//     SpawnEffectAt(place, normal, HashName(Names::kGrenadeEffect)); // plays once and goes
//
//     mSmoke = SpawnEffectAt(place, kWorldUp, name);
//     SetEffectPosition(mSmoke, newPlace); // clears the handle when the effect has ended
//     StopEffect(mSmoke, false);           // no new particles; those in the air live on
//     ReleaseEffect(mSmoke);               // all gone, the handle is cleared
//
// Effects look along +z of their orientation. kNoEffect and handles of effects that have ended do nothing anywhere.
//
// Main thread. A frame updates them on all processors, from StartEffectUpdate until a pass draws the first of them.

#include "core/maths/matrix.h"
#include "effects/effect_types.h"

namespace Kovra
{
struct Spline;
struct SpawnShape;

/// kNoEffect when there is no such effect, or when too many live.
/// `shape`: where particles are born, instead of where the data say. Copied.
EffectHandle SpawnEffect(const Vector3 &position, const Matrix3 &orientation, NameHash effect,
                         u32 flags = kEffectInAllViews, EntityId owner = kNoEntity, const SpawnShape *shape = nullptr);
/// Along a direction: up for what rises, away from the wall for what a shot throws out of it.
EffectHandle SpawnEffectAt(const Vector3 &position, const Vector3 &direction, NameHash effect,
                           u32 flags = kEffectInAllViews, EntityId owner = kNoEntity,
                           const SpawnShape *shape = nullptr);

/// One without an end was refused, because too many lived. Whoever wants it tries again after kEffectRetryTime.
bool IsLastingEffectMissing(EffectHandle handle, NameHash effect);
inline constexpr f32 kEffectRetryTime = 1; // seconds

/// Finished for what doesn't live.
EffectState GetEffectState(EffectHandle handle);
/// 0 to 1 of its pass. 0 for what doesn't live.
f32 GetEffectElapsed(EffectHandle handle);

/// From its beginning, also when it is idle.
void RestartEffect(EffectHandle handle);
/// immediate: without the particles that live.
void StopEffect(EffectHandle handle, bool immediate);
/// With all of its particles. Clears the handle.
void ReleaseEffect(EffectHandle &handle);
void SetEffectHidden(EffectHandle handle, bool isHidden);

// False, with the handle cleared, when the effect has ended. `carry`: its particles move with it.
bool SetEffectTransform(EffectHandle &handle, const Vector3 &position, const Matrix3 &orientation, bool carry = false);
bool SetEffectPosition(EffectHandle &handle, const Vector3 &position, bool carry = false);

// Parameters: right after the spawn, before anything of it is seen.

void SetEffectScales(EffectHandle handle, const EffectScales &scales);
/// Particles bounce off it, on the side that the normal points to.
void SetEffectPlane(EffectHandle handle, const Vector3 &point, const Vector3 &normal);
/// Particles travel along it. The path is the caller's and outlives the effect.
void SetEffectPath(EffectHandle handle, const Spline *path);
/// Its trails lie along these points from now on, the source last.
void SetEffectTrailPoints(EffectHandle handle, Span<const Vector3> points);
/// The opacity of its trails, 0 to 1.
void SetEffectTrailValue(EffectHandle handle, f32 opacity);
void SetEffectBucket(EffectHandle handle, EffectBucket bucket);
/// 0 to 1: how much of its pass is behind.
void SetEffectElapsed(EffectHandle handle, f32 elapsed);

/// For previews and cutscenes. Times are parts of its pass: it begins at one and ends at once at the other. One that
/// begins in its middle has particles at once that are as old.
EffectHandle SpawnTimedEffect(const Vector3 &position, const Matrix3 &orientation, NameHash effect, f32 startTime,
                              f32 stopTime, u32 flags = kEffectInAllViews, EntityId owner = kNoEntity);

/// Those that live, idle ones included.
u32 GetEffectCount();

// The program's tables

void InitEffects(); ///< With the device, if there is one.
void ShutdownEffects();
/// When a level goes, before its data: ends all effects.
void ResetEffectsForLevel();

/// An update task, before the lights are sorted: ends what has finished, and moves lights and sounds.
void ProcessEffectQueues();
/// The last update task that spawners may run before: sends all particles on their way.
void StartEffectUpdate();
/// Returns when they have arrived. Costs nothing when they are at rest.
void WaitEffectUpdate();

/// Within a pass.
void DrawParticleBucket(EffectBucket bucket);
template <EffectBucket bucket>
void DrawParticlePass()
{
    DrawParticleBucket(bucket);
}
}
