/*
 * Groups active bodies in a forest of nodes, where merging hangs one root under another, then
 * deals bodies, pairs and joints out to the islands. Begin makes the nodes, the calls after it
 * merge them and note pairs and joints, and Finish numbers the wanted roots and sorts the three
 * lists by them. An island's spans point into the sorted arrays, so they are good only until the
 * next Begin.
 */
#include "physics/islands.h"

#include "core/containers/resize_array.h"
#include "physics/physics_world.h"

namespace Kovra
{
void IslandSet::Begin()
{
    mPairs.TruncateArray(0);
    mSortedPairs.TruncateArray(0);
    mJoints.TruncateArray(0);
    mIslands.TruncateArray(0);
    mNodes.TruncateArray(0);
    const u32 count = GetActiveBodies().mCount;
    // Without room for the nodes this stays false: nothing merges, no root is looked up, and
    // Finish builds no islands.
    mHasNodes = mNodes.ReserveArray(count);
    for (u32 i = 0; mHasNodes && i < count; ++i)
    {
        mNodes.AppendToArray({i});
    }
}

IslandSet::Node &IslandSet::FindRoot(const PhysicsBody &body)
{
    u32 index = body.mListIndex;
    while (mNodes[index].mParent != index)
    {
        u32 &parent = mNodes[index].mParent;
        index = parent = mNodes[parent].mParent; // halves the way for the next time
    }
    return mNodes[index];
}

void IslandSet::AddBodyToIsland(const PhysicsBody &body)
{
    if (mHasNodes && body.IsMovable())
    {
        FindRoot(body).mIsWanted = true;
    }
}

void IslandSet::MergeBodyIslands(const PhysicsBody &a, const PhysicsBody &b)
{
    if (!mHasNodes || !a.IsMovable() || !b.IsMovable())
    {
        return;
    }
    Node *larger = &FindRoot(a), *smaller = &FindRoot(b);
    if (larger == smaller)
    {
        return;
    }
    // The smaller tree goes under the larger, which keeps the ways to the root short. Sizes and
    // requests are up to date in roots only.
    if (larger->mSize < smaller->mSize)
    {
        std::swap(larger, smaller);
    }
    smaller->mParent = larger->mParent;
    larger->mSize += smaller->mSize;
    larger->mIsWanted |= smaller->mIsWanted;
}

void IslandSet::LinkPairToIsland(PhysicsBody &a, PhysicsBody &b)
{
    MergeBodyIslands(a, b);
    mPairs.GrowAndAppend({&a, &b});
}

static const PhysicsBody &GetJointMember(const IslandJoint &joint)
{
    return joint.mB && !joint.mA->IsMovable() ? *joint.mB : *joint.mA;
}

void IslandSet::LinkJointToIsland(const IslandJoint &joint)
{
    if (!GetJointMember(joint).IsMovable())
    {
        return;
    }
    for (PhysicsBody *body : {joint.mA, joint.mB})
    {
        if (body && body->Has(BodyAsleep))
        {
            WakePhysicsBody(*body);
        }
    }
    // Without this request the joint would be solved only if something else wanted its island, as
    // in LinkSleepingJoint.
    AddBodyToIsland(GetJointMember(joint));
    LinkSleepingJoint(joint);
}

void IslandSet::LinkSleepingJoint(const IslandJoint &joint)
{
    if (joint.mB)
    {
        MergeBodyIslands(*joint.mA, *joint.mB);
    }
    if (GetJointMember(joint).IsMovable())
    {
        mJoints.GrowAndAppend(joint);
    }
}

/// Gives several small islands the same number. This saves overhead for jobs, and lets the solver work on their rows
/// side by side.
u32 IslandSet::NumberIslands()
{
    constexpr u32 kEnoughBodies = 24;
    // Starts full, so that the first wanted root opens island 0. Roots of 10, 10, 10 and 5 bodies
    // give two islands: the first three share number 0, as only the third takes the sum past 24,
    // and the last gets 1.
    u32 count = 0, bodies = kEnoughBodies;
    for (u32 i = 0; i < mNodes.GetCount(); ++i)
    {
        Node &node = mNodes[i];
        if (node.mParent != i || !node.mIsWanted)
        {
            continue;
        }
        if (bodies >= kEnoughBodies)
        {
            ++count;
            bodies = 0;
        }
        node.mIsland = count - 1;
        bodies += node.mSize;
    }
    return count;
}

// A counting sort, which keeps the order of the items within an island. Items whose root has no
// number are dropped.
template <class Item, class Element, class GetMember>
bool IslandSet::SortByIsland(Span<const Item> items, DynamicArray<Item> &outSorted,
                             Span<Element> SimulationIsland::*list, GetMember &&getMember)
{
    outSorted.TruncateArray(0);
    if (!outSorted.ReserveArray(items.mCount))
    {
        return false;
    }
    for (const Item &item : items)
    {
        if (const u32 island = FindRoot(getMember(item)).mIsland; island != kNoIsland)
        {
            ++(mIslands[island].*list).mCount;
            // This only sets the length, as the last loop overwrites the items. The memory is
            // reserved, so the array doesn't move under the spans.
            outSorted.AppendToArray(item);
        }
    }
    Item *next = outSorted.GetData();
    for (SimulationIsland &island : mIslands)
    {
        // Counts of 2, 0 and 3 give starts at 0, 2 and 2. Each count returns to 0 and then serves
        // as the write position below.
        next += std::exchange(island.*list, {next, 0}).mCount;
    }
    for (const Item &item : items)
    {
        if (const u32 island = FindRoot(getMember(item)).mIsland; island != kNoIsland)
        {
            Span<Element> &span = mIslands[island].*list;
            outSorted[u32(span.begin() - outSorted.GetData()) + span.mCount++] = item;
        }
    }
    return true;
}

void IslandSet::Finish()
{
    const u32 count = NumberIslands();
    if (count == 0 || !ResizeArray(mIslands, count))
    {
        return;
    }
    const auto getBody = [](const PhysicsBody *body) -> const PhysicsBody & { return *body; };
    const auto getPairMember = [](const BodyPair &pair) -> const PhysicsBody & { return *pair.mA; };
    const Span<const BodyPair> pairs = mPairs;
    const Span<const IslandJoint> joints = mJoints;
    if (!SortByIsland(GetActiveBodies(), mSortedBodies, &SimulationIsland::mBodies, getBody) ||
        !SortByIsland(pairs, mSortedPairs, &SimulationIsland::mPairs, getPairMember) ||
        !SortByIsland(joints, mSortedJoints, &SimulationIsland::mJoints, GetJointMember))
    {
        // One list may be sorted and the next not, so no island is offered at all.
        mIslands.TruncateArray(0);
    }
}
}
