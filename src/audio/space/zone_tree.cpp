/*
 * Reads, checks and writes a binary tree of boxes in which a node stores no coordinates, just how
 * far the sides of its children move in from its own, in steps of 1/128. Bounds are therefore
 * worked out from the root downwards, and the writer has to do so in the same way as a reader.
 * Children are numbers of nodes or of leaves, told apart by flags.
 */
#include "audio/space/zone_tree.h"

#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "physics/collision/box_halving.h"

namespace Kovra
{
static constexpr f32 kSteps = 128;
static constexpr u32 kNodeSize = 11; // without the byte that may fill it up to whole words
// Children are stored in 16 bits, so the highest leaf index is 0xFFFF.
static constexpr u32 kMostLeaves = 0x10000;
static constexpr u32 kDeepest = 1024; // queries recurse

/// Returns the side's new position. side: as in Node::mSteps.
static f32 GetMovedSide(const Bounds &bounds, u32 side, u32 steps)
{
    const Bounds::Range &range = bounds[side % 3];
    // Sides 0 to 2 are the minima and move up, 3 to 5 the maxima and move down. For a range from 0
    // to 64, 32 steps give 16 or 48.
    const f32 move = f32(steps) * ((range.mMax - range.mMin) / kSteps);
    return side < 3 ? range.mMin + move : range.mMax - move;
}

Bounds ZoneTree::Node::GetChildBounds(const Bounds &bounds, u32 child) const
{
    Bounds part = bounds;
    for (u32 side = 0; side < 6; ++side)
    {
        // Each side moves for one child: the first if its bit is set, otherwise the second. The
        // other child keeps the parent's side.
        if (bool(mFlags >> side & 1) == (child == 0))
        {
            (side < 3 ? part[side].mMin : part[side - 3].mMax) = GetMovedSide(bounds, side, mSteps[side]);
        }
    }
    return part;
}

/// Returns true if all indices are in range, and no walk takes more steps than there are nodes.
static bool IsBranchSound(const ZoneTree &tree, u32 index, u32 depth, u32 &visited)
{
    // The count of visits also ends loops, and refuses nodes that are shared so often that a walk
    // would outgrow the tree.
    if (index >= tree.mNodes.GetCount() || ++visited > tree.mNodes.GetCount() || depth > kDeepest)
    {
        return false;
    }
    const ZoneTree::Node &node = tree.mNodes[index];
    for (u32 child = 0; child < 2; ++child)
    {
        const u32 next = node.mChildren[child];
        if (node.IsLeaf(child) ? next >= tree.mLeafCount : !IsBranchSound(tree, next, depth + 1, visited))
        {
            return false;
        }
    }
    return true;
}

void ZoneTree::Read(Stream &stream, u32 leafCount)
{
    mLeafCount = leafCount;
    mBounds = ReadBounds(stream);
    mNodes.TruncateArray(0);
    const u32 count = CheckStreamCount(stream, leafCount ? leafCount - 1 : 0, kNodeSize);
    // The node size is judged by the bytes left: for 10 nodes, 120 mean 12 each and 110 mean 11.
    // Nothing else may follow the tree in the stream, or packed nodes could be taken for filled-up
    // ones.
    const bool isFilledUp = stream.GetReadableBytes() / (kNodeSize + 1) >= count;
    if (!mNodes.ReserveArray(count))
    {
        stream.Fail("no memory for the tree of zones");
    }
    while (mNodes.GetCount() < count && !stream.HasFailed())
    {
        Node node;
        ReadStreamBytes(stream, sizeof(node.mSteps), node.mSteps);
        ReadStreamBytes(stream, sizeof(node.mChildren), node.mChildren);
        node.mFlags = ReadStreamU8(stream);
        SkipStreamBytes(stream, isFilledUp ? 1 : 0);
        mNodes.AppendToArray(node);
    }
    if (u32 visited = 0; !stream.HasFailed() && count != 0 && !IsBranchSound(*this, 0, 0, visited))
    {
        stream.Fail("the tree of zones is damaged");
    }
    // Leaves an empty tree, not one with some of its nodes.
    if (stream.HasFailed())
    {
        *this = ZoneTree();
    }
}

/// Returns the largest number of steps that doesn't cut into the child.
static u8 CountSteps(const Bounds &bounds, u32 side, const Bounds &child)
{
    const Bounds::Range &range = child[side % 3];
    u8 steps = u8(kSteps);
    // Counts down with the arithmetic that GetChildBounds uses, so rounding is taken into account.
    // With a parent from 0 to 128 and a child that begins at 10.5, it stops at 10.
    while (steps > 0 &&
           (side < 3 ? GetMovedSide(bounds, side, steps) > range.mMin : GetMovedSide(bounds, side, steps) < range.mMax))
    {
        --steps;
    }
    return steps;
}

/// Replaces the boxes of the children with what the node can express, because their own nodes build on these.
static ZoneTree::Node MakeNode(DynamicArray<HalvedBox> &halves, u32 index)
{
    const u32 nodeCount = halves.GetCount() / 2;
    const Bounds &bounds = halves[index].mBox;
    ZoneTree::Node node = {};
    for (u32 side = 0; side < 6; ++side)
    {
        const u8 left = CountSteps(bounds, side, halves[2 * index + 1].mBox);
        const u8 right = CountSteps(bounds, side, halves[2 * index + 2].mBox);
        // There is room for one child's inset per side, so the larger one is kept, where it cuts
        // off most. The other child's box just stays larger than needed. A tie goes to the second
        // child.
        node.mSteps[side] = left > right ? left : right;
        node.mFlags |= (left > right) << side;
    }
    for (u32 child = 0; child < 2; ++child)
    {
        // The children of i are 2i + 1 and 2i + 2, with the inner nodes first. Five boxes make 9
        // entries and 4 nodes, so entries from 4 on are leaves and store their item.
        const u32 next = 2 * index + 1 + child;
        node.mChildren[child] = u16(next < nodeCount ? next : halves[next].mItem);
        node.mFlags |= next < nodeCount ? 0 : 0x40 << child;
        halves[next].mBox = node.GetChildBounds(bounds, child);
    }
    return node;
}

void WriteZoneTree(Stream &stream, Span<const Bounds> boxes)
{
    if (boxes.IsEmpty())
    {
        return WriteBounds(stream, {});
    }
    DynamicArray<HalvedBox> halves;
    if (boxes.mCount > kMostLeaves || !HalveBoxes(boxes, halves))
    {
        stream.Fail("too many zones");
        return;
    }
    WriteBounds(stream, halves[0].mBox);
    // Parents have to come before their children, because MakeNode widens the children's boxes
    // that later calls start from.
    for (u32 index = 0; index + 1 < boxes.mCount; ++index)
    {
        const ZoneTree::Node node = MakeNode(halves, index);
        WriteStreamBytes(stream, sizeof(node.mSteps), node.mSteps);
        WriteStreamBytes(stream, sizeof(node.mChildren), node.mChildren);
        WriteStreamU8(stream, node.mFlags);
        WriteStreamU8(stream, 0);
    }
}
}
