#pragma once

// The kinds of routes, each of which answers one question. route_kinds.cpp lists them.

#include "ai/navigation/route_search.h"

namespace Kovra
{
struct TacticalSettings;

/// Leads to a node.
class NodeRoute : public PathRoute
{
public:
    bool IsKindOf(u32 kind) const override { return kind == 10 || PathRoute::IsKindOf(kind); }
    /// The goal must be in the start's zone, unless the filter's link mask contains NavLinkJump.
    bool IsRouteValid() const override;

protected:
    f32 Heuristic(u32 node) const override;
    bool IsGoal(u32 node) const override { return node == mGoalNode; }
};

/// Extra costs of links besides their length. Each part can be off.
struct TacticalCosts
{
    void Apply(const TacticalSettings &settings, const NavQueryFilter &filter, BehaviourTask &owner);
    f32 GetCost(const ExpansionFrame &frame) const;

    bool mTestsSight = false, mWantsVisible = false, mTestsClearance = false, mAvoids = false;
    u16 mReferenceNode = kNoNavNode;
    f32 mSightWeight = 1;
    f32 mClearanceWeight = 1;
    f32 mPreferredClearance = 0;
    f32 mAvoidWeight = 1;
    f32 mAvoidSquaredRadius = 0;
    Vector3 mAvoidPosition;
};

class TacticalRoute : public NodeRoute
{
public:
    bool IsKindOf(u32 kind) const override { return kind == 11 || NodeRoute::IsKindOf(kind); }
    void ApplySettings(const RouteSettings &settings, BehaviourTask &owner) override;

    TacticalCosts mTactics;

protected:
    f32 LinkCost(const ExpansionFrame &frame) const override { return frame.GetLinkCost() + mTactics.GetCost(frame); }
};

/// Prefers nodes at a certain distance from a position.
class RingRoute : public NodeRoute
{
public:
    bool IsKindOf(u32 kind) const override { return kind == 12 || NodeRoute::IsKindOf(kind); }
    void ApplySettings(const RouteSettings &settings, BehaviourTask &owner) override;
    bool IsRouteValid() const override { return NodeRoute::IsRouteValid() && mSquaredRadius > 0; }

    Vector3 mCentre;
    f32 mSquaredRadius = 25;
    f32 mInsideWeight = 1, mOutsideWeight = 1;

protected:
    f32 LinkCost(const ExpansionFrame &frame) const override;
};

/// Avoids nodes that can be seen from mWatchedNode.
class UnseenRoute : public NodeRoute
{
public:
    bool IsKindOf(u32 kind) const override { return kind == 2001 || NodeRoute::IsKindOf(kind); }
    void ApplySettings(const RouteSettings &settings, BehaviourTask &owner) override;

    u16 mWatchedNode = kNoNavNode;

protected:
    f32 Heuristic(u32 node) const override { return NodeRoute::Heuristic(node) / 4; }
    f32 LinkCost(const ExpansionFrame &frame) const override;
};

/// Avoids nodes that others are about to use.
class ClaimRoute : public NodeRoute
{
public:
    bool IsKindOf(u32 kind) const override { return kind == 2006 || NodeRoute::IsKindOf(kind); }

    EntityId mOwner = kNoEntity;

protected:
    f32 LinkCost(const ExpansionFrame &frame) const override;
};

/// Leads away from a threat, until it is mDistance away.
class FleeRoute : public PathRoute
{
public:
    bool IsKindOf(u32 kind) const override { return kind == 50 || PathRoute::IsKindOf(kind); }
    void ApplySettings(const RouteSettings &settings, BehaviourTask &owner) override;

    Vector3 mThreat;
    f32 mDistance = 20;

protected:
    f32 GetThreatDistance(u32 node) const;
    f32 Heuristic(u32 node) const override;
    f32 LinkCost(const ExpansionFrame &) const override { return 0; }
    bool IsGoal(u32 node) const override { return GetThreatDistance(node) > mDistance; }
    bool FinishPath() override { return FillPathLinks() && PrependStartPoint(); }
};

class TacticalFleeRoute : public FleeRoute
{
public:
    bool IsKindOf(u32 kind) const override { return kind == 51 || FleeRoute::IsKindOf(kind); }
    void ApplySettings(const RouteSettings &settings, BehaviourTask &owner) override;

    TacticalCosts mTactics;

protected:
    f32 LinkCost(const ExpansionFrame &frame) const override { return frame.GetLinkCost() + mTactics.GetCost(frame); }
};

class DirectedFleeRoute : public FleeRoute
{
public:
    bool IsKindOf(u32 kind) const override { return kind == 52 || FleeRoute::IsKindOf(kind); }
    void ApplySettings(const RouteSettings &settings, BehaviourTask &owner) override;
    bool IsRouteValid() const override { return FleeRoute::IsRouteValid() && !(mDirection == Vector3()); }

