#pragma once

// Collectibles of the missions: bottles to shoot and gold bars to take. PlayerProfile sets how many each mission has,
// and the player's profile records which he has found.

#include "core/maths/vector.h"
#include "core/types.h"

namespace Kovra
{
class DataSet;
class LinkSets;
class Stream;

/// mission: its index in the campaign. Bottles stay where they are placed; gold falls to the ground.
void WriteFoundThings(Stream &file, LinkSets &links, u32 mission, Span<const Vector3> bottles,
                      Span<const Vector3> gold);
}
