#pragma once

// What navigation's own files know of the graph, and those that make one. A level's data holds it as it stands here.

#include "ai/navigation/nav_graph.h"
#include "core/containers/dynamic_array.h"
#include "physics/collision/world_tree.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

/// Metres by octant, as in data files.
struct NavNodeSight
{
    u8 mClearance[8] = {};
    u8 mSight[8] = {};
};

struct NavGraph
{
    DynamicArray<NavNode> mNodes;
    DynamicArray<NavLink> mLinks;      // by node
    DynamicArray<NavNodeSight> mSight; // of each node, or none
    WorldTree mTree;                   // its items are the nodes
};

inline constexpr u32 kMostNavNodes = 0xfffe;

/// The level's.
const NavGraph &GetNavGraph();
void SetNavGraph(NavGraph &&graph);

/// Rises with each update that finds links blocked or opened.
i32 GetNavRevision();
/// Nodes whose links changed since the last update. Once for each update, before routes are asked about them.
Span<const u16> TakeNavChanges();
void FinishNavChanges();

/// Brings the nodes into the order of their tree, which it builds. mLinkCount of the nodes, and links by node, must
/// stand. False without memory.
[[nodiscard]] bool FinishNavGraph(NavGraph &graph);

bool ReadNavigationGraph(const ChunkHeader &header, Stream &stream);
void WriteNavigationGraph(Stream &stream, const NavGraph &graph);
void ResetNavGraph();

/// Bounds of what a node takes up.
Bounds GetNavNodeBounds(const NavNode &node);
}
