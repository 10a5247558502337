#pragma once

// Pathfinding for agents on the level's navigation graph (nav_graph.h).
//
//     NavigationRoute *route = CreateRoute(RouteKind::ToNode);
//     PathRoute &way = ...; set start, goal and path (route_search.h)
//     if (SubmitRoute(*route) == RouteState::Running) ...  // UpdateNavigation goes on with it, frame by frame
//     ReleaseRoute(route);
//
// StartNavigation registers the reader of the graph. Main thread.

#include "ai/navigation/nav_filter.h"
#include "ai/navigation/nav_path.h"

namespace Kovra
{
class BehaviourTask;
class RouteSettings;

/// Stored numbers.
enum class RouteKind : u32
{
    ToNode = 10,
    Tactical = 11,
    AlongRing = 12,
    Flee = 50,
    TacticalFlee = 51,
    FleeAlong = 52,
    FleeWithin = 53,
    Reach = 100,
    ReachAlong = 101,
    ReachDistance = 102,
    Smoothing = 510,
    ShortCuts = 511,
    GameSmoothing = 1000,
    BestSpots = 2000,
    Unseen = 2001,
    BestPairSpots = 2002,
    ReachSpot = 2003,
    FarthestSpot = 2004,
    SpotAlong = 2005,
    AroundClaims = 2006,
};

enum class RouteState : i32
{
    Failed = 0,
    Done = 1, // or not begun
    Running = 2,
};

class NavigationRoute
{
public:
    NavigationRoute();
    virtual ~NavigationRoute();
    NavigationRoute(const NavigationRoute &) = delete;
    NavigationRoute &operator=(const NavigationRoute &) = delete;

    virtual bool IsKindOf(u32 kind) const = 0;
    /// Applies the settings that it knows. Parameters without a value leave things as they are.
    virtual void ApplySettings(const RouteSettings &, BehaviourTask &) {}
    virtual bool IsRouteValid() const = 0;

    virtual RouteState StartRoute() = 0;
    /// budget: nodes, at least one.
    virtual RouteState StepRoute(u32 budget) = 0;
    virtual void CancelRoute() { mState = RouteState::Done; }
    /// Returns true if what it has found so far may be wrong now that these nodes have changed.
    virtual bool IsRouteInvalidated(Span<const u16>) const { return false; }

    /// Runs it to its end at once.
    RouteState RunRoute();
    RouteState GetState() const { return mState; }

    const NavQueryFilter &GetFilter() const { return *mFilter; }
    /// Stores a copy.
    void SetFilter(const NavQueryFilter &filter);

protected:
    RouteState mState = RouteState::Done;

private:
    NavQueryFilter *mFilter;
};

/// Returns null if the kind doesn't exist, or if out of memory.
NavigationRoute *CreateRoute(RouteKind kind);
/// Deletes the route, also while it runs. Accepts null.
void ReleaseRoute(NavigationRoute *route);

/// Starts the route and does the first steps at once; UpdateNavigation continues it. isTracked: the route restarts when
/// links that it has seen change. Fails if it is already running.
RouteState SubmitRoute(NavigationRoute &route, bool isTracked = true);
void RemoveRouteJob(NavigationRoute &route);
/// Returns how many routes still run.
u32 GetWaitingRouteCount();

/// Call once a frame, before any AI thinks. Takes less than a millisecond, however many routes wait.
void UpdateNavigation();

/// The uses of links: bits of NavLink::mTypes.
enum NavLinkType : u16
{
    NavLinkBlocked = 0x1,
    NavLinkFall = 0x2,
    NavLinkLongFall = 0x4,
    NavLinkRestrictive = 0x8,
    NavLinkJump = 0x10,
    NavLinkNoHuman = 0x100,
    NavLinkMove = 0x200, // a context-sensitive one
    NavLinkSniperJump = 0x800,
    NavLinkVault = 0x1000,

    NavLinkCrossed = NavLinkLongFall | NavLinkSniperJump | NavLinkVault, // crossed by a move, not by walking
};

// Agents who are about to use a node; others then prefer to go elsewhere.
void ClaimNavNode(u16 node, EntityId entity);
void ReleaseNavNodeClaim(u16 node, EntityId entity);
/// Returns 0.5 for each other claimant.
f32 GetNavNodeClaimCost(u16 node, EntityId asker);
void ClearNavNodeClaims();

/// Start-up.
void StartNavigation();
/// Call when a level is removed, after everything that has routes.
void ResetNavigation();
/// Shut-down.
void StopNavigation();
}
