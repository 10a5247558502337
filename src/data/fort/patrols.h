#pragma once

#include "data/level/plan.h"

namespace Kovra
{
class Stream;

// The first post of each way. Who is sent there walks up and down on it.
inline constexpr EntityId kBridgePatrol = 2370;
inline constexpr EntityId kSlotPatrol = 2374; // from the gun over the gate to where one sees the yard
inline constexpr EntityId kWallPatrol = 2380; // at the west end of the north wall

/// Two who talk before the gate, not so near that they would raise it: where they stand, and the ways that bring them
/// back there.
inline constexpr Vector3 kTalkers[] = {At(-1, -18.9f, 0), At(1.3f, -18.7f, 0)};
inline constexpr EntityId kTalkerWays[] = {2384, 2387};
/// Sleepers who have been awake gather around it again.
inline constexpr EntityId kWellPlace = 2393;

void WritePatrols(Stream &file);
}
