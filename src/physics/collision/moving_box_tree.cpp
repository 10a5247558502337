#include "physics/collision/moving_box_tree.h"

#include "core/memory/aligned.h"
#include "core/time/frame_timer.h"

#include <atomic>

namespace Kovra
{
// Boxes that wander apart make the tree's own ones too large.
static constexpr u32 kMostUpdates = 100;

/// Lets only one tree sort in each frame, because thousands of boxes take a while. The others can wait.
static bool TakeTurn()
{
    static std::atomic<u32> sLastFrame = ~0u;
    const u32 frame = gFrameTimer.mFrameCounter;
    return sLastFrame.exchange(frame) != frame;
}

static bool IsThere(const Bounds &box)
{
    return box.x.mMin <= box.x.mMax;
}

static void SetChildBounds(WorldTreeNode &node, u32 child, const Bounds &box)
{
    for (u32 axis = 0; axis < 3; ++axis)
    {
        node.mMin[axis][child] = box[axis].mMin;
        node.mMax[axis][child] = box[axis].mMax;
    }
}

static Bounds GetNodeBounds(const WorldTreeNode &node)
{
    Bounds box;
    for (u32 child = 0; child < 4; ++child)
    {
        box.IncludeBounds(node.GetChildBounds(child));
    }
    return box;
}

void MovingBoxTree::Clear()
{
    mTree.Free();
    mStandings.TruncateArray(0);
    mNodeCapacity = 0;
}

void MovingBoxTree::CollectPlaces(Standing standing)
{
    mPlaces.TruncateArray(0);
    for (u32 place = 0; place < mStandings.GetCount(); ++place)
    {
        if (mStandings[place] == standing)
        {
            mPlaces.AppendToArray(place);
        }
    }
}

/// Sorts the boxes at mPlaces, and puts their tree behind the nodes that are there.
bool MovingBoxTree::AddTree(Span<const Bounds> boxes, u32 topChild)
{
    mBoxes.TruncateArray(0);
    for (const u32 place : mPlaces)
    {
        mBoxes.AppendToArray(boxes[place]);
    }
    WorldTree tree;
    const u32 first = mTree.mNodeCount;
    if (!BuildWorldTree(tree, mBoxes, HalvingAxis::Longest) || first + tree.mNodeCount > mNodeCapacity)
    {
        return false;
    }
    for (u32 i = 0; i < tree.mNodeCount; ++i)
    {
        WorldTreeNode &node = mTree.mNodes[first + i] = tree.mNodes[i];
        for (u32 &word : node.mChildren)
        {
            word = word & 255 ? mPlaces[word >> 8] << 8 | 1 : word ? word + (first << 8) : 0;
        }
    }
    mTree.mNodeCount += tree.mNodeCount;
    WorldTreeNode &top = mTree.mNodes[0];
    top.mChildren[topChild] = tree.mNodeCount ? first << 8 : 0;
    top.mRetestFrame[topChild] = 0;
    SetChildBounds(top, topChild, tree.mNodeCount ? GetNodeBounds(tree.mNodes[0]) : Bounds());
    return true;
}

bool MovingBoxTree::Sort(Span<const Bounds> boxes)
{
    mTree.Free();
    mUpdates = 0;
    for (u32 place = 0; place < boxes.mCount; ++place)
    {
        mStandings[place] = IsThere(boxes[place]) ? Standing::Settled : Standing::Nowhere;
    }
    CollectPlaces(Standing::Settled);
    mMostNewcomers = 16 + mPlaces.GetCount() / 32;           // they are all sorted whenever one comes
    mNodeCapacity = 2 + mPlaces.GetCount() + mMostNewcomers; // no tree has more nodes than boxes
    mTree.mNodes = static_cast<WorldTreeNode *>(
        AllocAligned(size_t{mNodeCapacity} * sizeof(WorldTreeNode), alignof(WorldTreeNode)));
    if (!mTree.mNodes)
    {
        return false;
    }
    mTree.mNodeCount = 1;
    mTree.mNodes[0] = {};
    for (u32 child = 0; child < 4; ++child)
    {
        SetChildBounds(mTree.mNodes[0], child, {});
    }
    const bool isSorted = AddTree(boxes, 0);
    mSettledNodes = mTree.mNodeCount;
    return isSorted;
}

bool MovingBoxTree::SortNewcomers(Span<const Bounds> boxes)
{
    CollectPlaces(Standing::Newcomer);
    if (mPlaces.GetCount() > mMostNewcomers)
    {
        return Sort(boxes);
    }
    mTree.mNodeCount = mSettledNodes;
    return AddTree(boxes, 1);
}

/// Goes backwards, because children follow their parents. Removes boxes that are gone or have moved elsewhere.
void MovingBoxTree::Stretch(Span<const Bounds> boxes)
{
    for (u32 i = mTree.mNodeCount; i-- > 0;)
    {
        WorldTreeNode &node = mTree.mNodes[i];
        for (u32 child = 0; child < 4; ++child)
        {
            u32 &word = node.mChildren[child];
            const u32 index = word >> 8;
            if ((word & 255) == 0)
            {
                if (word)
                {
                    SetChildBounds(node, child, GetNodeBounds(mTree.mNodes[index]));
                }
                continue;
            }
            if (index < boxes.mCount && boxes[index].Overlaps(node.GetChildBounds(child)))
            {
                SetChildBounds(node, child, boxes[index]);
                continue;
            }
            mStandings[index] = Standing::Nowhere;
            SetChildBounds(node, child, {});
            word = 0;
        }
    }
}

/// Marks boxes that have appeared since the last update. Returns true if there are any.
bool MovingBoxTree::FindNewcomers(Span<const Bounds> boxes)
{
    bool hasFound = false;
    for (u32 place = 0; place < boxes.mCount; ++place)
    {
        if (mStandings[place] == Standing::Nowhere && IsThere(boxes[place]))
        {
            mStandings[place] = Standing::Newcomer;
            hasFound = true;
        }
    }
    return hasFound;
}

bool MovingBoxTree::Update(Span<const Bounds> boxes)
{
    const bool isEmpty = mTree.mNodeCount == 0;
    const u32 capacity = boxes.mCount > mBoxes.GetCapacity() ? boxes.mCount + boxes.mCount / 4 : 0; // others will come
    if (!mStandings.ReserveArray(capacity) || !mPlaces.ReserveArray(capacity) || !mBoxes.ReserveArray(capacity))
    {
        Clear();
        return false;
    }
    Stretch(boxes);
    mStandings.TruncateArray(boxes.mCount);
    while (mStandings.GetCount() < boxes.mCount)
    {
        mStandings.AppendToArray(Standing::Nowhere);
    }
    bool isDone = true;
    if (isEmpty || (++mUpdates > kMostUpdates && TakeTurn()))
    {
        isDone = Sort(boxes);
    }
    else if (FindNewcomers(boxes))
    {
        isDone = SortNewcomers(boxes);
    }
    if (!isDone)
    {
        Clear();
    }
    return isDone;
}
}
