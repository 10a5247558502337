#include "physics/collision/world_tree.h"

#include "core/containers/dynamic_array.h"
#include "core/memory/aligned.h"

#include <algorithm>

// The items are halved again and again, along the axis that gives the smaller boxes, until each stands alone. Where a
// node is halved depends on the number of its items only, so the two-way tree has the shape of a heap: below node i
// stand nodes 2i + 1 and 2i + 2. Two levels of it then become one of the four-way tree.

namespace Kovra
{
namespace
{
constexpr u32 kMostLeafItems = 3;
constexpr u32 kMostItems = 0xffffff; // a child word has 24 bits for an index
constexpr u32 kNoNode = ~0u;

struct WorkItem
{
    Vector3 mCentre;
    u32 mIndex;
};

struct BuildNode
{
    Bounds mBox;
    u32 mLeftCount = 0; // items; a leaf has its one on the left
    u32 mRightCount = 0;
    u32 mItem = 0;              // of a leaf
    u32 mOutputIndex = kNoNode; // in the four-way tree, if it becomes a node there

    u32 GetCount() const { return mLeftCount + mRightCount; }
};

struct WorldTreeBuilder
{
    explicit WorldTreeBuilder(Span<const Bounds> boxes) : mBoxes(boxes) {}

    Span<const Bounds> mBoxes;
    DynamicArray<WorkItem> mItems;
    DynamicArray<BuildNode> mNodes;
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

static void CountItems(WorldTreeBuilder &builder)
{
    for (u32 i = builder.mNodes.GetCount(); i-- > 0;)
    {
        BuildNode &node = builder.mNodes[i];
        const u32 left = 2 * i + 1;
        const bool isLeaf = left >= builder.mNodes.GetCount();
        node.mLeftCount = isLeaf ? 1 : builder.mNodes[left].GetCount();
        node.mRightCount = isLeaf ? 0 : builder.mNodes[left + 1].GetCount();
    }
}

static f32 GetSquaredSurface(const WorldTreeBuilder &builder, const WorkItem *first, const WorkItem *last)
{
    Bounds box;
    for (; first != last; ++first)
    {
        box.IncludeBounds(builder.mBoxes[first->mIndex]);
    }
    const Vector3 half = box.GetHalfExtents();
    const f32 surface = 8 * (half.x * (half.y + half.z) + half.y * half.z);
    return surface * surface;
}

// Brings the items with the least centres on the axis to the front. Equal ones go by their index: the same boxes give
// the same tree on every machine.
static void PartItems(WorkItem *first, WorkItem *middle, WorkItem *last, u32 axis)
{
    std::nth_element(first,
                     middle,
                     last,
                     [axis](const WorkItem &a, const WorkItem &b) {
                         return a.mCentre[axis] < b.mCentre[axis] ||
                                (a.mCentre[axis] == b.mCentre[axis] && a.mIndex < b.mIndex);
                     });
}

static void SplitTreeNode(WorldTreeBuilder &builder, u32 index, WorkItem *first, WorkItem *last)
{
    while (last - first > 1)
    {
        WorkItem *middle = first + builder.mNodes[index].mLeftCount;
        f32 leastCost = 1e30f;
        u32 bestAxis = 0;
        for (u32 axis = 0; axis < 3; ++axis)
        {
            PartItems(first, middle, last, axis);
            const f32 cost = GetSquaredSurface(builder, first, middle) + GetSquaredSurface(builder, middle, last);
            if (cost < leastCost)
            {
                leastCost = cost;
                bestAxis = axis;
            }
        }
        if (bestAxis != 2)
        {
            PartItems(first, middle, last, bestAxis);
        }
        SplitTreeNode(builder, 2 * index + 1, first, middle);
        index = 2 * index + 2;
        first = middle;
    }
    builder.mNodes[index].mItem = first->mIndex;
    builder.mNodes[index].mBox = builder.mBoxes[first->mIndex];
}

static bool BuildTwoWayTree(WorldTreeBuilder &builder)
{
    const u32 count = builder.mBoxes.mCount;
    if (!builder.mItems.ReserveArray(count) || !builder.mNodes.ReserveArray(2 * count - 1))
    {
        return false;
    }
    while (builder.mNodes.AppendToArray({}))
    {
    }
    for (u32 i = 0; i < count; ++i)
    {
        builder.mItems.AppendToArray({builder.mBoxes[i].GetCentre(), i});
    }
    CountItems(builder);
    SplitTreeNode(builder, 0, builder.mItems.begin(), builder.mItems.end());
    for (u32 i = count - 1; i-- > 0;)
    {
        builder.mNodes[i].mBox.IncludeBounds(builder.mNodes[2 * i + 1].mBox);
        builder.mNodes[i].mBox.IncludeBounds(builder.mNodes[2 * i + 2].mBox);
    }
    return true;
}

// A node of the two-way tree becomes one of the four-way tree unless both its children do: then it would only be one
// more step on the way to them.
static u32 NumberOutputNodes(WorldTreeBuilder &builder)
{
    u32 count = 0;
    for (u32 i = builder.mNodes.GetCount(); i-- > 0;)
    {
        BuildNode &node = builder.mNodes[i];
        if (node.GetCount() > 2 && (i == 0 || builder.mNodes[2 * i + 1].mOutputIndex == kNoNode ||
                                    builder.mNodes[2 * i + 2].mOutputIndex == kNoNode))
        {
            node.mOutputIndex = count++;
        }
    }
    for (BuildNode &node : builder.mNodes)
    {
        node.mOutputIndex = node.mOutputIndex == kNoNode ? kNoNode : count - 1 - node.mOutputIndex;
    }
    return count;
}

static void SetSparseChild(WorldTreeNode &output, u32 child, const BuildNode &node)
{
    SetChild(output, child, node.mBox, node.mOutputIndex != kNoNode ? node.mOutputIndex << 8 : node.mItem << 8 | 1);
}

static void CollapseTreeSparse(WorldTreeBuilder &builder)
{
    for (u32 i = 0; i < builder.mNodes.GetCount(); ++i)
    {
        if (builder.mNodes[i].mOutputIndex == kNoNode)
        {
            continue;
        }
        WorldTreeNode &output = builder.mOutput[builder.mNodes[i].mOutputIndex];
        for (u32 side = 0; side < 2; ++side)
        {
            const u32 below = 2 * i + 1 + side;
            const BuildNode &node = builder.mNodes[below];
            if (node.mOutputIndex != kNoNode || node.GetCount() == 1)
            {
                SetSparseChild(output, 2 * side, node);
                continue;
            }
            SetSparseChild(output, 2 * side, builder.mNodes[2 * below + 1]);
            SetSparseChild(output, 2 * side + 1, builder.mNodes[2 * below + 2]);
        }
    }
}

static void CollectLeafItems(WorldTreeBuilder &builder, u32 index)
{
    const BuildNode &node = builder.mNodes[index];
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
        const BuildNode &node = builder.mNodes[below];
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

bool BuildWorldTree(WorldTree &tree, Span<const Bounds> boxes)
{
    tree.Free();
    if (boxes.mCount <= 4)
    {
        return BuildSmallTree(tree, boxes);
    }
    WorldTreeBuilder builder(boxes);
    if (boxes.mCount > kMostItems || !BuildTwoWayTree(builder) || !MakeEmptyNodes(tree, NumberOutputNodes(builder)))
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
    WorldTreeBuilder builder(boxes);
    if (boxes.mCount > kMostItems || !BuildTwoWayTree(builder) ||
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
