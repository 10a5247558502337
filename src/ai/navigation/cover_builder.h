#pragma once

// Finds cover from shots in a level's collision, and the directions from which it protects. Used for building a level's
// data; the static world must be loaded.

#include "ai/navigation/nav_store.h"

namespace Kovra
{
class CoverpointNode;

/// A spot in front of a wall that hides a character who sits there, and that he can see over when he stands.
struct CoverSpot
{
    Vector3 mPlace;
    Vector3 mToWall; // level unit vector
};

/// Finds spots near the nodes of a graph. spacing: least distance between two of them, metres.
DynamicArray<CoverSpot> FindCoverSpots(const NavGraph &graph, f32 spacing);

/// Places the point on the spot and measures its view from there. Returns false if out of memory.
[[nodiscard]] bool FitCoverPoint(CoverpointNode &point, const CoverSpot &spot);
}
