#pragma once

// A small tree over boxes that never move, six bytes for each but the last. Each node says in a byte for each axis how
// much smaller than its own box those of its two children are.

#include "core/containers/dynamic_array.h"
#include "core/maths/bounds.h"

namespace Kovra
{
class RecordFields;

struct QuantisedBoxTree
{
    /// As in data files.
    struct Node
    {
        i8 mChildren[2]
                    [3]; // by axis, in 127ths of the node's own size; negative: the far side moves, else the near one
    };
    static_assert(sizeof(Node) == 6);

    void TransferFields(RecordFields &fields) const;

    Bounds mBounds;
    u32 mInnerCount = 0;       // one less than there are leaves
    DynamicArray<Node> mNodes; // node i has the children 2i + 1 and 2i + 2; from mInnerCount on these are leaves
};

/// outOrder: the index of each leaf's box, an array as long as `boxes`. Returns false without boxes or if out of
/// memory.
[[nodiscard]] bool BuildQuantisedTree(QuantisedBoxTree &tree, Span<const Bounds> boxes, u32 *outOrder);

Bounds GetQuantisedChildBounds(Bounds bounds, const i8 (&moves)[3]);

/// Calls visit(leaf) for the leaves whose boxes may meet the given one, until it returns true. Returns whether it did.
/// Any thread.
template <class Visit>
bool QueryQuantisedTree(const QuantisedBoxTree &tree, const Bounds &box, Visit &&visit)
{
    struct Entry
    {
        u32 mNode;
        Bounds mBounds;
    };
    Entry stack[33]; // the tree is as flat as it can be: one node for each level waits here
    u32 count = tree.mBounds.Overlaps(box) ? 1 : 0;
    stack[0] = {0, tree.mBounds};
    while (count)
    {
        const Entry entry = stack[--count];
        if (entry.mNode >= tree.mInnerCount)
        {
            if (visit(entry.mNode - tree.mInnerCount))
            {
                return true;
            }
            continue;
        }
        for (u32 side = 2; side-- > 0;)
        {
            const Bounds child = GetQuantisedChildBounds(entry.mBounds, tree.mNodes[entry.mNode].mChildren[side]);
            if (child.Overlaps(box))
            {
                stack[count++] = {2 * entry.mNode + 1 + side, child};
            }
        }
    }
    return false;
}
}
