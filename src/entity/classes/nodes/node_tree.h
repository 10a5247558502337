#pragma once

// A spatial index of a level's nodes, for code that searches nearby nodes many times a frame.
//
//     BuildNodePointTree();   // when a level begins
//     VisitNodesInRange(position, 20, [&](Node &node) { ... });
//     FreeNodePointTree();    // when it ends
//
// Nodes created later aren't included, and a node that moves is still found at its old position. Main thread.

#include "core/maths/vector.h"

namespace Kovra
{
class Node;

void BuildNodePointTree();
void FreeNodePointTree();

/// Removes the node from search results.
void ForgetTreeNode(const Node &node);

/// A k-d tree stored as an array. Entry i, counted from 1, has the children 2i and 2i + 1. The first is the subtree
/// below it along an axis, the second the one above. The axis is x for the first entry, y for its children, then z, x
/// and so on.
struct NodePoint
{
    Vector3 mPosition;
    EntityId mNode = kNoEntity; // kNoEntity: the node was destroyed
};
Span<const NodePoint> GetNodePointTree();

/// Returns null if the node no longer exists.
Node *FindTreeNode(const NodePoint &point);

/// Calls visit(node) for each node within the radius, in no particular order.
template <class Visit>
void VisitNodesInRange(const Vector3 &centre, f32 radius, Visit &&visit)
{
    struct Branch
    {
        u32 mEntry;
        u32 mAxis;
    };
    const Span<const NodePoint> points = GetNodePointTree();
    Branch open[34]; // at most one on each level, and one more
    u32 openCount = 0;
    open[openCount++] = {1, 0};
    while (openCount != 0)
    {
        const Branch branch = open[--openCount];
        if (branch.mEntry > points.mCount)
        {
            continue;
        }
        const NodePoint &point = points[branch.mEntry - 1];
        const Vector3 offset = centre - point.mPosition;
        if (Dot3(offset, offset) <= radius * radius)
        {
            if (Node *node = FindTreeNode(point))
            {
                visit(*node);
            }
        }
        const f32 distance = offset[branch.mAxis];
        const u32 nextAxis = (branch.mAxis + 1) % 3;
        const u32 above = distance > 0;
        if (distance * distance <= radius * radius)
        {
            open[openCount++] = {2 * branch.mEntry + 1 - above, nextAxis};
        }
        open[openCount++] = {2 * branch.mEntry + above, nextAxis};
    }
}
}
