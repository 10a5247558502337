#pragma once

// The searches behind all routes: for a path, for everything nearby, and for everything nearby in order of cost. Each
// runs in steps, spread over several frames.

#include "ai/navigation/navigation.h"

namespace Kovra
{
/// A search's data for each node. Records are reused.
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
    /// Returns kNoEntry if the heap is empty.
    u32 Pop();
    /// Call when its cost has fallen.
    void Reposition(u32 node);

    u64 *mVisited = nullptr; // start of the block that holds all arrays
    Entry *mEntries = nullptr;
    HeapSlot *mHeap = nullptr;  // the first slot isn't used
    u16 *mHeapPlaces = nullptr; // heap index of each visited node; 0: none. A separate array, as the heap writes to it
    u32 mCapacity = 0;
    u32 mHeapSize = 0;
    bool mIsInUse = false;

private:
    void SiftUp(u32 place, u32 key, u32 node, bool passesEqual);
    void SiftDown(u32 place, u32 key, u32 node);
    void Put(u32 place, u32 key, u32 node);
};

/// Returns null if out of memory.
SearchRecord *AcquireSearchRecord(u32 nodeCount);
void FreeSearchRecords();
/// Makes records for the level's graph. Without them, many agents who set off at once would have to wait for memory.
void PrepareSearchRecords();

/// The place at which a search asks its route something.
struct ExpansionFrame
{
    u32 mNode = kNoNavNode;
    const NavLink *mLink = nullptr; // null: the question is about the node itself
    u32 mTarget = kNoNavNode;
    f32 mCost = 0; // from the start to mNode

    const Vector3 &GetNodePosition() const { return GetNavNode(mNode)->mPosition; }
    const Vector3 &GetTargetPosition() const { return GetNavNode(mTarget)->mPosition; }
    f32 GetLinkCost() const { return mLink->GetCost(); }
};

/// Base of all routes that search the graph.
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
    /// Rejects links that the filter refuses, unless overridden.
    virtual bool RejectLink(const ExpansionFrame &frame) const;
    /// Expands one node. Returns false when the search is over; mState then has the result.
    virtual bool ExpandNext() = 0;

    bool BeginSearch();
    bool End(bool isDone);
    void GiveRecordBack();

    SearchRecord *mRecord = nullptr;
    i32 mRevision = 0;
};

/// Finds the cheapest path to a goal. mPath must be empty when it starts.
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
    /// Returns the least cost from the node to the goal.
    virtual f32 Heuristic(u32 node) const = 0;
    /// Returns less than 0 if the link can't be used.
    virtual f32 LinkCost(const ExpansionFrame &frame) const { return frame.GetLinkCost(); }
    virtual bool IsGoal(u32 node) const = 0;
    virtual bool FinishPath();

    bool ExpandNext() override;
    bool FillPathLinks();
    bool PrependStartPoint();
    bool AppendGoalPoint();
};

/// Visits everything that can be reached within a cost, in the order in which it is found.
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
    /// Returns true to end the search there.
    virtual bool VisitNode(const ExpansionFrame &) { return false; }
    bool ExpandNext() override;

private:
    u32 mRead = 0;
};

/// Visits the nodes within a sphere in order of their cost.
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

/// Returns how far the direction from `from` to the frame's target deviates from `direction`: 0 to 2.
f32 GetTurnCost(const ExpansionFrame &frame, const Vector3 &from, const Vector3 &direction);
}
