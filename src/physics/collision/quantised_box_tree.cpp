/*
 * Packs a tree of boxes into one byte for each axis of a child, counted from its parent's box.
 * Building goes from the root down and measures a child against its parent's unpacked box, not the
 * exact one, so that rounding errors don't pile up. Queries unpack through the same function and
 * so get the same boxes.
 */
#include "physics/collision/quantised_box_tree.h"

#include "core/streams/record_fields.h"
#include "physics/collision/box_halving.h"

#include <algorithm>

namespace Kovra
{
static constexpr f32 kSteps = 127;

void QuantisedBoxTree::TransferFields(RecordFields &fields) const
{
    fields.Set(mInnerCount, fields.Count(mInnerCount, sizeof(Node)));
    fields(mBounds);
    const u32 stored = (mInnerCount + 1) / 2 * 2; // nodes stand in pairs
    fields.Elements(stored, mNodes, [&](const Node &node) { fields(node.mChildren); });
}

static Bounds::Range MoveSide(Bounds::Range range, i32 move)
{
    const f32 distance = f32(move) * (range.mMax - range.mMin) / kSteps;
    (move < 0 ? range.mMax : range.mMin) += distance;
    return range;
}

Bounds GetQuantisedChildBounds(Bounds bounds, const i8 (&moves)[3])
{
    for (u32 axis = 0; axis < 3; ++axis)
    {
        bounds[axis] = MoveSide(bounds[axis], moves[axis]);
    }
    return bounds;
}

/// Moves the side that is farther from the child, as far as the child allows.
static i8 FindMove(const Bounds::Range &range, const Bounds::Range &child)
{
    const f32 near = child.mMin - range.mMin, far = range.mMax - child.mMax;
    const f32 size = range.mMax - range.mMin;
    if (!(size > 0))
    {
        return 0;
    }
    // For a range of 0 to 10 and a child of 2 to 5, the far gap of 5 gives 63.5 steps, cut to -63,
    // which puts the far side at about 5.04.
    i32 move = far > near ? -i32(std::min(far * kSteps / size, 128.0f)) : i32(std::min(near * kSteps / size, kSteps));
    // Rounding can still put the side past the child, so this steps back towards 0. The child must
    // lie within the range, or even 0 wouldn't fit and end the loop.
    for (Bounds::Range moved = MoveSide(range, move); moved.mMin > child.mMin || moved.mMax < child.mMax;
         moved = MoveSide(range, move))
    {
        move -= move > 0 ? 1 : -1;
    }
    return i8(move);
}

bool BuildQuantisedTree(QuantisedBoxTree &tree, Span<const Bounds> boxes, u32 *outOrder)
{
    DynamicArray<HalvedBox> halves;
    if (!HalveBoxes(boxes, halves))
    {
        return false;
    }
    tree.mInnerCount = boxes.mCount - 1;
    tree.mBounds = halves[0].mBox;
    tree.mNodes.TruncateArray(0);
    const u32 stored = (tree.mInnerCount + 1) / 2 * 2;
    if (!tree.mNodes.ReserveArray(stored))
    {
        return false;
    }
    for (u32 i = 0; i < stored; ++i)
    {
        QuantisedBoxTree::Node node{};
        // An odd inner count leaves a last node of zeros: 4 boxes make 3 inner nodes, but 4 are
        // stored.
        for (u32 side = 0; side < 2 && i < tree.mInnerCount; ++side)
        {
            // From here on a node's box is what the bytes say, which is what its children's bytes build on.
            HalvedBox &child = halves[2 * i + 1 + side];
            for (u32 axis = 0; axis < 3; ++axis)
            {
                node.mChildren[side][axis] = FindMove(halves[i].mBox[axis], child.mBox[axis]);
            }
            child.mBox = GetQuantisedChildBounds(halves[i].mBox, node.mChildren[side]);
        }
        tree.mNodes.AppendToArray(node);
    }
    for (u32 leaf = 0; leaf < boxes.mCount; ++leaf)
    {
        // A query gives visit() this same leaf number, which outOrder turns back into the index of
        // a box.
        outOrder[leaf] = halves[tree.mInnerCount + leaf].mItem;
    }
    return true;
}
}
