#include "ai/navigation/navigation.h"

#include "ai/navigation/nav_store.h"
#include "ai/navigation/route_search.h"
#include "core/time/clock.h"
#include "core/time/frame_timer.h"
#include "resources/chunks/chunk_file.h"

#include <algorithm>

namespace Kovra
{
namespace
{
constexpr f32 kSecondsPerFrame = 1 / 1200.0f; // per queue
constexpr u32 kFirstExpansions = 20;
constexpr f32 kFastestExpansion = 1e-7f; // seconds

/// A search that is spread over several frames.
struct RouteJob
{
    NavigationRoute *mRoute;
    u32 mSteps; // nodes expanded so far
    f32 mTime;  // seconds spent on them
};

struct NodeClaim
{
    u16 mNode;
    EntityId mEntity;
};
}

static DynamicArray<RouteJob> sTrackedJobs; // restarted when the graph changes under them
static DynamicArray<RouteJob> sJobs;
static DynamicArray<NodeClaim> sClaims; // sorted by node

static f32 GetFrameElapsed()
{
    return std::min(f32(GetElapsedTicks()) / f32(kTicksPerSecond), 0.2f);
}

NavigationRoute::NavigationRoute() : mFilter(NavQueryFilter().Clone()) {}

NavigationRoute::~NavigationRoute()
{
    delete mFilter;
}

void NavigationRoute::SetFilter(const NavQueryFilter &filter)
{
    if (NavQueryFilter *copy = filter.Clone())
    {
        delete std::exchange(mFilter, copy);
    }
}

RouteState NavigationRoute::RunRoute()
{
    return StartRoute() == RouteState::Running ? StepRoute(~0u) : mState;
}

static RouteJob *FindJob(DynamicArray<RouteJob> &jobs, const NavigationRoute &route)
{
    const auto job =
        std::find_if(jobs.begin(), jobs.end(), [&](const RouteJob &other) { return other.mRoute == &route; });
    return job != jobs.end() ? job : nullptr;
}

static void RemoveJob(DynamicArray<RouteJob> &jobs, const NavigationRoute &route)
{
    if (const RouteJob *job = FindJob(jobs, route))
    {
        jobs.RemoveArrayElements(static_cast<u32>(job - jobs.GetData()));
    }
}

RouteState SubmitRoute(NavigationRoute &route, bool isTracked)
{
    DynamicArray<RouteJob> &jobs = isTracked ? sTrackedJobs : sJobs;
    if (FindJob(jobs, route))
    {
        return RouteState::Failed;
    }
    if (route.StartRoute() != RouteState::Running)
    {
        return route.GetState();
    }
    const f32 start = GetFrameElapsed();
    if (route.StepRoute(kFirstExpansions) == RouteState::Running &&
        !jobs.GrowAndAppend({&route, kFirstExpansions, GetFrameElapsed() - start}))
    {
        return route.StepRoute(~0u);
    }
    return route.GetState();
}

void RemoveRouteJob(NavigationRoute &route)
{
    RemoveJob(sTrackedJobs, route);
    RemoveJob(sJobs, route);
}

u32 GetWaitingRouteCount()
{
    return sTrackedJobs.GetCount() + sJobs.GetCount();
}

void ReleaseRoute(NavigationRoute *route)
{
    if (route)
    {
        RemoveRouteJob(*route);
        delete route;
    }
}

/// Shares the time among the jobs. Time that a job doesn't use goes to the others.
static void RunJobs(DynamicArray<RouteJob> &jobs, Span<const u16> changedNodes)
{
    f32 budget = kSecondsPerFrame;
    u32 left = jobs.GetCount();
    for (u32 i = 0; i < jobs.GetCount() && budget > 0; --left)
    {
        const f32 start = GetFrameElapsed();
        const f32 slice = budget / f32(left);
        RouteJob &job = jobs[i];
        if (changedNodes.mCount > 0 && job.mRoute->IsRouteInvalidated(changedNodes))
        {
            job.mRoute->CancelRoute();
            job.mRoute->StartRoute();
        }
        if (job.mRoute->GetState() == RouteState::Running)
        {
            const f32 each = job.mSteps > 0 && job.mTime > 0 ? job.mTime / f32(job.mSteps) : kFastestExpansion;
            const f32 expansions = (slice - (GetFrameElapsed() - start)) / each;
            const u32 steps = static_cast<u32>(std::clamp(expansions, 1.0f, 1e6f));
            const f32 begin = GetFrameElapsed();
            job.mRoute->StepRoute(steps);
            job.mSteps += steps;
            job.mTime += GetFrameElapsed() - begin;
        }
        if (job.mRoute->GetState() == RouteState::Running)
        {
            ++i;
        }
        else
        {
            jobs.RemoveArrayElements(i);
        }
        budget -= GetFrameElapsed() - start;
    }
}

void UpdateNavigation()
{
    RunJobs(sTrackedJobs, TakeNavChanges());
    RunJobs(sJobs, {});
    FinishNavChanges();
}

// Claims

static NodeClaim *FindClaims(u16 node)
{
    return std::lower_bound(
        sClaims.begin(), sClaims.end(), node, [](const NodeClaim &claim, u16 value) { return claim.mNode < value; });
}

void ClaimNavNode(u16 node, EntityId entity)
{
    NodeClaim *claim = FindClaims(node);
    for (; claim != sClaims.end() && claim->mNode == node; ++claim)
    {
        if (claim->mEntity == entity)
        {
            return;
        }
    }
    const u32 place = static_cast<u32>(claim - sClaims.begin());
    if (sClaims.GetCount() < sClaims.GetCapacity() || sClaims.ReserveArray(sClaims.GetCount() * 2 + 16))
    {
        sClaims.InsertArrayElement(place, {node, entity});
    }
}

void ReleaseNavNodeClaim(u16 node, EntityId entity)
{
    for (NodeClaim *claim = FindClaims(node); claim != sClaims.end() && claim->mNode == node; ++claim)
    {
        if (claim->mEntity == entity)
        {
            sClaims.RemoveArrayElements(static_cast<u32>(claim - sClaims.begin()));
            return;
        }
    }
}

f32 GetNavNodeClaimCost(u16 node, EntityId asker)
{
    constexpr f32 kCostPerClaim = 0.5f;
    u32 others = 0;
    for (const NodeClaim *claim = FindClaims(node); claim != sClaims.end() && claim->mNode == node; ++claim)
    {
        others += claim->mEntity != asker;
    }
    return kCostPerClaim * f32(others);
}

void ClearNavNodeClaims()
{
    sClaims.ClearBuffer();
}

void StartNavigation()
{
    ResetNavigation();
    SetChunkReader(ChunkCode("NAV1"), ReadNavigationGraph);
}

void ResetNavigation()
{
    sTrackedJobs.ClearBuffer();
    sJobs.ClearBuffer();
    ClearNavNodeClaims();
    FreeSearchRecords();
    ResetNavGraph();
}

void StopNavigation()
{
    ResetNavigation();
}
}
