#include "ai/tasks/detour.h"

#include "ai/navigation/nav_filter.h"
#include "ai/tasks/follow_path.h"
#include "core/maths/matrix.h"
#include "physics/collision/sweep.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr f32 kLookAhead = 5; // metres
static constexpr f32 kRoom = 0.1f;   // metres between the agent and the body

namespace
{
/// Where a path runs into a body.
struct Crossing
{
    const NearbyBody *mBody = nullptr;
    u32 mNext = 0; // index of the path point behind it
    Vector3 mWay;  // direction of the path there, a level unit vector
    f32 mBeside = 0;
    f32 mDistance = kLookAhead;
};
}

static Vector3 Level(const Vector3 &way)
{
    return {way.x, 0, way.z};
}

/// Half of the body's longer side, as seen from above.
static f32 GetBodyRadius(const NearbyBody &body)
{
    const Bounds bounds = GetOrientedBoxBounds(body.mBox);
    return std::max(bounds.x.mMax - bounds.x.mMin, bounds.z.mMax - bounds.z.mMin) / 2;
}

static bool GoesTheSameWay(const NearbyBody &body, const Vector3 &way)
{
    constexpr f32 kWalking = 0.5f, kAlike = 0.707f; // metres a second, cosine
    const f32 speed = Length3(body.mVelocity);
    return speed > kWalking && Dot3(body.mVelocity, way) > speed * kAlike;
}

static bool IsOnLevel(const NearbyBody &body, const Vector3 &ground)
{
    constexpr f32 kAgentHeight = 1.6f, kStep = 0.3f; // metres
    const Bounds bounds = GetOrientedBoxBounds(body.mBox);
    return bounds.y.mMin < ground.y - kStep && bounds.y.mMax > ground.y - kAgentHeight;
}

/// Finds the nearest body on this stretch of path, if it is nearer than `best`.
static void FindCrossing(const Vector3 &from, const Vector3 &to, u32 next, f32 walked, f32 agentRadius,
                         Span<const NearbyBody> bodies, Crossing &best)
{
    constexpr f32 kLargest = 0.8f; // metres: larger bodies, such as a gate's wing, block links instead
    Vector3 way = Level(to - from);
    const f32 length = NormaliseVector3(way);
    const Vector3 side = Cross3(way, kWorldUp);
    for (const NearbyBody &body : bodies)
    {
        const Vector3 place = Level(body.mBox.mCentre - from);
        const f32 along = Dot3(place, way), beside = Dot3(place, side);
        const f32 radius = GetBodyRadius(body), reach = radius + agentRadius;
        const bool isCrossed = along > 0 && along < length + reach && std::fabs(beside) < reach;
        if (isCrossed && radius < kLargest && walked + along < best.mDistance && IsOnLevel(body, from) &&
            !GoesTheSameWay(body, way))
        {
            best = {&body, next, way, beside, walked + along};
        }
    }
}

static bool IsFree(const Vector3 &from, const Vector3 &place, const NearbyBody &obstacle, f32 agentRadius,
                   Span<const NearbyBody> bodies, NavQueryFilter &filter)
{
    constexpr f32 kOffGraph = 0.3f, kChest = 1; // metres
    Vector3 ground = place;
    if (!ClampToNavNode(ground, filter) || Length3(Level(ground - place)) > kOffGraph)
    {
        return false;
    }
    for (const NearbyBody &other : bodies)
    {
        if (other.mEntity != obstacle.mEntity && IsOnLevel(other, place) &&
            Length3(Level(other.mBox.mCentre - place)) < GetBodyRadius(other) + agentRadius)
        {
            return false;
        }
    }
    SweepQuery query{.mStart = from + kWorldUp * kChest, .mDelta = place - from};
    query.mShape = MakeUniformOrientedBox(agentRadius * 0.7f);
    query.mShapeKind = BodyShapeKind::Sphere;
    return !SweepPhysicsWorld(query).HitSomething();
}

void PathDetour::Undo(NavPath &path, u32 &waypoint, const Vector3 &agent)
{
    u32 first = 0;
    while (first < path.GetCount() && !path[first].mIsDetour)
    {
        ++first;
    }
    const bool isAhead = first < path.GetCount() && waypoint <= first + 1;
    while (first < path.GetCount() && path[first].mIsDetour)
    {
        path.RemoveArrayElements(first);
        waypoint -= waypoint > first;
    }
    for (u32 i = 0; isAhead && i < mReplaced.GetCount() && path.ReserveArray(path.GetCount() + 1); ++i)
    {
        path.InsertArrayElement(first + i, mReplaced[i]);
    }
    if (isAhead && !mReplaced.IsEmpty())
    {
        waypoint = ProjectOnPath(path, waypoint, agent).mNext; // it may have passed some of them beside the body
    }
    mReplaced.TruncateArray(0);
}

void PathDetour::Update(NavPath &path, u32 &waypoint, const Vector3 &agent, Span<const NearbyBody> bodies,
                        NavQueryFilter &filter)
{
    Undo(path, waypoint, agent);
    if (path.IsEmpty())
    {
        return;
    }
    waypoint = std::min(waypoint, path.GetCount() - 1);
    Crossing crossing;
    Vector3 from = agent;
    f32 walked = 0;
    for (u32 i = waypoint; i < path.GetCount() && walked < crossing.mDistance; ++i)
    {
        FindCrossing(from, path[i].mPosition, i, walked, filter.mAgentRadius, bodies, crossing);
        walked += Length3(path[i].mPosition - from);
        from = path[i].mPosition;
    }
    const NearbyBody *body = crossing.mBody;
    const Vector3 goal = path[path.GetCount() - 1].mPosition;
    const f32 reach = body ? GetBodyRadius(*body) + filter.mAgentRadius + kRoom : 0;
    if (!body || Length3(Level(body->mBox.mCentre - goal)) < 2 * reach)
    {
        mObstacle = kNoEntity; // the body may stand on the goal
        return;
    }
    mSide = body->mEntity == mObstacle ? mSide : crossing.mBeside > 0 ? -1.0f : 1.0f;
    mObstacle = body->mEntity;
    const f32 height = path[crossing.mNext].mPosition.y;
    const Vector3 middle{body->mBox.mCentre.x, height, body->mBox.mCentre.z};
    for (u32 attempt = 0; attempt < 2; ++attempt, mSide = -mSide)
    {
        const Vector3 beside = middle + Cross3(crossing.mWay, kWorldUp) * (mSide * reach);
        if (!IsFree(agent, beside, *body, filter.mAgentRadius, bodies, filter))
        {
            continue;
        }
        const auto isCovered = [&](const PathPoint &point)
        { return point.mLink == PathPoint::kNoLink && Length3(point.mPosition - middle) < reach; };
        const Vector3 along = crossing.mWay * (reach / 2);
        const PathPoint points[] = {{.mPosition = beside - along, .mIsDetour = true},
                                    {.mPosition = beside + along, .mIsDetour = true}};
        if (!path.ReserveArray(path.GetCount() + 2))
        {
            break;
        }
        u32 first = crossing.mNext, end = crossing.mNext;
        while (first > waypoint && isCovered(path[first - 1]))
        {
            --first;
        }
        while (isCovered(path[end])) // never true of the goal
        {
            ++end;
        }
        for (u32 i = first; i < end; ++i)
        {
            mReplaced.GrowAndAppend(path[i]);
        }
        path.RemoveArrayElements(first, end - first);
        path.InsertArrayElement(first, points[1]);
        path.InsertArrayElement(first, points[0]);
        return;
    }
    mObstacle = kNoEntity;
}
}
