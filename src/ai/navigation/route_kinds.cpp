#include "ai/navigation/nav_store.h"
#include "ai/navigation/route_settings.h"
#include "ai/navigation/routes.h"
#include "core/memory/index_pool.h"

#include <algorithm>
#include <cmath>
#include <new>

namespace Kovra
{
static f32 GetSquaredDistance(const Vector3 &a, const Vector3 &b)
{
    const Vector3 way = a - b;
    return Dot3(way, way);
}

/// Squared distance from a place to the nearest point of the link.
static f32 GetSquaredLinkDistance(const ExpansionFrame &frame, const Vector3 &place)
{
    const Vector3 start = frame.GetNodePosition();
    const Vector3 way = frame.GetTargetPosition() - start;
    const f32 squared = Dot3(way, way);
    const f32 share = squared > 0 ? std::clamp(Dot3(place - start, way) / squared, 0.0f, 1.0f) : 0;
    return GetSquaredDistance(place, start + way * share);
}

static u16 FindNodeAt(const NodeParameter &place, const NavQueryFilter &filter, BehaviourTask &owner)
{
    Vector3 position;
    return EvaluatePosition(place, owner, position) ? FindNearestNavNode(position, filter) : kNoNavNode;
}

// Path to a node

bool NodeRoute::IsRouteValid() const
{
    const NavNode *goal = GetNavNode(mGoalNode);
    return PathRoute::IsRouteValid() && goal &&
           ((GetFilter().mLinkMask & NavLinkJump) || goal->mZone == GetNavNode(mStartNode)->mZone);
}

f32 NodeRoute::Heuristic(u32 node) const
{
    return Length3(GetNavNode(node)->mPosition - mGoal);
}

void TacticalCosts::Apply(const TacticalSettings &settings, const NavQueryFilter &filter, BehaviourTask &owner)
{
    mSightWeight = settings.mSightWeight;
    mWantsVisible = settings.mWantsVisible;
    mReferenceNode = settings.mTestsSight ? FindNodeAt(settings.mReference, filter, owner) : kNoNavNode;
    mTestsSight = mReferenceNode != kNoNavNode;
    mTestsClearance = settings.mTestsClearance;
    mClearanceWeight = settings.mClearanceWeight;
    mPreferredClearance = settings.mPreferredClearance;
    f32 radius = 0;
    EvaluateFloat(settings.mAvoidRadius, owner, radius);
    EvaluatePosition(settings.mAvoidPosition, owner, mAvoidPosition);
    mAvoidWeight = settings.mAvoidWeight;
    mAvoidSquaredRadius = radius * radius;
    mAvoids = settings.mAvoids && radius != 0 && !(mAvoidPosition == Vector3());
}

f32 TacticalCosts::GetCost(const ExpansionFrame &frame) const
{
    constexpr f32 kWideClearance = 30;
    const u16 target = static_cast<u16>(frame.mTarget);
    f32 factor = 0;
    if (mTestsSight && IsNavSightBlocked(target, mReferenceNode) == mWantsVisible)
    {
        factor += mSightWeight;
    }
    if (mTestsClearance)
    {
        f32 least = 255;
        for (u32 octant = 0; octant < 8; ++octant)
        {
            least = std::min(least, GetNavClearanceInOctant(target, octant));
        }
        factor += mClearanceWeight * std::min(std::fabs(mPreferredClearance - least) / kWideClearance, 1.0f);
    }
    if (mAvoids)
    {
        factor += mAvoidWeight * std::max(mAvoidSquaredRadius - GetSquaredLinkDistance(frame, mAvoidPosition), 0.0f);
    }
    return factor * frame.GetLinkCost();
}

void TacticalRoute::ApplySettings(const RouteSettings &settings, BehaviourTask &owner)
{
    if (settings.IsKindOf(RouteSettingsKind::Tactical))
    {
        mTactics.Apply(static_cast<const TacticalRouteSettings &>(settings).mTactics, GetFilter(), owner);
    }
}

void RingRoute::ApplySettings(const RouteSettings &settings, BehaviourTask &owner)
{
    if (settings.IsKindOf(RouteSettingsKind::Ring))
    {
        const auto &ring = static_cast<const RingRouteSettings &>(settings);
        EvaluatePosition(ring.mCentre, owner, mCentre);
        mSquaredRadius = ring.mRadius * ring.mRadius;
        mInsideWeight = ring.mInsideWeight;
        mOutsideWeight = ring.mOutsideWeight;
    }
}

f32 RingRoute::LinkCost(const ExpansionFrame &frame) const
{
    const f32 squared = GetSquaredLinkDistance(frame, mCentre);
    const f32 weight = mSquaredRadius < squared ? mOutsideWeight : mInsideWeight;
    return frame.GetLinkCost() * (1 + std::fabs((mSquaredRadius - squared) / mSquaredRadius) * weight);
}

void UnseenRoute::ApplySettings(const RouteSettings &settings, BehaviourTask &owner)
{
    if (settings.IsKindOf(RouteSettingsKind::Unseen))
    {
        mWatchedNode = FindNodeAt(static_cast<const UnseenRouteSettings &>(settings).mWatched, GetFilter(), owner);
    }
}

f32 UnseenRoute::LinkCost(const ExpansionFrame &frame) const
{
    const NavNode *watched = GetNavNode(mWatchedNode);
    if (!watched || GetNavGraph().mSight.IsEmpty())
    {
        return frame.GetLinkCost();
    }
    const u16 target = static_cast<u16>(frame.mTarget);
    const Vector3 way = watched->mPosition - frame.GetTargetPosition();
    const u32 octant = NavOctantOfDirection(way);
    const f32 open = (GetNavSightInOctant(target, octant) + GetNavClearanceInOctant(target, octant)) * 0.05f;
    const f32 excess = open - Length3(way);
    return frame.GetLinkCost() * (excess > 0 ? excess * excess : 1);
}

f32 ClaimRoute::LinkCost(const ExpansionFrame &frame) const
{
    return frame.GetLinkCost() + GetNavNodeClaimCost(static_cast<u16>(frame.mTarget), mOwner);
}

// Escape from a threat

void FleeRoute::ApplySettings(const RouteSettings &settings, BehaviourTask &owner)
{
    if (settings.IsKindOf(RouteSettingsKind::Flee))
    {
        const auto &flee = static_cast<const FleeRouteSettings &>(settings);
        EvaluatePosition(flee.mThreat, owner, mThreat);
        mDistance = flee.mDistance;
    }
}

f32 FleeRoute::GetThreatDistance(u32 node) const
{
    return Length3(GetNavNode(node)->mPosition - mThreat);
}

f32 FleeRoute::Heuristic(u32 node) const
{
    return std::max(mDistance - GetThreatDistance(node), 0.0f);
}

void TacticalFleeRoute::ApplySettings(const RouteSettings &settings, BehaviourTask &owner)
{
    FleeRoute::ApplySettings(settings, owner);
    if (settings.IsKindOf(RouteSettingsKind::TacticalFlee))
    {
        mTactics.Apply(static_cast<const FleeRouteSettings &>(settings).mTactics, GetFilter(), owner);
    }
}

void DirectedFleeRoute::ApplySettings(const RouteSettings &settings, BehaviourTask &owner)
{
    FleeRoute::ApplySettings(settings, owner);
    if (settings.IsKindOf(RouteSettingsKind::FleeAlong))
    {
        EvaluateVector(static_cast<const FleeRouteSettings &>(settings).mDirection, owner, mDirection);
    }
}

void AreaFleeRoute::ApplySettings(const RouteSettings &settings, BehaviourTask &owner)
{
    FleeRoute::ApplySettings(settings, owner);
    if (settings.IsKindOf(RouteSettingsKind::FleeWithin))
    {
        const auto &flee = static_cast<const FleeRouteSettings &>(settings);
        EvaluatePosition(flee.mAreaCentre, owner, mCentre);
        mSquaredRadius = flee.mAreaRadius * flee.mAreaRadius;
    }
}

bool AreaFleeRoute::IsInside(u32 node) const
{
    return GetSquaredDistance(GetNavNode(node)->mPosition, mCentre) <= mSquaredRadius;
}

bool AreaFleeRoute::RejectLink(const ExpansionFrame &frame) const
{
    return FleeRoute::RejectLink(frame) || !IsInside(frame.mTarget);
}

// Best places

bool BestSpotsRoute::VisitNode(const ExpansionFrame &frame)
{
    const u32 rating = mRate ? mRate(*this, frame.mNode) : 0;
    if (rating > mBestRatings[0])
    {
        mBestRatings[1] = mBestRatings[0];
        mBestNodes[1] = mBestNodes[0];
        mBestRatings[0] = rating;
        mBestNodes[0] = frame.mNode;
    }
    else if (rating > mBestRatings[1])
    {
        mBestRatings[1] = rating;
        mBestNodes[1] = frame.mNode;
    }
    return false;
}

void FarthestSpotRoute::ApplySettings(const RouteSettings &settings, BehaviourTask &owner)
{
    SpotRoute::ApplySettings(settings, owner);
    if (settings.IsKindOf(RouteSettingsKind::Spot))
    {
        mWantsVisible = static_cast<const ReachRouteSettings &>(settings).mWantsVisible;
    }
}

bool FarthestSpotRoute::IsSeenAsWanted(u32 node) const
{
    return IsNavSightBlocked(static_cast<u16>(node), static_cast<u16>(mStartNode)) != mWantsVisible;
}

void FarthestSpotRoute::Take(const ExpansionFrame &frame)
{
    mBestCost = frame.mCost;
    mResultNode = frame.mNode;
    mResult = frame.GetNodePosition();
}

bool FarthestSpotRoute::VisitNode(const ExpansionFrame &frame)
{
    if (frame.mCost > mBestCost && IsSeenAsWanted(frame.mNode))
    {
        Take(frame);
    }
    return false;
}

void DirectedSpotRoute::ApplySettings(const RouteSettings &settings, BehaviourTask &owner)
{
    FarthestSpotRoute::ApplySettings(settings, owner);
    if (settings.IsKindOf(RouteSettingsKind::SpotAlong))
    {
        const auto &spot = static_cast<const ReachRouteSettings &>(settings);
        Vector3 from, to;
        const bool isGiven = EvaluatePosition(spot.mFrom, owner, from) && EvaluatePosition(spot.mTo, owner, to);
        mDirection = isGiven ? Normalised(to - from) : Vector3();
    }
}

bool DirectedSpotRoute::VisitNode(const ExpansionFrame &frame)
{
    if (mDirection == Vector3())
    {
        return FarthestSpotRoute::VisitNode(frame);
    }
    const Vector3 way = frame.GetNodePosition() - GetNavNode(mStartNode)->mPosition;
    const f32 along = Dot3(mDirection, Normalised(way)) * frame.mCost;
    if (along > mBestCost && IsSeenAsWanted(frame.mNode))
    {
        Take(frame);
        mBestCost = along;
    }
    return false;
}

void DistanceRoute::ApplySettings(const RouteSettings &settings, BehaviourTask &owner)
{
    ExpansionRoute::ApplySettings(settings, owner);
    if (settings.IsKindOf(RouteSettingsKind::ReachDistance))
    {
        const f32 distance = static_cast<const ReachRouteSettings &>(settings).mDistance;
        mSquaredDistance = distance * distance;
    }
}

bool DistanceRoute::VisitNode(const ExpansionFrame &frame)
{
    if (GetSquaredDistance(frame.GetNodePosition(), mCentre) <= mSquaredDistance)
    {
        return false;
    }
    mResultNode = frame.mNode;
    return true;
}

// Registration

template <class Route>
static NavigationRoute *Make()
{
    return new (std::nothrow) Route;
}

template <class Route, auto kArgument>
static NavigationRoute *MakeWith()
{
    return new (std::nothrow) Route(kArgument);
}

static constexpr struct
{
    RouteKind mKind;
    NavigationRoute *(*mMake)();
} kKinds[] = {
    {RouteKind::ToNode, Make<NodeRoute>},
    {RouteKind::Tactical, Make<TacticalRoute>},
    {RouteKind::AlongRing, Make<RingRoute>},
    {RouteKind::Flee, Make<FleeRoute>},
    {RouteKind::TacticalFlee, Make<TacticalFleeRoute>},
    {RouteKind::FleeAlong, Make<DirectedFleeRoute>},
    {RouteKind::FleeWithin, Make<AreaFleeRoute>},
    {RouteKind::Reach, Make<FloodRoute>},
    {RouteKind::ReachAlong, Make<ExpansionRoute>},
    {RouteKind::ReachDistance, Make<DistanceRoute>},
    {RouteKind::Smoothing, Make<SmoothingRoute>},
    {RouteKind::ShortCuts, MakeWith<SmoothingRoute, RouteKind::ShortCuts>},
    {RouteKind::GameSmoothing, MakeWith<SmoothingRoute, RouteKind::GameSmoothing>},
    {RouteKind::BestSpots, MakeWith<BestSpotsRoute, 2000u>},
    {RouteKind::Unseen, Make<UnseenRoute>},
    {RouteKind::BestPairSpots, MakeWith<BestSpotsRoute, 2002u>},
    {RouteKind::ReachSpot, Make<SpotRoute>},
    {RouteKind::FarthestSpot, Make<FarthestSpotRoute>},
    {RouteKind::SpotAlong, Make<DirectedSpotRoute>},
    {RouteKind::AroundClaims, Make<ClaimRoute>},
};

NavigationRoute *CreateRoute(RouteKind kind)
{
    for (const auto &row : kKinds)
    {
        if (row.mKind == kind)
        {
            return row.mMake();
        }
    }
    return nullptr;
}
}
