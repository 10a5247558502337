#pragma once

// Blends the settings of the zones around the camera. Each zone fades in and out in its own time; the one of the
// highest priority counts most.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
struct EnvironmentEffectSet;
struct Vector3;

/// Access to the zones. Set by the owner of their entities.
struct EnvironmentZoneSource
{
    /// Calls visit(id, zone) for zones that contain the place.
    void (*mVisitAt)(const Vector3 &place, void (*visit)(EntityId id, const EnvironmentEffectSet &zone)) = nullptr;
    /// Returns null if the zone is gone. outIsLive: whether it is switched on.
    const EnvironmentEffectSet *(*mFind)(EntityId id, bool &outIsLive) = nullptr;
};
void SetEnvironmentZoneSource(const EnvironmentZoneSource &source);

/// Update task. Costs nothing if there are no zones.
void UpdateEnvironment();

/// Call it before a zone that was switched off or destroyed is deleted. Takes over its sets, so that it can still fade
/// out around the camera.
void LeaveEnvironmentZone(EntityId id, EnvironmentEffectSet &zone);

/// Call it when a level restarts or is unloaded, before its entities. Releases the zones' weather, effects and sound.
void ClearEnvironmentZones();

/// Returns 0 to 1; 0 for zones that aren't near the camera.
f32 GetEnvironmentZoneWeight(EntityId id);
}
