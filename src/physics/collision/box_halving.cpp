/*
 * Builds a balanced tree of boxes in one flat array, without pointers. The number of boxes alone
 * settles its form, so CountItems can first write how many items go left and right. SplitTreeNode
 * then goes down and parts the items by those counts, until each leaf has one. Last, HalveBoxes
 * goes back up and joins the boxes of the nodes below.
 */
#include "physics/collision/box_halving.h"

#include "core/containers/resize_array.h"

#include <algorithm>

namespace Kovra
{
namespace
{
struct WorkItem
{
    Vector3 mCentre;
    u32 mIndex;
};

struct BoxHalving
{
    Span<const Bounds> mBoxes;
    DynamicArray<HalvedBox> &mNodes;
    HalvingAxis mAxis;
    DynamicArray<WorkItem> mItems{};
};
}

static void CountItems(BoxHalving &halving)
{
    // Backwards, so that the nodes below are counted first. Three boxes make five nodes: 2, 3 and
    // 4 are leaves, 1 has one item on each side, and 0 has two left and one right.
    for (u32 i = halving.mNodes.GetCount(); i-- > 0;)
    {
        HalvedBox &node = halving.mNodes[i];
        const u32 left = 2 * i + 1;
        const bool isLeaf = left >= halving.mNodes.GetCount();
        node.mLeftCount = isLeaf ? 1 : halving.mNodes[left].GetCount();
        node.mRightCount = isLeaf ? 0 : halving.mNodes[left + 1].GetCount();
    }
}

static f32 GetSquaredSurface(const BoxHalving &halving, const WorkItem *first, const WorkItem *last)
{
    Bounds box;
    for (; first != last; ++first)
    {
        box.IncludeBounds(halving.mBoxes[first->mIndex]);
    }
    const Vector3 half = box.GetHalfExtents();
    const f32 surface = 8 * (half.x * (half.y + half.z) + half.y * half.z);
    // The square favours even halves: surfaces of 10 and 10 cost 200, but 4 and 16 cost 272.
    return surface * surface;
}

// Brings the items with the least centres on the axis to the front. Equal ones go by their index: the same boxes give
// the same tree on every machine.
static void PartItems(WorkItem *first, WorkItem *middle, WorkItem *last, u32 axis)
{
    // Parts but doesn't sort. No two items rank as equal, so what lands on each side is fixed.
    std::nth_element(first,
                     middle,
                     last,
                     [axis](const WorkItem &a, const WorkItem &b) {
                         return a.mCentre[axis] < b.mCentre[axis] ||
                                (a.mCentre[axis] == b.mCentre[axis] && a.mIndex < b.mIndex);
                     });
}

static void PartIntoSmallestHalves(const BoxHalving &halving, WorkItem *first, WorkItem *middle, WorkItem *last)
{
    f32 leastCost = 1e30f;
    u32 bestAxis = 0;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        PartItems(first, middle, last, axis);
        const f32 cost = GetSquaredSurface(halving, first, middle) + GetSquaredSurface(halving, middle, last);
        if (cost < leastCost)
        {
            leastCost = cost;
            bestAxis = axis;
        }
    }
    // The items still lie as the third axis left them, so that one needn't be done again.
    if (bestAxis != 2)
    {
        PartItems(first, middle, last, bestAxis);
    }
}

static void PartOnLongestAxis(WorkItem *first, WorkItem *middle, WorkItem *last)
{
    Bounds centres;
    for (const WorkItem *item = first; item != last; ++item)
    {
        centres.IncludePoint(item->mCentre);
    }
    const Vector3 half = centres.GetHalfExtents();
    const u32 longer = half.y > half.x ? 1 : 0;
    PartItems(first, middle, last, half.z > half[longer] ? 2 : longer);
}

static void SplitTreeNode(BoxHalving &halving, u32 index, WorkItem *first, WorkItem *last)
{
    while (last - first > 1)
    {
        WorkItem *middle = first + halving.mNodes[index].mLeftCount;
        if (halving.mAxis == HalvingAxis::Longest)
        {
            PartOnLongestAxis(first, middle, last);
        }
        else
        {
            PartIntoSmallestHalves(halving, first, middle, last);
        }
        // Recursion takes the left half and the loop the right, which saves stack.
        SplitTreeNode(halving, 2 * index + 1, first, middle);
        index = 2 * index + 2;
        first = middle;
    }
    halving.mNodes[index].mItem = first->mIndex;
    halving.mNodes[index].mBox = halving.mBoxes[first->mIndex];
}

bool HalveBoxes(Span<const Bounds> boxes, DynamicArray<HalvedBox> &outNodes, HalvingAxis axis)
{
    const u32 count = boxes.mCount;
    BoxHalving halving{boxes, outNodes, axis};
    outNodes.TruncateArray(0);
    // No boxes must be caught first, as twice 0 less 1 would wrap round to a huge count.
    if (count == 0 || !halving.mItems.ReserveArray(count) || !ResizeArray(outNodes, 2 * count - 1))
    {
        return false;
    }
    for (u32 i = 0; i < count; ++i)
    {
        halving.mItems.AppendToArray({boxes[i].GetCentre(), i});
    }
    CountItems(halving);
    SplitTreeNode(halving, 0, halving.mItems.begin(), halving.mItems.end());
    // The inner nodes, last to first: a node needs the finished boxes of both below.
    for (u32 i = count - 1; i-- > 0;)
    {
        outNodes[i].mBox.IncludeBounds(outNodes[2 * i + 1].mBox);
        outNodes[i].mBox.IncludeBounds(outNodes[2 * i + 2].mBox);
    }
    return true;
}
}
