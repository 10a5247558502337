#pragma once

#include "core/types.h"

namespace Kovra
{
class Stream;

// The first post of each way. Who is sent there walks up and down on it.
inline constexpr EntityId kBridgePatrol = 2370;
inline constexpr EntityId kSlotPatrol = 2374; // from the gun over the gate to where one sees the yard
inline constexpr EntityId kWallPatrol = 2380; // at the west end of the north wall

void WritePatrols(Stream &file);
}
