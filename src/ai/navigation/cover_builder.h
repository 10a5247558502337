#pragma once

// Finds where people can hide from shots, and from where, by a level's collision, where its data is made. The static
// world must be loaded.

#include "ai/navigation/nav_store.h"

namespace Kovra
{
class CoverpointNode;

/// In front of a wall that hides who sits there, and that he sees over when he stands.
struct CoverSpot
{
    Vector3 mPlace;
    Vector3 mToWall; // level, of length 1
};

/// Near the nodes of a graph, at least so many metres from each other.
DynamicArray<CoverSpot> FindCoverSpots(const NavGraph &graph, f32 spacing);

/// Puts the point there, and looks around from it. False without memory.
[[nodiscard]] bool FitCoverPoint(CoverpointNode &point, const CoverSpot &spot);
}
