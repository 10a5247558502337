#pragma once

// Makes the navigation graph of a level from its collision. Used for building a level's data; the static world must be
// loaded.

#include "ai/navigation/nav_store.h"

namespace Kovra
{
struct NavBuildSettings
{
    Vector3 mStart; // somewhere on the ground; what can't be reached from there gets no nodes
    Bounds mArea;   // nodes lie only inside it
    bool (*mIsWanted)(const Vector3 &place) = nullptr; // false: no nodes there. Null: nodes everywhere
    bool mHasTwinHalves = false; // one half is the other rotated around the origin: their graphs match, too

    f32 mCellSize = 0.75f; // metres
    f32 mBodyRadius = 0.3f;
    f32 mBodyHeight = 1.8f;
    f32 mStep = 0.32f; // metres up or down in one stride
};

/// Returns null, or the reason why it can't be made, such as more ground than a graph has nodes for. Links lead both
/// ways, except over low walls and down from ledges. Nodes that can reach each other share a zone.
[[nodiscard]] const char *BuildNavGraph(NavGraph &graph, const NavBuildSettings &settings);
}
