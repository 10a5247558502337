#pragma once

#include "core/types.h"

namespace Kovra
{
class LinkSets;
class Stream;
class WorldMesh;
struct NavGraph;

// The bridge between the halves: two leaves that players can raise from either bank. When raised, it blocks the way and
// the view between the banks.

/// Adds the deck for the navigation graph, which leads over it.
void AddBridgeDeck(WorldMesh &mesh);
void WriteBridge(Stream &file, LinkSets &links, const NavGraph &ways);
}
