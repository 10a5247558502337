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
    bool (*mIsWanted)(const Vector3 &place) = nullptr; // none elsewhere. Null: everywhere
    bool mHasTwinHalves = false; // one half is the other turned around the origin: their ways are alike, too

    f32 mCellSize = 0.75f; // metres
    f32 mBodyRadius = 0.3f;
    f32 mBodyHeight = 1.8f;
    f32 mStep = 0.32f; // that it takes up or down in one stride
};

/// Null, or why it can't be made, such as more ground than a graph has nodes for. Links lead both ways, but for those
/// over low walls and down from ledges; nodes that can reach each other have one zone.
[[nodiscard]] const char *BuildNavGraph(NavGraph &graph, const NavBuildSettings &settings);
}
