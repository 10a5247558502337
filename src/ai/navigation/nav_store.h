#pragma once

// The graph as it is stored in level data. For navigation's own files and for those that make a graph.

#include "ai/navigation/nav_graph.h"
#include "core/containers/dynamic_array.h"
#include "physics/collision/world_tree.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

/// Metres for each octant, as in data files.
struct NavNodeSight
{
    u8 mClearance[8] = {};
    u8 mSight[8] = {};
};

struct NavGraph
{
    DynamicArray<NavNode> mNodes;
    DynamicArray<NavLink> mLinks;      // by node
    DynamicArray<NavNodeSight> mSight; // one for each node, or empty
    WorldTree mTree;                   // its items are the nodes
};

inline constexpr u32 kMostNavNodes = 0xfffe;

/// Returns the level's graph.
const NavGraph &GetNavGraph();
void SetNavGraph(NavGraph &&graph);

/// Returns a number that rises with each update in which links were blocked or opened.
i32 GetNavRevision();
/// Returns nodes whose links changed since the last update. Call it once for each update, before asking routes about
/// them.
Span<const u16> TakeNavChanges();
void FinishNavChanges();

/// Builds the tree and sorts the nodes into its order. The nodes' mLinkCount must be set, and the links sorted by node.
/// Returns false if out of memory.
[[nodiscard]] bool FinishNavGraph(NavGraph &graph);

bool ReadNavigationGraph(const ChunkHeader &header, Stream &stream);
void WriteNavigationGraph(Stream &stream, const NavGraph &graph);
void ResetNavGraph();

/// Returns the bounds of a node's circle.
Bounds GetNavNodeBounds(const NavNode &node);
}
