#pragma once

// Bodies that may act on each other form an island, and one thread works on it while others work on other islands.
// Islands are rebuilt for each job:
//
//     islands.Begin();
//     islands.AddBodyToIsland(body); islands.LinkPairToIsland(a, b); ...
//     islands.Finish();
//     ... islands.GetIsland(i) in the job
//
// Only active bodies are members. Fixed and owner-moved ones take part in pairs and joints, but join nothing together.
// The order of all lists follows from the order of the calls, so it is the same in every run.

#include "core/containers/dynamic_array.h"
#include "core/maths/vector.h"

namespace Kovra
{
struct Joint;
struct PhysicsBody;

/// Two bodies whose bounds meet. A is a member of the island, and in the solver a free body.
struct BodyPair
{
    PhysicsBody *mA, *mB;

    // Results of the island's thread, for the main thread to act on.
    bool mIsTested = false;
    bool mIsShared = false;   // they touch, and B, which belongs to no island, hasn't been told yet
    bool mIsReported = false; // they touch, and one of them asks for collision events
    Vector3 mPoint;
    Vector3 mNormal;   // from B towards A
    Vector3 mVelocity; // of A relative to B, before they acted on each other; metres per step
};

struct IslandJoint
{
    PhysicsBody *mA, *mB; // B is null for a joint with the world
    Joint *mJoint;
};

/// One island, or several small ones side by side: a good amount of work for a thread.
struct SimulationIsland
{
    Span<PhysicsBody *const> mBodies;
    Span<BodyPair> mPairs;
    Span<const IslandJoint> mJoints;
};

class IslandSet
{
public:
    /// Removes the islands of the last job. The list of active bodies must stay as it is until the job is done.
    void Begin();

    /// Requests work on the body's island. Islands without a request are left out.
    void AddBodyToIsland(const PhysicsBody &body);
    void MergeBodyIslands(const PhysicsBody &a, const PhysicsBody &b);
    /// a: an active body.
    void LinkPairToIsland(PhysicsBody &a, PhysicsBody &b);
    /// Links the joint's bodies and wakes them. Does nothing unless one of them is active.
    void LinkJointToIsland(const IslandJoint &joint);
    /// For sleeping bodies: if one of them is woken while the island is solved, so are all that are joined to it.
    void LinkSleepingJoint(const IslandJoint &joint);

    /// Builds the islands. There are none if out of memory.
    void Finish();

    u32 GetCount() const { return mIslands.GetCount(); }
    const SimulationIsland &GetIsland(u32 index) const { return mIslands[index]; }
    /// Returns the pairs of all islands.
    Span<const BodyPair> GetPairs() const { return mSortedPairs; }

private:
    static constexpr u32 kNoIsland = ~0u;

    /// One for each active body. The nodes of an island lead to one root, which stands for all.
    struct Node
    {
        u32 mParent;
        u32 mSize = 1;
        u32 mIsland = kNoIsland;
        bool mIsWanted = false;
    };

    Node &FindRoot(const PhysicsBody &body);
    u32 NumberIslands();
    template <class Item, class Element, class GetMember>
    bool SortByIsland(Span<const Item> items, DynamicArray<Item> &outSorted, Span<Element> SimulationIsland::*list,
                      GetMember &&getMember);

    bool mHasNodes = false;
    DynamicArray<Node> mNodes;
    DynamicArray<BodyPair> mPairs, mSortedPairs;
    DynamicArray<IslandJoint> mJoints, mSortedJoints;
    DynamicArray<PhysicsBody *> mSortedBodies;
    DynamicArray<SimulationIsland> mIslands;
};
}
