#pragma once

// Finds the ambient and reverb zones near a point. The tree is stored with them and never changes.

#include "core/containers/dynamic_array.h"
#include "core/maths/bounds.h"

namespace Kovra
{
class Stream;

struct ZoneTree
{
    /// Stored in data files. Each of the six sides of a node's box is also a side of one child, and moves inwards for
    /// the other child.
    struct Node
    {
        u8 mSteps[6];     // distance in 128ths of the box: minima of x, y and z, then maxima
        u16 mChildren[2]; // left and right
        u8 mFlags;        // bits 0 to 5: the side moves for the left child. 6 and 7: left and right are leaves.

        bool IsLeaf(u32 child) const { return mFlags & 0x40 << child; }
        Bounds GetChildBounds(const Bounds &bounds, u32 child) const;
    };

    /// Reads the rest of the chunk. Nodes that don't form a tree over so many leaves fail the stream and leave the tree
    /// empty.
    void Read(Stream &stream, u32 leafCount);

    u32 mLeafCount = 0;
    Bounds mBounds;
    DynamicArray<Node> mNodes; // one less than there are leaves; the first is the root
};

/// Builds the tree whose leaf n stands for box n. At most 65,536 boxes.
void WriteZoneTree(Stream &stream, Span<const Bounds> boxes);

template <class Visit>
bool QueryZoneTreeNode(const ZoneTree &tree, u32 index, const Bounds &bounds, const Bounds &box, Visit &visit)
{
    const ZoneTree::Node &node = tree.mNodes[index];
    for (u32 child = 0; child < 2; ++child)
    {
        const Bounds part = node.GetChildBounds(bounds, child);
        const u32 next = node.mChildren[child];
        if (part.Overlaps(box) && !(node.IsLeaf(child) ? visit(next) : QueryZoneTreeNode(tree, next, part, box, visit)))
        {
            return false;
        }
    }
    return true;
}

/// Calls visit(leaf) for the leaves whose boxes may overlap the given one, until it returns false.
template <class Visit>
void QueryZoneTree(const ZoneTree &tree, const Bounds &box, Visit &&visit)
{
    if (tree.mLeafCount != 0 && tree.mBounds.Overlaps(box))
    {
        tree.mNodes.IsEmpty() ? visit(0u) : QueryZoneTreeNode(tree, 0, tree.mBounds, box, visit);
    }
}

template <class Visit>
void QueryZoneTree(const ZoneTree &tree, const Vector3 &point, Visit &&visit)
{
    QueryZoneTree(tree, Bounds{{point.x, point.x}, {point.y, point.y}, {point.z, point.z}}, visit);
}
}