    Vector3 mDirection;

protected:
    f32 Heuristic(u32) const override { return 0; }
    f32 LinkCost(const ExpansionFrame &frame) const override { return GetTurnCost(frame, mThreat, mDirection); }
};

class AreaFleeRoute : public FleeRoute
{
public:
    bool IsKindOf(u32 kind) const override { return kind == 53 || FleeRoute::IsKindOf(kind); }
    void ApplySettings(const RouteSettings &settings, BehaviourTask &owner) override;
    bool IsRouteValid() const override { return FleeRoute::IsRouteValid() && mSquaredRadius > 0; }

    Vector3 mCentre;
    f32 mSquaredRadius = 400;

protected:
    bool IsInside(u32 node) const;
    bool RejectLink(const ExpansionFrame &frame) const override;
    bool IsGoal(u32 node) const override { return IsInside(node) && FleeRoute::IsGoal(node); }
};

/// Finds the two nodes that the owner's rule rates highest.
class BestSpotsRoute : public FloodRoute
{
public:
    explicit BestSpotsRoute(u32 kind) : mKind(kind) {}
    bool IsKindOf(u32 kind) const override { return kind == mKind || FloodRoute::IsKindOf(kind); }

    /// Returns 0 for unsuitable nodes.
    u32 (*mRate)(const BestSpotsRoute &route, u32 node) = nullptr;

    u32 mBestRatings[2] = {};
    u32 mBestNodes[2] = {kNoNavNode, kNoNavNode};

protected:
    bool VisitNode(const ExpansionFrame &frame) override;

private:
    u32 mKind;
};

/// Finds a position within reach. Derived routes look for the farthest one that can, or can't, be seen from the start.
class SpotRoute : public FloodRoute
{
public:
    bool IsKindOf(u32 kind) const override { return kind == 2003 || FloodRoute::IsKindOf(kind); }
    virtual bool HasResult() const { return true; }

    Vector3 mResult;
};

class FarthestSpotRoute : public SpotRoute
{
public:
    bool IsKindOf(u32 kind) const override { return kind == 2004 || SpotRoute::IsKindOf(kind); }
    void ApplySettings(const RouteSettings &settings, BehaviourTask &owner) override;
    bool HasResult() const override { return mResultNode != kNoNavNode; }

    bool mWantsVisible = true;
    u32 mResultNode = kNoNavNode;
    f32 mBestCost = 0;

protected:
    bool IsSeenAsWanted(u32 node) const;
    void Take(const ExpansionFrame &frame);
    bool VisitNode(const ExpansionFrame &frame) override;
};

class DirectedSpotRoute : public FarthestSpotRoute
{
public:
    bool IsKindOf(u32 kind) const override { return kind == 2005 || FarthestSpotRoute::IsKindOf(kind); }
    void ApplySettings(const RouteSettings &settings, BehaviourTask &owner) override;

    Vector3 mDirection;

protected:
    bool VisitNode(const ExpansionFrame &frame) override;
};

/// Finds the first node beyond a distance from the centre.
class DistanceRoute : public ExpansionRoute
{
public:
    bool IsKindOf(u32 kind) const override { return kind == 102 || ExpansionRoute::IsKindOf(kind); }
    void ApplySettings(const RouteSettings &settings, BehaviourTask &owner) override;
    bool IsRouteValid() const override { return ExpansionRoute::IsRouteValid() && mSquaredDistance > 0; }

    f32 mSquaredDistance = 400;
    u32 mResultNode = kNoNavNode;

protected:
    bool VisitNode(const ExpansionFrame &frame) override;
};

/// Smooths a path, so that it needn't pass through the centres of its nodes. With ShortCuts it first removes all points
/// that walking straight ahead can skip.
class SmoothingRoute : public NavigationRoute
{
public:
    explicit SmoothingRoute(RouteKind kind = RouteKind::Smoothing) : mKind(kind) {}
    bool IsKindOf(u32 kind) const override { return kind == 500 || kind == 510 || kind == u32(mKind); }
    void ApplySettings(const RouteSettings &settings, BehaviourTask &owner) override;
    bool IsRouteValid() const override { return mPath && !mPath->IsEmpty(); }
    RouteState StartRoute() override;
    RouteState StepRoute(u32 budget) override;

    NavPath *mPath = nullptr; // the owner's
    bool mJitters = false;    // so that agents with the same goal don't walk in one line

private:
    bool ShortcutPath();
    u32 FindFarthestClearPathPoint(u32 from) const;
    u32 FindPathPointAtDistance(u32 from, f32 minimum, f32 &distance) const;
    bool IsWayClear(const PathPoint &from, const PathPoint &to) const;
    bool SmoothPath();
    bool FixPathLinks();
    Vector3 GetWay(const Vector3 &from, const Vector3 &to, const Vector3 &corner, f32 &outLength) const;

    const RouteKind mKind;
};
}
