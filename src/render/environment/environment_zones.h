#pragma once

// Blends what the zones around the camera change: each grows and fades in its own time, and of several the one of the
// highest priority counts most.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
struct EnvironmentEffectSet;
struct Vector3;

/// Where there are zones. Entered by the owner of their entities.
struct EnvironmentZoneSource
{
    /// Calls visit(id, argument) for those that hold the place.
    void (*mVisitAt)(const Vector3 &place, void (*visit)(EntityId id, const EnvironmentEffectSet &zone)) = nullptr;
    /// Null when it is gone. outIsLive: whether it is switched on.
    const EnvironmentEffectSet *(*mFind)(EntityId id, bool &outIsLive) = nullptr;
};
void SetEnvironmentZoneSource(const EnvironmentZoneSource &source);

/// An update task. Costs nothing where there are no zones.
void UpdateEnvironment();

/// A zone that was switched off or destroyed is about to go. Whoever is still in it sees and hears it fade. Its sets
/// are taken out of it.
void LeaveEnvironmentZone(EntityId id, EnvironmentEffectSet &zone);

/// When a level begins anew or goes, before its entities. The zones let go of weather, effects and sound.
void ClearEnvironmentZones();

/// 0 to 1; 0 for what isn't near the camera.
f32 GetEnvironmentZoneWeight(EntityId id);
}
