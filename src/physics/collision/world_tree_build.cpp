#include "physics/collision/world_tree.h"

#include "core/memory/aligned.h"

#include <algorithm>

// Where a node is halved depends on the number of its items only, so the two-way tree has the shape of a heap. Two
// levels of it then become one of the four-way tree.

namespace Kovra
{
namespace
{
constexpr u32 kMostLeafItems = 3;
constexpr u32 kMostItems = 0xffffff; // a child word has 24 bits for an index
constexpr u32 kNoNode = ~0u;

struct WorldTreeBuilder
{
    DynamicArray<HalvedBox> mNodes;
    DynamicArray<u32> mOutputIndices; // those that become nodes of the four-way tree: their numbers there
    WorldTreeNode *mOutput = nullptr; // those of the finished tree
    u32 *mOrder = nullptr;            // what the leaves' items are to be, with mOrderCount so far
    u32 mOrderCount = 0;
};
}

static void SetChild(WorldTreeNode &node, u32 child, const Bounds &box, u32 word)
{
    for (u32 axis = 0; axis < 3; ++axis)
    {
        node.mMin[axis][child] = box[axis].mMin;
        node.mMax[axis][child] = box[axis].mMax;
    }
    node.mChildren[child] = word;
}

static bool MakeEmptyNodes(WorldTree &tree, u32 count)
{
    tree.mNodes = static_cast<WorldTreeNode *>(AllocAligned(count * sizeof(WorldTreeNode), alignof(WorldTreeNode)));
    if (!tree.mNodes)
    {
        return false;
    }
    tree.mNodeCount = count;
    for (u32 i = 0; i < count; ++i)
    {
        tree.mNodes[i] = {};
        for (u32 child = 0; child < 4; ++child)
        {
            SetChild(tree.mNodes[i], child, {}, 0);
        }
    }
    return true;
}

// Numbers the nodes of the binary tree that become nodes with four children. Leaves out those whose children both do,
// because they would only add a step.
static bool NumberOutputNodes(WorldTreeBuilder &builder, u32 &outCount)
{
    DynamicArray<u32> &indices = builder.mOutputIndices;
    if (!indices.ReserveArray(builder.mNodes.GetCount()))
    {
        return false;
    }
    while (indices.AppendToArray(kNoNode))
    {
    }
    u32 count = 0;
    for (u32 i = builder.mNodes.GetCount(); i-- > 0;)
    {
        if (builder.mNodes[i].GetCount() > 2 &&
            (i == 0 || indices[2 * i + 1] == kNoNode || indices[2 * i + 2] == kNoNode))
        {
            indices[i] = count++;
        }
    }
    for (u32 &index : indices)
    {
        index = index == kNoNode ? kNoNode : count - 1 - index;
    }
    outCount = count;
    return true;
}

static void SetSparseChild(const WorldTreeBuilder &builder, WorldTreeNode &output, u32 child, u32 index)
{
    const HalvedBox &node = builder.mNodes[index];
    const u32 outputIndex = builder.mOutputIndices[index];
    SetChild(output, child, node.mBox, outputIndex != kNoNode ? outputIndex << 8 : node.mItem << 8 | 1);
}

static void CollapseTreeSparse(WorldTreeBuilder &builder)
{
    for (u32 i = 0; i < builder.mNodes.GetCount(); ++i)
    {
        if (builder.mOutputIndices[i] == kNoNode)
        {
            continue;
        }
        WorldTreeNode &output = builder.mOutput[builder.mOutputIndices[i]];
        for (u32 side = 0; side < 2; ++side)
        {
            const u32 below = 2 * i + 1 + side;
            if (builder.mOutputIndices[below] != kNoNode || builder.mNodes[below].GetCount() == 1)
            {
                SetSparseChild(builder, output, 2 * side, below);
                continue;
            }
            SetSparseChild(builder, output, 2 * side, 2 * below + 1);
            SetSparseChild(builder, output, 2 * side + 1, 2 * below + 2);
        }
    }
}

static void CollectLeafItems(WorldTreeBuilder &builder, u32 index)
{
    const HalvedBox &node = builder.mNodes[index];
    if (node.GetCount() == 1)
    {
        builder.mOrder[builder.mOrderCount++] = node.mItem;
        return;
    }
    CollectLeafItems(builder, 2 * index + 1);
    CollectLeafItems(builder, 2 * index + 2);
}

// The children of a node of the four-way tree are the grandchildren of its node in the two-way tree. Only those with
// many items become nodes themselves, at the places that a heap has for them; the others stay empty.

static u32 FindLastOutputIndex(const WorldTreeBuilder &builder, u32 index, u32 outputIndex)
{
    u32 last = outputIndex;
    for (u32 child = 0; child < 4; ++child)
    {
        if (builder.mNodes[4 * index + 3 + child].GetCount() > kMostLeafItems)
        {
            last = std::max(last, FindLastOutputIndex(builder, 4 * index + 3 + child, 4 * outputIndex + 1 + child));
        }
    }
    return last;
}

static void CollapseTreeHeap(WorldTreeBuilder &builder, u32 index, u32 outputIndex)
{
    for (u32 child = 0; child < 4; ++child)
    {
        const u32 below = 4 * index + 3 + child;
        const u32 outputBelow = 4 * outputIndex + 1 + child;
        const HalvedBox &node = builder.mNodes[below];
        const u32 count = node.GetCount();
        if (count > kMostLeafItems)
        {
            SetChild(builder.mOutput[outputIndex], child, node.mBox, outputBelow << 8);
            CollapseTreeHeap(builder, below, outputBelow);
            continue;
        }
        SetChild(builder.mOutput[outputIndex], child, node.mBox, builder.mOrderCount << 8 | count);
        CollectLeafItems(builder, below);
    }
}

static void FindFirstLeafNode(WorldTree &tree)
{
    const auto hasItems = [](const WorldTreeNode &node)
    { return ((node.mChildren[0] | node.mChildren[1] | node.mChildren[2] | node.mChildren[3]) & 255) != 0; };
    tree.mFirstLeafNode = u32(std::find_if(tree.mNodes, tree.mNodes + tree.mNodeCount, hasItems) - tree.mNodes);
}

static bool BuildSmallTree(WorldTree &tree, Span<const Bounds> boxes)
{
    if (boxes.IsEmpty())
    {
        return true;
    }
    if (!MakeEmptyNodes(tree, 1))
    {
        return false;
    }
    for (u32 i = 0; i < boxes.mCount; ++i)
    {
        SetChild(tree.mNodes[0], i, boxes[i], i << 8 | 1);
    }
    return true;
}

bool BuildWorldTree(WorldTree &tree, Span<const Bounds> boxes, HalvingAxis axis)
{
    tree.Free();
    if (boxes.mCount <= 4)
    {
        return BuildSmallTree(tree, boxes);
    }
    WorldTreeBuilder builder;
    u32 count;
    if (boxes.mCount > kMostItems || !HalveBoxes(boxes, builder.mNodes, axis) || !NumberOutputNodes(builder, count) ||
        !MakeEmptyNodes(tree, count))
    {
        return false;
    }
    builder.mOutput = tree.mNodes;
    CollapseTreeSparse(builder);
    FindFirstLeafNode(tree);
    return true;
}

bool BuildWorldTree(WorldTree &tree, Span<const Bounds> boxes, u32 *outOrder)
{
    tree.Free();
    for (u32 i = 0; i < boxes.mCount; ++i)
    {
        outOrder[i] = i;
    }
    if (boxes.mCount <= 4)
    {
        return BuildSmallTree(tree, boxes);
    }
    WorldTreeBuilder builder;
    if (boxes.mCount > kMostItems || !HalveBoxes(boxes, builder.mNodes) ||
        !MakeEmptyNodes(tree, FindLastOutputIndex(builder, 0, 0) + 1))
    {
        return false;
    }
    builder.mOutput = tree.mNodes;
    builder.mOrder = outOrder;
    CollapseTreeHeap(builder, 0, 0);
    FindFirstLeafNode(tree);
    return true;
}
}
