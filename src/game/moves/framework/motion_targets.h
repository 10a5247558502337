#pragma once

// Targets that bring a character to a place and turn him there while a move runs.

#include "core/maths/orientation_blend.h"
#include "game/moves/framework/motion_record.h"

namespace Kovra
{
/// When a request of a move starts.
enum class StartCondition : u8
{
    AtOnce,
    AfterOrientation,
    AfterPosition,
    AfterAnimation,
};

enum class RequestState : u8
{
    Waiting,
    Running,
    Done,
};

/// How the clip's path is combined with the path to the target. Stored and sent numbers.
enum class PathKind : u8
{
    Straight,     // ignores the clip's path
    AddsClip,     // the clip's path is added to the straight line
    EndsAtTarget, // the clip's path is bent so that it ends at the target
    FollowsClip,  // the straight line, at the pace of the clip's path
};

enum class TargetMode : u8
{
    None,
    Timed, // within mDuration
    ConstantSpeed,
};

/// State that all requests of a move have.
struct MoveRequestState
{
    bool mIsUsed = false; // attached to the running move
    StartCondition mStartCondition = StartCondition::AtOnce;
    RequestState mState = RequestState::Waiting;

    bool IsOpen() const { return mIsUsed && mState != RequestState::Done; }
};

struct PositionTarget : MoveRequestState
{
    bool mIsStarted = false;
    bool mIsEnabled = false;  // else it never moves
    bool mSnaps = true;       // exactly to the target at the end
    bool mFollowsRoot = true; // of the clip, when only a speed is asked for
    TargetMode mMode = TargetMode::None;
    PathKind mPath = PathKind::Straight;
    Vector3 mStart, mCurrent, mTarget;
    Vector3 mOutput; // what it asks for in this step
    f32 mElapsed = 0;
    f32 mDuration = 0; // seconds
    f32 mSpeed = 0;    // metres a second

    /// Sets a target to reach within a time, in seconds.
    void Aim(const Vector3 &target, f32 duration, PathKind path);

    void StartPositionTarget(const Vector3 &position);
    // Returns false once it has arrived.
    bool Tick(f32 time);
    /// root, rootEnd: the clip's path up to now, and all of it. turn, turnEnd: the orientation of that path in the
    /// world.
    bool TickPath(f32 time, const Vector3 &root, const Vector3 &rootEnd, const Quaternion &turn,
                  const Quaternion &turnEnd);
    bool TickVelocity(f32 time, const Vector3 &velocity);
};

struct OrientationTarget : MoveRequestState
{
    RotationDriver mTurn;
    Vector3 mPreferredAxis = kWorldUp; // for half turns

    void Aim(const Quaternion &target, f32 duration, PathKind path);
    PathKind GetPath() const { return static_cast<PathKind>((mTurn.mFlags & RotationDriver::PathKind) >> 7); }

    void StartOrientationTarget(const Quaternion &orientation, const MotionRecord &motion);
    // Returns false once it has arrived.
    bool Tick(f32 time) { return AdvanceRotation(mTurn, time); }
    bool TickPath(f32 time, const Quaternion &root, const Quaternion &rootEnd)
    {
        return AdvanceRotationAlongPath(mTurn, time, root, rootEnd);
    }
};
}
