#include "ai/navigation/route_settings.h"
#include "ai/navigation/routes.h"
#include "core/maths/matrix.h"
#include "core/maths/quaternion.h"
#include "core/maths/random.h"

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
    if (mIsOfGame && settings.IsKindOf(RouteSettingsKind::Smoothing))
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
    return mState = SmoothPath() && FixPathLinks() ? RouteState::Done : RouteState::Failed;
}

/// Of length 1, or 0 when the points are one.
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

/// Where a node's circle is wide enough, the path enters it at its rim and leaves it there. Between two circles that
/// overlap one point is enough.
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
    bool hasSharedPoint = false; // with the circle before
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

/// Links only lead from one node's middle to the next.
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
