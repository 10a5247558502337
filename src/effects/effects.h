#pragma once

// Particle effects: fire, smoke, sparks, dust. Data files describe them; the code that shows one holds its handle.
//
//     SpawnEffectAt(place, normal, HashName(Names::kGrenadeEffect)); // plays once and is then removed
//
//     mSmoke = SpawnEffectAt(place, kWorldUp, name);
//     SetEffectPosition(mSmoke, newPlace); // clears the handle when the effect has ended
//     StopEffect(mSmoke, false);           // no new particles; those in the air live on
//     ReleaseEffect(mSmoke);               // removes all particles and clears the handle
//
// Effects point along +z of their orientation. All functions ignore kNoEffect and handles of effects that have ended.
//
// Main thread. A frame updates them on all processors, from StartEffectUpdate until a pass draws the first of them.

#include "core/maths/matrix.h"
#include "effects/effect_types.h"

namespace Kovra
{
struct Spline;
struct SpawnShape;

/// Returns kNoEffect if there is no such effect, or if too many exist. `shape`: where particles are born, instead of
/// where the data say. Copied.
EffectHandle SpawnEffect(const Vector3 &position, const Matrix3 &orientation, NameHash effect,
                         u32 flags = kEffectInAllViews, EntityId owner = kNoEntity, const SpawnShape *shape = nullptr);
/// Spawns an effect along a direction: up for smoke and fire, away from the wall for debris of a shot.
EffectHandle SpawnEffectAt(const Vector3 &position, const Vector3 &direction, NameHash effect,
                           u32 flags = kEffectInAllViews, EntityId owner = kNoEntity,
                           const SpawnShape *shape = nullptr);

/// Returns true if an endless effect was refused because there were too many. Try again after kEffectRetryTime.
bool IsLastingEffectMissing(EffectHandle handle, NameHash effect);
inline constexpr f32 kEffectRetryTime = 1; // seconds

/// Returns Finished for an effect that doesn't exist any more.
EffectState GetEffectState(EffectHandle handle);
/// Returns how much of its pass is over, 0 to 1. 0 for an effect that doesn't exist any more.
f32 GetEffectElapsed(EffectHandle handle);

/// Restarts an effect that isn't running, for example an idle one.
void RestartEffect(EffectHandle handle);
/// immediate: also removes its particles.
void StopEffect(EffectHandle handle, bool immediate);
/// Removes the effect and all of its particles. Clears the handle.
void ReleaseEffect(EffectHandle &handle);
void SetEffectHidden(EffectHandle handle, bool isHidden);

// Return false, and clear the handle, if the effect has ended. `carry`: its particles move with it.
bool SetEffectTransform(EffectHandle &handle, const Vector3 &position, const Matrix3 &orientation, bool carry = false);
bool SetEffectPosition(EffectHandle &handle, const Vector3 &position);

// Parameters. Set them right after the spawn, before anything of the effect is seen.

void SetEffectScales(EffectHandle handle, const EffectScales &scales);
/// Sets a plane that particles bounce off, on the side that the normal points to.
void SetEffectPlane(EffectHandle handle, const Vector3 &point, const Vector3 &normal);
/// Sets a path for the particles. The caller owns it and must keep it for as long as the effect exists.
void SetEffectPath(EffectHandle handle, const Spline *path);
/// Lays its trails along these points from now on, the source last.
void SetEffectTrailPoints(EffectHandle handle, Span<const Vector3> points);
/// Sets the opacity of its trails, 0 to 1.
void SetEffectTrailValue(EffectHandle handle, f32 opacity);
void SetEffectBucket(EffectHandle handle, EffectBucket bucket);
/// elapsed: how much of its pass is over, 0 to 1.
void SetEffectElapsed(EffectHandle handle, f32 elapsed);

/// For previews and cutscenes. Times are fractions of its pass: it starts at one and ends at once at the other. If it
/// starts in the middle, it has particles at once that are as old.
EffectHandle SpawnTimedEffect(const Vector3 &position, const Matrix3 &orientation, NameHash effect, f32 startTime,
                              f32 stopTime, u32 flags = kEffectInAllViews, EntityId owner = kNoEntity);

/// Number of existing effects, including idle ones.
u32 GetEffectCount();

// Steps of the program

void InitEffects(); ///< Also creates GPU buffers, if there is a device.
void ShutdownEffects();
/// Ends all effects. Call it when a level is unloaded, before its data.
void ResetEffectsForLevel();

/// An update task, before the lights are sorted: ends what has finished, and moves lights and sounds.
void ProcessEffectQueues();
/// Starts moving all particles. The last update task that spawners may run before.
void StartEffectUpdate();
/// Waits until all particles have been moved. Costs nothing if no update is running.
void WaitEffectUpdate();

/// Call it within a pass.
void DrawParticleBucket(EffectBucket bucket);
template <EffectBucket bucket>
void DrawParticlePass()
{
    DrawParticleBucket(bucket);
}
}
