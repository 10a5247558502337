#pragma once

// Who is inside a volume: players, characters, vehicles, things. Volume triggers ask by their modes, damage volumes for
// all.

#include "core/types.h"

namespace Kovra
{
class GamePhysicalObject;
class VolumeShapeSet;
class VolumeTrigger;

/// Instead of an entity: the trigger has found all players.
inline constexpr EntityId kAllPlayers = 1000;

/// The first that the trigger's modes find, kAllPlayers, or kNoEntity.
EntityId SelectVolumeEntity(const VolumeTrigger &trigger);
/// All of them together. Some count by more than one mode.
u32 CountVolumeEntities(const VolumeTrigger &trigger);

/// The shape of its body reaches into the volume. Without one its position counts.
bool IsObjectInVolume(const GamePhysicalObject &object, const VolumeShapeSet &volume);

/// Start-up: volume triggers find characters from then on.
void StartVolumeOccupants();
}
