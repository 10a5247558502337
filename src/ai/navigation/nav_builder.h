#pragma once

// Makes the navigation graph of a level from its collision, where the level's data is made. The static world must be
// loaded.

#include "ai/navigation/nav_store.h"

namespace Kovra
{
struct NavBuildSettings
{
    Vector3 mStart; // somewhere on the ground: what can't be reached from there has no nodes
    Bounds mArea;   // nothing outside it

    f32 mCellSize = 0.75f; // metres
    f32 mBodyRadius = 0.3f;
    f32 mBodyHeight = 1.8f;
    f32 mStep = 0.32f; // that it takes up or down in one stride
};

/// False without any ground at the start, and without memory. Links lead both ways, but for those over low walls and
/// down from ledges; nodes that can reach each other have one zone.
[[nodiscard]] bool BuildNavGraph(NavGraph &graph, const NavBuildSettings &settings);
}
