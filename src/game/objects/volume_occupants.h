#pragma once

// Finds players, characters, vehicles and objects inside a volume. Volume triggers search by their modes, damage
// volumes for everything.

#include "core/types.h"

namespace Kovra
{
class GamePhysicalObject;
class VolumeShapeSet;
class VolumeTrigger;

/// Returned instead of an entity if the trigger has found all players.
inline constexpr EntityId kAllPlayers = 1000;

/// Returns the first entity that matches one of the trigger's modes, kAllPlayers, or kNoEntity.
EntityId SelectVolumeEntity(const VolumeTrigger &trigger);
/// Counts all matching entities. Some count once for each of several modes.
u32 CountVolumeEntities(const VolumeTrigger &trigger);

/// Returns true if the shape of its body overlaps the volume. Without a body, its position counts.
bool IsObjectInVolume(const GamePhysicalObject &object, const VolumeShapeSet &volume);

/// Start-up: lets volume triggers find characters.
void StartVolumeOccupants();
}
