#pragma once

#include "core/types.h"

namespace Kovra
{
class Stream;

/// At the west end of the north wall. Who is sent there walks up and down on it.
inline constexpr EntityId kWallPatrol = 2380;

void WritePatrols(Stream &file);
}
