#include "ai/navigation/nav_store.h"
#include "ai/navigation/route_settings.h"
#include "ai/navigation/routes.h"
#include "core/maths/matrix.h"
#include "core/maths/quaternion.h"
#include "core/maths/random.h"
#include "physics/collision/navigation_rays.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace Kovra
{
const NavLink *GetPathLink(const PathPoint &point)
{
    const NavNode *node = GetNavNode(point.mNode);
    return node && point.mLink < node->mLinkCount ? &node->mLinks[point.mLink] : nullptr;
}

static bool IsNodeRefused(const PathPoint &point)
{
    const NavNode *node = GetNavNode(point.mNode);
    return node && (node->mFlags & NavNode::IsGuidance);
}

static bool IsLinkRefused(const PathPoint &point)
{
    const NavLink *link = GetPathLink(point);
    return link && (link->mTypes & (NavLinkRestrictive | NavLinkCrossed));
}

static f32 GetNodeRadius(const PathPoint &point)
{
    const NavNode *node = GetNavNode(point.mNode);
    return node ? node->GetRadius() : 0;
}

void SmoothingRoute::ApplySettings(const RouteSettings &settings, BehaviourTask &owner)
{
    if (mKind == RouteKind::GameSmoothing && settings.IsKindOf(RouteSettingsKind::Smoothing))
    {
        EvaluateBool(static_cast<const SmoothingRouteSettings &>(settings).mJitters, owner, mJitters);
    }
}

RouteState SmoothingRoute::StartRoute()
{
    return mState = IsRouteValid() ? RouteState::Running : RouteState::Failed;
}

RouteState SmoothingRoute::StepRoute(u32)
{
    const bool isShort = mKind != RouteKind::ShortCuts || ShortcutPath();
    return mState = isShort && SmoothPath() && FixPathLinks() ? RouteState::Done : RouteState::Failed;
}

// Short cuts

namespace
{
/// Part of a straight line that lies on one node.
struct Stretch
{
    f32 mEnter, mExit; // metres from its start
};
}

static bool IsAnyLinkBlocked(const NavNode &node)
{
    return std::any_of(
        node.mLinks, node.mLinks + node.mLinkCount, [](const NavLink &link) { return link.mTypes & NavLink::Blocked; });
}

/// True if nodes cover the line without a gap, on a floor that feet can follow: else it could lead against a ledge or
/// off the side of a stair. Closed gates lie between nodes, so nodes beside one don't count.
static bool IsNavSegmentClear(const Vector3 &from, const Vector3 &to, const NavQueryFilter &filter)
{
    constexpr u32 kMostStretches = 128;
    constexpr f32 kStep = 0.15f; // metres up or down; twice as much between two nodes
    Vector3 way = to - from;
    const f32 length = NormaliseVector3(way);
    Stretch stretches[kMostStretches];
    u32 count = 0;
    const auto test = [&](u32 index)
    {
        const NavNode &node = gNavNodes.mData[index];
        const Vector3 up = GetNavNodeDirection(node);
        CylinderHit hit;
        if (count < kMostStretches && filter.AcceptNode(node) && !IsAnyLinkBlocked(node) &&
            RayTestCylinder(from, way, {node.mPosition - up * kStep, up, node.GetRadius(), 2 * kStep}, hit))
        {
            stretches[count++] = {hit.mEnter, hit.mExit};
        }
    };
    RayWalkWorldTree(GetNavGraph().mTree, RaySetup4(from, way), length, test);
    std::sort(stretches, stretches + count, [](const Stretch &a, const Stretch &b) { return a.mEnter < b.mEnter; });
    f32 covered = 0;
    for (u32 i = 0; i < count && stretches[i].mEnter <= covered && covered < length; ++i)
    {
        covered = std::max(covered, stretches[i].mExit);
    }
    return count > 0 && covered >= length;
}

/// Tests the lines of both shoulders and of the middle. Headroom needs no test, as nodes only lie where there is
/// enough. Stairs always follow the graph, as the floor beside them may be nearly as high.
bool SmoothingRoute::IsWayClear(const PathPoint &from, const PathPoint &to) const
{
    constexpr f32 kSteepest = 0.1f;
    const Vector3 way = to.mPosition - from.mPosition;
    if (std::fabs(way.y) > kSteepest * Length3(way))
    {
        return false;
    }
    const Vector3 side = Normalised(Cross3(kWorldUp, way)) * (GetFilter().mAgentRadius / 2);
    return IsNavSegmentClear(from.mPosition + side, to.mPosition + side, GetFilter()) &&
           IsNavSegmentClear(from.mPosition - side, to.mPosition - side, GetFilter()) &&
           IsNavSegmentClear(from.mPosition, to.mPosition, GetFilter());
}

/// Finds the last point within `distance` metres of path, and sets `distance` to the length searched. Beyond `minimum`
/// it stops before anything that needs more than walking. Returns `from` if there is no such point.
u32 SmoothingRoute::FindPathPointAtDistance(u32 from, f32 minimum, f32 &distance) const
{
    const NavPath &path = *mPath;
    const f32 wanted = std::exchange(distance, 0.0f);
    u32 last = from;
    while (distance < wanted && last + 1 < path.GetCount())
    {
        distance += Length3(path[last + 1].mPosition - path[last].mPosition);
        if (distance >= minimum && (IsNodeRefused(path[last + 1]) || IsLinkRefused(path[last])))
        {
            break;
        }
        ++last;
    }
    return last;
}

u32 SmoothingRoute::FindFarthestClearPathPoint(u32 from) const
{
    constexpr f32 kStep = 5, kFarthest = 100; // metres
    u32 farthest = from;
    f32 reached = 0;
    for (f32 wanted = kStep; wanted < kFarthest; wanted = reached + kStep)
    {
        f32 distance = wanted;
        const u32 point = FindPathPointAtDistance(from, reached, distance);
        if (point <= farthest || !IsWayClear((*mPath)[from], (*mPath)[point]))
        {
            break;
        }
        farthest = point;
        reached = distance;
        if (reached < wanted)
        {
            break;
        }
    }
    return farthest;
}

/// Removes all points between two that are connected by a clear straight line.
bool SmoothingRoute::ShortcutPath()
{
    NavPath &path = *mPath;
    u32 count = 1;
    for (u32 i = 0; i + 1 < path.GetCount();)
    {
        const u32 next = std::max(FindFarthestClearPathPoint(i), i + 1);
        if (next > i + 1)
        {
            path[count - 1].mLink = PathPoint::kNoLink;
        }
        path[count++] = path[next];
        i = next;
    }
    path.TruncateArray(count);
    return true;
}

/// Returns a unit vector, or 0 if the points coincide.
Vector3 SmoothingRoute::GetWay(const Vector3 &from, const Vector3 &to, const Vector3 &corner, f32 &outLength) const
{
    constexpr f32 kLongEnough = 2.5f;
    constexpr f32 kFarFromEnd = 5;
    constexpr f32 kMostTurn = 0.35f;
    const Vector3 way = to - from;
    outLength = Length3(way);
    const Vector3 direction = outLength > 0 ? way / outLength : Vector3();
    const Vector3 toEnd = (*mPath)[mPath->GetCount() - 1].mPosition - corner;
    if (!mJitters || outLength <= kLongEnough || Dot3(toEnd, toEnd) <= kFarFromEnd * kFarFromEnd)
    {
        return direction;
    }
    const Vector3 down = ToWorld(MatrixFromDirection(direction), {0, 1, 0});
    return RotateVector3ByQuaternion(QuaternionFromAxisAngle(down, RandomFloatInRange(-kMostTurn, kMostTurn)),
                                     direction);
}

/// The path enters and leaves each node's circle at its rim if the circle is wide enough. Two overlapping circles share
/// one point.
bool SmoothingRoute::SmoothPath()
{
    const NavPath &path = *mPath;
    if (path.GetCount() < 3)
    {
        return true;
    }
    NavPath smooth;
    if (!smooth.ReserveArray(path.GetCount() * 3))
    {
        return false;
    }
    smooth.AppendToArray(path[0]);
    const f32 agent = GetFilter().mAgentRadius;
    bool hasSharedPoint = false; // with the previous circle
    for (u32 i = 1; i < path.GetCount(); ++i)
    {
        const PathPoint &point = path[i];
        const f32 room = GetNodeRadius(point) - agent;
        const bool isSmall = room <= 0;
        const bool isRefused = IsNodeRefused(point);

        bool isEntered = hasSharedPoint;
        f32 length = 0;
        if (!isRefused && !IsLinkRefused(path[i - 1]) && !hasSharedPoint)
        {
            const Vector3 before = smooth[smooth.GetCount() - 1].mPosition;
            const Vector3 way = GetWay(before, point.mPosition, point.mPosition, length);
            isEntered = length == 0 || !isSmall;
            if (length > 0 && !isSmall && length >= room)
            {
                smooth.AppendToArray({.mPosition = point.mPosition - way * room, .mNode = point.mNode});
            }
        }
        hasSharedPoint = false;

        bool isLeft = false;
        PathPoint exit = {.mNode = kNoNavNode};
        bool hasExit = false;
        if (i + 1 < path.GetCount() && !isRefused && !IsLinkRefused(point))
        {
            const PathPoint &next = path[i + 1];
            const Vector3 way = GetWay(point.mPosition, next.mPosition, point.mPosition, length);
            isLeft = length == 0 || !isSmall;
            if (length > 0 && !isSmall && room <= length)
            {
                hasSharedPoint = next.mIsNode && GetNodeRadius(next) - agent + room >= length;
                hasExit = true;
                exit.mNode = hasSharedPoint ? next.mNode : point.mNode;
                exit.mPosition = point.mPosition + way * (hasSharedPoint ? length / 2 : room);
            }
        }
        if (!isEntered || !isLeft)
        {
            smooth.AppendToArray(point);
        }
        if (hasExit)
        {
            smooth.AppendToArray(exit);
        }
    }
    *mPath = std::move(smooth);
    return true;
}

/// Removes links from points that no longer lead from one node's middle to the next.
bool SmoothingRoute::FixPathLinks()
{
    NavPath &path = *mPath;
    for (u32 i = 0; i + 1 < path.GetCount(); ++i)
    {
        PathPoint &point = path[i];
        const NavLink *link = GetPathLink(point);
        if (!link || !point.mIsNode || !path[i + 1].mIsNode || link->mTarget != path[i + 1].mNode)
        {
            point.mLink = PathPoint::kNoLink;
        }
    }
    return true;
}
}
