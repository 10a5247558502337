#pragma once

// What players look for in the missions: bottles to be shot, and bars of gold to be taken. Each mission has as many of
// them as PlayerProfile says, and the player's profile knows which he has found.

#include "core/maths/vector.h"
#include "core/types.h"

namespace Kovra
{
class DataSet;
class LinkSets;
class Stream;

/// Of one mission, by its place in the campaign. Bottles stand where they are put; gold falls to the ground.
void WriteFoundThings(Stream &file, LinkSets &links, u32 mission, Span<const Vector3> bottles,
                      Span<const Vector3> gold);
}
