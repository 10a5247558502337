#pragma once

#include "ai/navigation/nav_graph.h"
#include "core/containers/dynamic_array.h"

namespace Kovra
{
struct PathPoint
{
    static constexpr u8 kNoLink = 255;

    Vector3 mPosition;
    u16 mNode = kNoNavNode; // on which it lies
    u8 mLink = kNoLink;     // index of that node's link to the next point's node
    bool mIsNode = false;   // the middle of a node that a search reached
    bool mIsDetour = false; // beside somebody who stands on the path
};

/// Points from the start to the goal.
using NavPath = DynamicArray<PathPoint>;

/// Returns null if the point has none.
const NavLink *GetPathLink(const PathPoint &point);
}
