#pragma once

// The searches behind all routes: for a way, for all that is near, and for what is near in order of its cost. Each goes
// on in steps, so that a frame does a part of it.

#include "ai/navigation/navigation.h"

namespace Kovra
{
/// What a search knows of each node. Records are kept and used again.
struct SearchRecord
{
    static constexpr u32 kNoEntry = ~0u;

    struct Entry
    {
        f32 mCost; // from the start
        f32 mHeuristic;
        u32 mParent;
    };
    struct HeapSlot
    {
        u32 mKey;
        u32 mNode;
    };

    bool IsVisited(u32 node) const { return mVisited[node / 64] >> (node % 64) & 1; }
    void MarkVisited(u32 node) { mVisited[node / 64] |= u64{1} << (node % 64); }

    void Push(u32 node);
    /// kNoEntry when the heap is empty.
    u32 Pop();
    /// After its cost has fallen.
    void Reposition(u32 node);

    u64 *mVisited = nullptr; // the others are in the same block
    Entry *mEntries = nullptr;
    HeapSlot *mHeap = nullptr;  // the first slot isn't used
    u16 *mHeapPlaces = nullptr; // of each node that was visited; 0: it isn't there. Apart, as the heap writes them
    u32 mCapacity = 0;
    u32 mHeapSize = 0;
    bool mIsInUse = false;

private:
    void SiftUp(u32 place, u32 key, u32 node, bool passesEqual);
    void SiftDown(u32 place, u32 key, u32 node);
    void Put(u32 place, u32 key, u32 node);
};

/// Null without memory.
SearchRecord *AcquireSearchRecord(u32 nodeCount);
void FreeSearchRecords();
/// For the level's graph: else many who set off at the same moment would have to wait for their memory.
void PrepareSearchRecords();

/// Where a search stands when it asks a route something.
struct ExpansionFrame
{
    u32 mNode = kNoNavNode;
    const NavLink *mLink = nullptr; // null: it is about the node itself
    u32 mTarget = kNoNavNode;
    f32 mCost = 0; // from the start to mNode

    const Vector3 &GetNodePosition() const { return GetNavNode(mNode)->mPosition; }
    const Vector3 &GetTargetPosition() const { return GetNavNode(mTarget)->mPosition; }
    f32 GetLinkCost() const { return mLink->GetCost(); }
};

/// Any route that works on the graph.
class SearchRoute : public NavigationRoute
{
public:
    ~SearchRoute() override { GiveRecordBack(); }

    bool IsRouteValid() const override { return GetNavNode(mStartNode) != nullptr; }
    RouteState StepRoute(u32 budget) override;
    void CancelRoute() override;
    bool IsRouteInvalidated(Span<const u16> changedNodes) const override;

    u32 mStartNode = kNoNavNode;

protected:
    /// For links: refused by default when the filter refuses them.
    virtual bool RejectLink(const ExpansionFrame &frame) const;
    /// One node. False: it is over, and mState says how.
    virtual bool ExpandNext() = 0;

    bool BeginSearch();
    bool End(bool isDone);
    void GiveRecordBack();

    SearchRecord *mRecord = nullptr;
    i32 mRevision = 0;
};

/// The cheapest way to a goal. The path must be empty when it starts.
class PathRoute : public SearchRoute
{
public:
    bool IsKindOf(u32 kind) const override { return kind == 0 || kind == 1; }
    bool IsRouteValid() const override { return SearchRoute::IsRouteValid() && mPath && mPath->IsEmpty(); }
    RouteState StartRoute() override;

    NavPath *mPath = nullptr; // the owner's
    Vector3 mStart, mGoal;
    u32 mGoalNode = kNoNavNode;

protected:
    /// What is left to pay from the node, at least.
    virtual f32 Heuristic(u32 node) const = 0;
    /// Below 0: the link can't be used.
    virtual f32 LinkCost(const ExpansionFrame &frame) const { return frame.GetLinkCost(); }
    virtual bool IsGoal(u32 node) const = 0;
    virtual bool FinishPath();

    bool ExpandNext() override;
    bool FillPathLinks();
    bool PrependStartPoint();
    bool AppendGoalPoint();
};

/// All that can be reached within a cost, in the order in which it is found.
class FloodRoute : public SearchRoute
{
public:
    bool IsKindOf(u32 kind) const override { return kind == 100; }
    void ApplySettings(const RouteSettings &settings, BehaviourTask &owner) override;
    bool IsRouteValid() const override { return SearchRoute::IsRouteValid() && mCostLimit > 0; }
    RouteState StartRoute() override;

    f32 mCostLimit = 20;

protected:
    bool RejectLink(const ExpansionFrame &) const override { return false; }
    /// True: found.
    virtual bool VisitNode(const ExpansionFrame &) { return false; }
    bool ExpandNext() override;

private:
    u32 mRead = 0;
};

/// The same by cost, within a sphere.
class ExpansionRoute : public SearchRoute
{
public:
    bool IsKindOf(u32 kind) const override { return kind == 101; }
    void ApplySettings(const RouteSettings &settings, BehaviourTask &owner) override;
    RouteState StartRoute() override;

    Vector3 mCentre;
    f32 mSquaredRadius = 0;
    Vector3 mDirection;

protected:
    bool RejectLink(const ExpansionFrame &frame) const override;
    virtual f32 LinkCost(const ExpansionFrame &frame) const;
    virtual bool VisitNode(const ExpansionFrame &) { return false; }
    bool ExpandNext() override;
};

/// How far the way to the target, seen from a place, leaves a direction: 0 to 2.
f32 GetTurnCost(const ExpansionFrame &frame, const Vector3 &from, const Vector3 &direction);
}
