#include "ai/tasks/follow_path.h"

#include "ai/behaviour/node_types.h"
#include "ai/behaviour/nodes/route_settings_decorator.h"
#include "ai/control/ai_controller.h"
#include "ai/navigation/nav_store.h"
#include "ai/navigation/routes.h"
#include "ai/tasks/game_support.h"
#include "ai/tasks/link_mover.h"
#include "core/maths/heading_smoother.h"
#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/moves/framework/game_move.h"
#include "game/moves/framework/move_requests.h"
#include "physics/collision/ray_cast.h"
#include "physics/physics_component.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace Kovra
{
static constexpr HostRequest kWalk = {.mKind = 1};
static constexpr f32 kPlayersRoom = 1.5f; // metres kept from players: the agent must not pass through them
static constexpr f32 kInTheWay = 1.3f;    // metres to others who hold the agent up

// Positions on a path

PathPlace ProjectOnPath(const NavPath &path, u32 first, const Vector3 &point, f32 walkOn)
{
    constexpr f32 kFarEnough = 5; // metres beyond the best point: a winding path may come near again later
    if (path.IsEmpty())
    {
        return {point, 0};
    }
    first = std::min(first, path.GetCount() - 1);
    PathPlace best = {path[first].mPosition, first};
    f32 least = 1e30f, walked = 0;
    for (u32 i = first > 0 ? first - 1 : 0; i + 1 < path.GetCount() && walked < kFarEnough; ++i)
    {
        const Vector3 start = path[i].mPosition, way = path[i + 1].mPosition - start;
        const f32 squared = Dot3(way, way);
        const f32 share = squared > 0 ? std::clamp(Dot3(point - start, way) / squared, 0.0f, 1.0f) : 0;
        const Vector3 place = start + way * share;
        const f32 distance = Dot3(point - place, point - place);
        if (distance <= least)
        {
            least = distance;
            best = {place, i + 1};
            walked = 0;
        }
        else
        {
            walked += std::sqrt(squared);
        }
    }
    while (best.mNext < path.GetCount())
    {
        const Vector3 way = path[best.mNext].mPosition - best.mPosition;
        const f32 length = Length3(way);
        if (length > walkOn)
        {
            best.mPosition += way * (walkOn / length);
            break;
        }
        walkOn -= length;
        best.mPosition = path[best.mNext].mPosition;
        if (best.mNext + 1 == path.GetCount())
        {
            break;
        }
        ++best.mNext;
    }
    return best;
}

f32 GetPathLengthFrom(const NavPath &path, const PathPlace &place)
{
    f32 length = place.mNext < path.GetCount() ? Length3(path[place.mNext].mPosition - place.mPosition) : 0;
    for (u32 i = place.mNext; i + 1 < path.GetCount(); ++i)
    {
        length += Length3(path[i + 1].mPosition - path[i].mPosition);
    }
    return length;
}

// Walking

void DefaultPathMover::Advance()
{
    mPlace = ProjectOnPath(mOwner.GetPath(), mOwner.GetWaypoint(), mOwner.GetAgentPosition());
    mOwner.SetWaypoint(mPlace.mNext);
}

f32 DefaultPathMover::GetRemaining() const
{
    return GetPathLengthFrom(mOwner.GetPath(), mPlace);
}

void DefaultPathMover::OnEnter()
{
    PathMover::OnEnter();
    mStuckTime = mStandingTime = mOffTime = 0;
    mBestRemaining = 1e30f;
    mHasTurned = false;
    Advance();
    ComputeTarget();
    Steer();
}

void DefaultPathMover::Warp(f32 distance)
{
    const PathPlace place = ProjectOnPath(mOwner.GetPath(), mOwner.GetWaypoint(), mOwner.GetAgentPosition(), distance);
    AiController &controller = mOwner.GetController();
    controller.SetHostTransform(FindGroundBelow(place.mPosition), controller.GetHostOrientation(), true);
    mOwner.SetWaypoint(place.mNext);
}

void DefaultPathMover::Update(f32 step)
{
    Advance();
    if (const f32 distance = mOwner.TakeWarp(); distance > 0 && GetRemaining() > distance)
    {
        Warp(distance);
        Advance();
    }
    if (mSqueezesTo >= 0 && (GetRemaining() <= mSqueezesTo || IsPlayerNear(mOwner.GetAgentPosition(), kPlayersRoom)))
    {
        Squeeze(-1);
    }
    CheckProgress(step);
    if (!(mStatus & (Stuck | Arrived)))
    {
        ComputeTarget();
        Steer();
    }
}

/// True while a turn, stumble or climb keeps the character from walking.
static bool IsHeldByMove(const AiController &controller)
{
    const Actor *actor = GetControlledActor(controller);
    const ActorClient *client = actor ? actor->FindClient() : nullptr;
    const MoveManager *moves = client ? client->GetMoveManager() : nullptr;
    return moves && moves->GetCurrentMove();
}

/// A standing agent may only be waiting for others to pass, so it gets more time than one that walks on the spot.
void DefaultPathMover::CheckProgress(f32 step)
{
    constexpr f32 kPatience = 2, kStandingPatience = 5; // seconds
    constexpr f32 kStanding = 0.5f;                     // metres a second
    constexpr f32 kGoalPatience = 0.5f, kNearGoal = 3;  // seconds, metres
    constexpr f32 kOffPath = 0.8f, kOffTime = 0.3f;     // metres of height, seconds
    const bool isOffPath = std::fabs(mPlace.mPosition.y - mOwner.GetAgentPosition().y) > kOffPath;
    mOffTime = isOffPath && !IsHeldByMove(mOwner.GetController()) ? mOffTime + step : 0;
    if (mOffTime > kOffTime)
    {
        mStatus |= Stuck; // fell off a stair: needs a new path from here
        return;
    }
    const f32 remaining = GetRemaining();
    if (mBestRemaining > remaining + 0.01f || IsHeldByMove(mOwner.GetController()))
    {
        mBestRemaining = std::min(mBestRemaining, remaining);
        mStuckTime = mStandingTime = 0;
        return;
    }
    const bool isStanding = Length3(mOwner.GetController().GetHostVelocity()) < kStanding;
    mStuckTime = isStanding ? 0 : mStuckTime + step;
    mStandingTime += step;
    if (mStandingTime > kGoalPatience && remaining < kNearGoal && IsGoalTaken())
    {
        mStatus |= Arrived;
        return;
    }
    if ((mStuckTime > kPatience || mStandingTime > kStandingPatience) && !SlipPast())
    {
        mStatus |= Stuck;
    }
}

/// True if others stand at the goal and on the way there, as when several search the same place. An agent that went on
/// would only push them, often in a doorway. Around a player it does go on.
bool DefaultPathMover::IsGoalTaken() const
{
    const AiController &controller = mOwner.GetController();
    const NavPath &path = mOwner.GetPath();
    const Vector3 goal = path[path.GetCount() - 1].mPosition;
    return IsSomebodyNear(controller, goal) && IsSomebodyNear(controller, mOwner.GetAgentPosition(), kInTheWay) &&
           !IsPlayerNear(goal, kPlayersRoom);
}

/// Resolves jams, as on stairs: lets the agent pass through the others. Returns false if something else is in the way,
/// such as a gate's wing.
bool DefaultPathMover::SlipPast()
{
    constexpr f32 kPast = 2.5f; // metres
    const Vector3 agent = mOwner.GetAgentPosition();
    if (mSqueezesTo >= 0 || !IsSomebodyNear(mOwner.GetController(), agent, kInTheWay) ||
        IsPlayerNear(agent, kPlayersRoom))
    {
        return false;
    }
    Squeeze(std::max(GetRemaining() - kPast, 0.0f));
    mStuckTime = mStandingTime = 0;
    mBestRemaining = GetRemaining();
    return true;
}

/// Lets the agent pass through others until this many metres of its path remain. Below 0: ends that.
void DefaultPathMover::Squeeze(f32 remaining)
{
    const Actor *actor = GetControlledActor(mOwner.GetController());
    PhysicsComponent *body = actor ? actor->GetPhysicsComponent() : nullptr;
    if (body && (remaining < 0) != (mSqueezesTo < 0))
    {
        body->SetPhysicsBodyFlag(BodyPassesOthers, remaining >= 0);
    }
    mSqueezesTo = remaining;
}

/// True if nothing on the stretch needs more than walking.
bool DefaultPathMover::IsStretchPassable(u32 first, u32 last) const
{
    const NavPath &path = mOwner.GetPath();
    for (u32 i = first; i + 1 < path.GetCount() && i < last; ++i)
    {
        const NavLink *link = GetPathLink(path[i]);
        const NavNode *node = path[i].mIsNode ? GetNavNode(path[i].mNode) : nullptr;
        if ((link && (link->mTypes & (NavLinkBlocked | NavLinkRestrictive | NavLinkCrossed))) ||
            (node && (node->mFlags & NavNode::IsGuidance)))
        {
            return false;
        }
    }
    return true;
}

/// Picks a point ahead on the path, only as far as the path is nearly straight. Heading for a point behind a corner
/// would lead into the corner.
void DefaultPathMover::ComputeTarget()
{
    constexpr f32 kNearest = 0.2f;
    constexpr f32 kMostBend = 0.1f;
    const NavPath &path = mOwner.GetPath();
    const Vector3 agent = mOwner.GetAgentPosition();
    const auto cutsCorner = [&](const PathPlace &target)
    {
        const Vector3 way = target.mPosition - agent;
        const f32 squared = Dot3(way, way);
        for (u32 i = mPlace.mNext; i < target.mNext; ++i)
        {
            const Vector3 corner = path[i].mPosition - agent;
            const f32 share = squared > 0 ? std::clamp(Dot3(corner, way) / squared, 0.0f, 1.0f) : 0;
            if (Length3(corner - way * share) > kMostBend)
            {
                return true;
            }
        }
        return false;
    };
    f32 ahead = mOwner.GetController().GetLocomotionScale();
    PathPlace target = ProjectOnPath(path, mOwner.GetWaypoint(), agent, ahead);
    while (ahead > kNearest && cutsCorner(target))
    {
        ahead /= 2;
        target = ProjectOnPath(path, mOwner.GetWaypoint(), agent, ahead);
    }
    if (!IsStretchPassable(mPlace.mNext, target.mNext))
    {
        target.mPosition = mPlace.mNext < path.GetCount() ? path[mPlace.mNext].mPosition : agent;
    }
    mTarget = target.mPosition;
    const Vector3 way = mTarget - agent;
    const f32 length = Length3(way);
    mDirection = length > 0 ? way / length : Vector3();
}

/// Makes a standing character turn towards its path before it sets off, unless it hurries or keeps somebody in view.
bool DefaultPathMover::TurnFirst()
{
    constexpr f32 kAhead = 0.4f, kStanding = 0.5f, kHurries = 0.95f; // cosine, metres a second
    AiController &controller = mOwner.GetController();
    const Actor *actor = GetControlledActor(controller);
    if (mHasTurned || !actor || controller.HasThreat() || GetTaskValue812(mOwner) > kHurries ||
        Length3(controller.GetHostVelocity()) > kStanding || !GetWalkManner(mOwner, WalkManner::TurnsFirst))
    {
        return false;
    }
    mHasTurned = true; // once per walk
    const Vector3 way = ToLocal(controller.GetHostOrientation(), mDirection);
    const f32 length = std::hypot(way.x, way.z);
    if (length < 1e-5f || way.z > kAhead * length)
    {
        return false;
    }
    DirectedMoveRequest request;
    request.mMove = MoveId::kAITurn;
    request.mValues[0] = GetHeading(way);
    return RequestMove(actor->GetId(), request);
}

void DefaultPathMover::Steer()
{
    if (IsHeldByMove(mOwner.GetController()) || TurnFirst())
    {
        return;
    }
    AiController &controller = mOwner.GetController();
    controller.RequestVelocity(mDirection, kWalk);
    const Vector3 down = controller.GetHostOrientation().GetDown();
    const Vector3 &last = mOwner.GetFinalFacing();
    constexpr f32 kNearEnd = 2; // metres
    const bool takesPose =
        !(last == Vector3()) && GetRemaining() < kNearEnd && GetWalkManner(mOwner, WalkManner::TakesPose);
    const Vector3 ahead = takesPose ? last : mDirection;
    const Vector3 facing = ahead - down * Dot3(ahead, down);
    if (Length3(facing) > 1e-5f)
    {
        controller.RequestFacing(Normalised(facing), kWalk);
        controller.RequestAimDirection(ahead, kWalk);
    }
}

// The task

FollowPathTask::FollowPathTask(AiController &controller)
    : BehaviourTask(kType, controller), mWalker(new DefaultPathMover(*this)), mLinkMover(new LinkMover(*this)),
      mLedMover(new LedLinkMover(*this))
{
}

FollowPathTask::~FollowPathTask()
{
    ReleaseRoutes();
    delete mLedMover;
    delete mLinkMover;
    delete mWalker;
}

Vector3 FollowPathTask::GetAgentPosition() const
{
    return GetController().GetHostPosition();
}

void FollowPathTask::Reset()
{
    ReleaseRoutes();
    SetFailed(false);
    SetTaskDone(*this, false);
    SetPhase(Phase::Idle);
    mFound.TruncateArray(0);
    mPath.TruncateArray(0);
    mWaypoint = 0;
    mFinalFacing = {};
    mWarp = 0;
}

void FollowPathTask::PrepareRoute(NavigationRoute &route, const Vector3 &goal)
{
    route.SetFilter(GetController().GetHostRecord());
    auto &way = static_cast<PathRoute &>(route);
    way.mPath = &mFound;
    way.mStart = GetAgentPosition();
    way.mGoal = goal;
    way.mStartNode = FindNearestNavNode(way.mStart, route.GetFilter());
    way.mGoalNode = FindNearestNavNode(goal, route.GetFilter());
    const NavNode *start = GetNavNode(way.mStartNode), *end = GetNavNode(way.mGoalNode);
    if (!start)
    {
        return;
    }
    // The goal may be on a table, or on a crate that blocks the way. Walk to its edge then.
    NavQueryFilter &reachable = GetController().GetHostRecord();
    const u16 zone = std::exchange(reachable.mZone, start->mZone);
    const bool needsOpenLink = std::exchange(reachable.mNeedsOpenLink, true);
    const bool allowsScan = std::exchange(reachable.mAllowsScan, reachable.mAllowsScan || !end); // may be off the graph
    if (!end || end->mZone != start->mZone || !reachable.AcceptNode(*end) || !IsPointOnNavNode(*end, goal))
    {
        way.mGoalNode = StepBesideNavGoal(way.mGoal, reachable);
        if (way.mGoalNode == kNoNavNode)
        {
            way.mGoalNode = FindNearestNavNode(goal, reachable);
            ClampToNavNode(way.mGoal, reachable);
        }
    }
    reachable.mAllowsScan = allowsScan;
    reachable.mNeedsOpenLink = needsOpenLink;
    reachable.mZone = zone;
}

/// The route settings that the tree gives for tasks below it. Null if there are none.
static const RouteSettingsDecorator *FindRouteSettings(BehaviourTask &task)
{
    const BehaviourNode *node = GetTaskValue811(task);
    return node && node->mClassId == RouteSettingsDecorator::kId ? static_cast<const RouteSettingsDecorator *>(node)
                                                                 : nullptr;
}

NavigationRoute *FollowPathTask::MakeRoute(const Vector3 &goal)
{
    constexpr u32 kAnyPath = 1;
    const RouteSettingsDecorator *wanted = FindRouteSettings(*this);
    NavigationRoute *route = CreateRoute(wanted ? wanted->mPath.mKind : RouteKind::ToNode);
    if (!route || !route->IsKindOf(kAnyPath))
    {
        ReleaseRoute(route);
        wanted = nullptr;
        route = CreateRoute(RouteKind::ToNode);
    }
    if (route)
    {
        PrepareRoute(*route, goal);
    }
    if (route && route->IsKindOf(u32(RouteKind::Flee)))
    {
        static_cast<FleeRoute *>(route)->mThreat = goal; // unless the tree names another threat
    }
    if (route && wanted && wanted->mPath.mSettings)
    {
        route->ApplySettings(*wanted->mPath.mSettings, *this);
    }
    if (route && route->IsKindOf(u32(RouteKind::AroundClaims)))
    {
        static_cast<ClaimRoute *>(route)->mOwner = GetController().GetHost().GetEntityId();
    }
    return route;
}

NavigationRoute *FollowPathTask::MakeFleeRoute(const Vector3 &threat, f32 distance)
{
    NavigationRoute *route = CreateRoute(RouteKind::TacticalFlee);
    if (route)
    {
        PrepareRoute(*route, threat);
        static_cast<FleeRoute *>(route)->mThreat = threat;
        static_cast<FleeRoute *>(route)->mDistance = distance;
    }
    return route;
}

/// Keeps the path as it is if smoothing fails.
bool FollowPathTask::Smooth()
{
    const RouteSettingsDecorator *wanted = FindRouteSettings(*this);
    const RouteKind kind = wanted ? wanted->mSmoothing.mKind : RouteKind::Smoothing;
    const bool isThere = kind == RouteKind::ShortCuts || kind == RouteKind::GameSmoothing;
    SmoothingRoute smoothing(isThere ? kind : RouteKind::Smoothing);
    smoothing.SetFilter(GetController().GetHostRecord());
    smoothing.mPath = &mPath;
    if (wanted && wanted->mSmoothing.mSettings)
    {
        smoothing.ApplySettings(*wanted->mSmoothing.mSettings, *this);
    }
    return smoothing.RunRoute() == RouteState::Done;
}

void FollowPathTask::TakeFoundPath()
{
    mPath.TruncateArray(0);
    const bool hasRoom = mPath.ReserveArray(mFound.GetCount());
    for (u32 i = 0; hasRoom && i < mFound.GetCount(); ++i)
    {
        mPath.AppendToArray(mFound[i]);
    }
    Smooth();
    mWaypoint = 0;
    mRevision = GetNavRevision();
}

bool FollowPathTask::Plan(NavigationRoute *route)
{
    const bool isFound = route && route->RunRoute() == RouteState::Done;
    ReleaseRoute(route);
    if (isFound)
    {
        TakeFoundPath();
    }
    return isFound;
}

bool FollowPathTask::PlanPathTo(const Vector3 &goal)
{
    Reset();
    return Plan(MakeRoute(goal));
}

bool FollowPathTask::PlanPathToPose(const Vector3 &goal, const Matrix3 &orientation)
{
    const bool isFound = PlanPathTo(goal);
    mFinalFacing = isFound ? orientation.GetForward() : Vector3();
    return isFound;
}

PathStatus FollowPathTask::Request(NavigationRoute *route)
{
    mRoute = route;
    SetPhase(Phase::Searching);
    return mPathStatus;
}

/// An entity's position is its middle, so look for the floor below it.
PathStatus FollowPathTask::RequestPathTo(const Vector3 &goal)
{
    Reset();
    return Request(MakeRoute(FindGroundBelow(goal)));
}

PathStatus FollowPathTask::RequestPathWithRadius(const Vector3 &threat, f32 distance)
{
    Reset();
    return Request(MakeFleeRoute(threat, distance));
}

void FollowPathTask::ReleaseRoutes()
{
    ReleaseRoute(mRoute);
    mRoute = nullptr;
    mPathStatus = PathStatus::Ready;
}

void FollowPathTask::SetPhase(Phase phase)
{
    AiController &controller = GetController();
    if (mPhase == Phase::Following && phase != mPhase)
    {
        if (mMover)
        {
            mMover->OnExit();
            mMover = nullptr;
        }
        controller.RequestVelocity({}, kWalk);
        controller.PopHostState();
    }
    mPhase = phase;
    if (phase == Phase::Searching)
    {
        const RouteState state = mRoute ? SubmitRoute(*mRoute) : RouteState::Failed;
        mPathStatus = static_cast<PathStatus>(state);
        if (state != RouteState::Running)
        {
            Think(0);
        }
    }
    else if (phase == Phase::Following)
    {
        controller.PushHostState(1);
        SelectMover();
    }
}

bool FollowPathTask::StartFollowing()
{
    if (mPhase != Phase::Idle)
    {
        return false;
    }
    SetPhase(Phase::Following);
    return true;
}

void FollowPathTask::StopFollowing()
{
    if (mPhase == Phase::Following)
    {
        SetPhase(Phase::Idle);
    }
}

void FollowPathTask::Stop()
{
    ReleaseRoutes();
    StopFollowing();
    Reset();
    BehaviourTask::Stop();
}

void FollowPathTask::EndFollowing(bool hasSucceeded)
{
    SetFailed(!hasSucceeded);
    SetPhase(Phase::Idle);
    SetTaskDone(*this);
}

void FollowPathTask::SelectMover()
{
    PathMover *next = mLedMover->CanHandle() ? mLedMover : mLinkMover->CanHandle() ? mLinkMover : mWalker;
    if (next == mMover)
    {
        return;
    }
    if (mMover)
    {
        mMover->OnExit();
    }
    mMover = next;
    mMover->OnEnter();
    if (mMover->mStatus & PathMover::Error)
    {
        EndFollowing(false);
    }
}

/// True if it is too narrow to step aside.
static bool IsInPassage(const FollowPathTask &walk)
{
    constexpr u16 kPassage = 0x400;
    const u32 next = walk.GetWaypoint();
    const NavNode *node = next < walk.GetPath().GetCount() ? GetNavNode(walk.GetPath()[next].mNode) : nullptr;
    return node && node->mFlags & kPassage && IsPointOnNavNode(*node, walk.GetAgentPosition());
}

void FollowPathTask::OnTick(f32)
{
    if (mPhase == Phase::Following && mMover == mWalker && !IsHeldByMove(GetController()) && !IsInPassage(*this))
    {
        mDetour.Update(
            mPath, mWaypoint, GetAgentPosition(), GetController().GetNearbyBodies(), GetController().GetHostRecord());
    }
}

void FollowPathTask::OnFrame()
{
    if (mPhase == Phase::Following && !HasFlag(Suspended))
    {
        SelectMover();
    }
}

void FollowPathTask::OnSuspend()
{
    BehaviourTask::OnSuspend();
    if (mPhase == Phase::Following)
    {
        GetController().RequestVelocity({}, kWalk); // else the agent would go straight on
    }
}

bool FollowPathTask::IsPathBlocked() const
{
    return std::any_of(mFound.begin(),
                       mFound.end(),
                       [](const PathPoint &point)
                       {
                           const NavLink *link = GetPathLink(point);
                           return link && (link->mTypes & NavLink::Blocked);
                       });
}

bool FollowPathTask::HasArrived() const
{
    if (mPath.IsEmpty())
    {
        return true;
    }
    const Vector3 way = mPath[mPath.GetCount() - 1].mPosition - GetAgentPosition();
    constexpr f32 kHeight = 0.5f; // metres
    if (std::fabs(way.y) > kHeight || way.x * way.x + way.z * way.z > mArrivalRadius * mArrivalRadius)
    {
        return false;
    }
    // Never arrive through a wall. The path may be a little longer, to walk round somebody.
    constexpr f32 kBends = 0.5f; // metres
    return GetPathLengthFrom(mPath, ProjectOnPath(mPath, mWaypoint, GetAgentPosition())) <= mArrivalRadius + kBends;
}

void FollowPathTask::Think(f32 step)
{
    if (mPhase == Phase::Searching)
    {
        mPathStatus = static_cast<PathStatus>(mRoute ? mRoute->GetState() : RouteState::Failed);
        if (mPathStatus != PathStatus::Pending)
        {
            const PathStatus status = mPathStatus;
            if (status == PathStatus::Ready)
            {
                TakeFoundPath();
            }
            ReleaseRoutes();
            mPathStatus = status;
            mPhase = Phase::Idle;
        }
        return;
    }
    if (mPhase != Phase::Following)
    {
        return;
    }
    if (mPath.IsEmpty() || (mRevision != GetNavRevision() && IsPathBlocked()))
    {
        EndFollowing(false);
        return;
    }
    mRevision = GetNavRevision();
    if (mMover)
    {
        mMover->Update(step);
        if (mMover->mStatus & (PathMover::Error | PathMover::Stuck))
        {
            EndFollowing(false);
            return;
        }
        if (mMover->mStatus & PathMover::Arrived)
        {
            EndFollowing(true);
            return;
        }
        if (mMover->mStatus & PathMover::Finished)
        {
            mMover->OnExit();
            mMover = nullptr;
        }
    }
    if (!mMover || mMover->CanBeLeft())
    {
        HasArrived() ? EndFollowing(true) : SelectMover();
    }
}

// Checkpoints

static void TransferFields(RecordFields &fields, const PathPoint &point)
{
    constexpr u8 kDetour = 0x80;
    fields.Unused(4);
    fields(point.mNode, point.mLink);
    const u8 flags = fields.Value(u8(point.mIsNode | point.mIsDetour * kDetour));
    fields.Set(point.mIsNode, flags & 1);
    fields.Set(point.mIsDetour, flags & kDetour);
    fields(point.mPosition);
}

void FollowPathTask::TransferFields(RecordFields &fields) const
{
    fields.Expect(5);
    BehaviourTask::TransferFields(fields);
    fields(mFound, mPath, mWaypoint, mPhase);
    fields.Unused(4);
    fields(mArrivalRadius, mRevision, mFinalFacing);
    fields.Set(mRevision, GetNavRevision());
    fields.Set(mWaypoint, std::min(mWaypoint, mPath.GetCount()));
    fields.Set(mPhase, mPhase == Phase::Following ? mPhase : Phase::Idle); // searches aren't saved
}

const NodeType kFollowPathTaskType{
    FollowPathTask::kType, nullptr, MakeTask<FollowPathTask>(), MakeTask<FollowPathTask>()};
}
