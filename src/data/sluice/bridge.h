#pragma once

#include "core/types.h"

namespace Kovra
{
class LinkSets;
class Stream;
class WorldMesh;
struct NavGraph;

// The bridge between the halves: two leaves that anybody can raise from either bank. They then keep people from
// crossing, and those on the banks from seeing each other.

/// For the level's ways, which lead over it.
void AddBridgeDeck(WorldMesh &mesh);
void WriteBridge(Stream &file, LinkSets &links, const NavGraph &ways);
}
