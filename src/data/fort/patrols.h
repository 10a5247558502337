#pragma once

#include "data/level/plan.h"

namespace Kovra
{
class Stream;

// The first node of each patrol. Characters who are sent there walk up and down.
inline constexpr EntityId kBridgePatrol = 2370;
inline constexpr EntityId kSlotPatrol = 2374; // from the gun over the gate to a view of the yard
inline constexpr EntityId kWallPatrol = 2380; // at the west end of the north wall

/// Two guards who talk in front of the gate, far enough away not to raise it: their places, and the paths that lead
/// back there.
inline constexpr Vector3 kTalkers[] = {At(-1, -18.9f, 0), At(1.3f, -18.7f, 0)};
inline constexpr EntityId kTalkerWays[] = {2384, 2387};
/// Where sleepers gather again after they have been woken.
inline constexpr EntityId kWellPlace = 2393;

void WritePatrols(Stream &file);
}
