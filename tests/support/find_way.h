/*
 * Finds a path in two passes over one shared NavPath: a route between the nodes nearest to both
 * ends, then smoothing. The positions are copied out before the route is released.
 */
#pragma once

#include "ai/navigation/routes.h"

#include <vector>

namespace Kovra
{
/// Returns a walkable path, or an empty one if there is none.
inline std::vector<Vector3> FindWay(const Vector3 &from, const Vector3 &to, const NavQueryFilter &walks)
{
    NavPath path;
    NavigationRoute *route = CreateRoute(RouteKind::ToNode);
    // The cast relies on CreateRoute() returning a PathRoute for this kind.
    auto &way = static_cast<PathRoute &>(*route);
    way.SetFilter(walks);
    way.mPath = &path;
    way.mStart = from;
    way.mGoal = to;
    way.mStartNode = FindNearestNavNode(from, walks);
    way.mGoalNode = FindNearestNavNode(to, walks);
    std::vector<Vector3> result;
    if (route->IsRouteValid() && route->RunRoute() == RouteState::Done)
    {
        SmoothingRoute smoothing;
        smoothing.SetFilter(walks);
        smoothing.mPath = &path;
        smoothing.RunRoute();
        // Skips the first entry, so a path of four entries gives three positions.
        for (u32 i = 1; i < path.GetCount(); ++i)
        {
            result.push_back(path[i].mPosition);
        }
    }
    ReleaseRoute(route);
    return result;
}

inline std::vector<Vector3> FindWay(const Vector3 &from, const Vector3 &to)
{
    NavQueryFilter walks;
    walks.mLinkMask = 0xffff;
    return FindWay(from, to, walks);
}
}
