#pragma once

// Walks an agent to a position. It belongs to no behaviour tree: tasks that have to get somewhere add it as a child.
//
//     auto *walk = static_cast<FollowPathTask *>(AddChildTask(*this, FollowPathTask::kType, nullptr, true));
//     if (walk->RequestPathTo(goal) ...                       // PathStatus::Pending: ask GetPathStatus again later
//     walk->StartFollowing();                                 // once the path is ready
//     if (walk->HasFlag(Done)) ... HasFlag(Failed) ...
//
// Movers take the agent along the path, one at a time: by walking, or over links that stand for something else. The
// first one that can handle the next stretch takes over.

#include "ai/navigation/navigation.h"
#include "ai/tasks/behaviour_task.h"
#include "ai/tasks/detour.h"
#include "core/maths/matrix.h"

#include <utility>

namespace Kovra
{
class FollowPathTask;

/// A position on a path.
struct PathPlace
{
    Vector3 mPosition;
    u32 mNext = 0; // index of the next path point
};

/// Returns the path's nearest position to `point`, from path point `first` on, and then `walkOn` metres further.
PathPlace ProjectOnPath(const NavPath &path, u32 first, const Vector3 &point, f32 walkOn = 0);
/// Returns the metres left to walk from there.
f32 GetPathLengthFrom(const NavPath &path, const PathPlace &place);

class PathMover
{
public:
    enum Status : u8
    {
        Finished = 1,
        Stuck = 2,
        Error = 4,
        Arrived = 8, // as near to the goal as others let it
    };

    explicit PathMover(FollowPathTask &owner) : mOwner(owner) {}
    virtual ~PathMover() = default;

    /// Returns true if it can handle the next stretch.
    virtual bool CanHandle() { return false; }
    virtual bool CanBeLeft() const { return true; }
    virtual void OnEnter() { mStatus = 0; }
    virtual void Update(f32 /*step*/) {}
    virtual void OnExit() {}

    u8 mStatus = 0;

protected:
    FollowPathTask &mOwner;
};

/// Walks along the path.
class DefaultPathMover : public PathMover
{
public:
    using PathMover::PathMover;

    bool CanHandle() override { return true; }
    void OnEnter() override;
    void Update(f32 step) override;
    void OnExit() override { Squeeze(-1); }

protected:
    virtual void CheckProgress(f32 step);
    /// Moves the agent towards mDirection.
    virtual void Steer();

    f32 GetRemaining() const;

    Vector3 mTarget;
    Vector3 mDirection; // unit vector, or 0

private:
    bool TurnFirst();
    void Warp(f32 distance);
    bool IsGoalTaken() const;
    bool SlipPast();
    void Squeeze(f32 remaining);
    void Advance();
    void ComputeTarget();
    bool IsStretchPassable(u32 first, u32 last) const;

    f32 mStuckTime = 0, mStandingTime = 0; // seconds without getting nearer: on the move, and altogether
    f32 mOffTime = 0;                      // seconds above or below its path
    f32 mBestRemaining = 1e30f;
    f32 mSqueezesTo = -1; // metres of path left when it has passed through somebody; below 0: it passes through nobody
    PathPlace mPlace;     // where it is on the path
    bool mHasTurned = false;
};

/// Habits that a behaviour tree can switch off for the walks below it.
enum class WalkManner : u8
{
    TurnsFirst,
    SlowsDown, // before the end
    TakesPose, // at the end
};
bool GetWalkManner(BehaviourTask &walk, WalkManner manner);

enum class PathStatus : u8
{
    Failed = 0,
    Ready = 1,
    Pending = 2,
};

class FollowPathTask : public BehaviourTask
{
public:
    static constexpr u32 kType = 5;

    explicit FollowPathTask(AiController &controller);
    ~FollowPathTask() override;

    void TransferFields(RecordFields &fields) const override;
    bool IsKindOf(u32 kind) const override { return kind == kType; }
    void Stop() override;
    void Think(f32 step) override;
    void OnTick(f32 step) override;
    void OnFrame() override;
    void OnSuspend() override;
    bool CanInterrupt() override { return !mMover || mMover->CanBeLeft(); }

    // At once. These return false if there is no path.
    bool PlanPathTo(const Vector3 &goal);
    /// orientation: how he stands at the goal.
    bool PlanPathToPose(const Vector3 &goal, const Matrix3 &orientation);

    // Over several frames.
    virtual PathStatus RequestPathTo(const Vector3 &goal);
    PathStatus RequestPathWithRadius(const Vector3 &threat, f32 distance);
    PathStatus GetPathStatus() const { return mPathStatus; }

    /// Returns false while the path is still being searched for.
    virtual bool StartFollowing();
    virtual void StopFollowing();
    void SetArrivalRadius(f32 radius) { mArrivalRadius = radius; }
    /// Moves him `distance` metres ahead on his path, once, if it is that long.
    void RequestWarp(f32 distance) { mWarp = distance; }
    f32 TakeWarp() { return std::exchange(mWarp, 0.0f); }

    const NavPath &GetPath() const { return mPath; }
    u32 GetWaypoint() const { return mWaypoint; }
    void SetWaypoint(u32 waypoint) { mWaypoint = waypoint; }
    Vector3 GetAgentPosition() const;
    /// Returns where he looks at the end. 0: along his path.
    const Vector3 &GetFinalFacing() const { return mFinalFacing; }

protected:
    virtual bool HasArrived() const;
    DefaultPathMover *mWalker; // owned
    PathMover *mLinkMover;     // owned
    PathMover *mLedMover;      // owned

private:
    enum class Phase : u32 // stored
    {
        Idle,
        Searching,
        Refining,
        Following,
    };

    void Reset();
    bool Plan(NavigationRoute *route);
    PathStatus Request(NavigationRoute *route);
    NavigationRoute *MakeRoute(const Vector3 &goal);
    NavigationRoute *MakeFleeRoute(const Vector3 &threat, f32 distance);
    void PrepareRoute(NavigationRoute &route, const Vector3 &goal);
    bool Smooth();
    void TakeFoundPath();
    void ReleaseRoutes();
    void SetPhase(Phase phase);
    void SelectMover();
    void EndFollowing(bool hasSucceeded);
    bool IsPathBlocked() const;

    Phase mPhase = Phase::Idle;
    PathStatus mPathStatus = PathStatus::Ready;
    NavPath mFound; // through the centres of nodes
    NavPath mPath;  // the one that he walks
    PathDetour mDetour;
    u32 mWaypoint = 0;
    PathMover *mMover = nullptr;
    NavigationRoute *mRoute = nullptr;
    f32 mArrivalRadius = 0.2f;
    f32 mWarp = 0; // metres
    Vector3 mFinalFacing;
    i32 mRevision = 0; // of the graph
};
}
