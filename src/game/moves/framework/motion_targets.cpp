#include "game/moves/framework/motion_targets.h"

namespace Kovra
{
void PositionTarget::Aim(const Vector3 &target, f32 duration, PathKind path)
{
    mIsEnabled = true;
    mTarget = target;
    mDuration = duration;
    mMode = TargetMode::Timed;
    mPath = path;
}

void PositionTarget::StartPositionTarget(const Vector3 &position)
{
    mIsStarted = true;
    mStart = mCurrent = mOutput = position;
    mState = RequestState::Running;
}

bool PositionTarget::Tick(f32 time)
{
    if (!mIsStarted || !mIsEnabled || mMode == TargetMode::None)
    {
        return false;
    }
    mElapsed += time;
    if (mMode == TargetMode::Timed)
    {
        const bool isOnTheWay = mElapsed < mDuration;
        if (isOnTheWay || mSnaps)
        {
            mOutput = mCurrent = isOnTheWay ? LerpVector3(mStart, mTarget, mElapsed / mDuration) : mTarget;
        }
        return isOnTheWay;
    }
    Vector3 way = mTarget - mCurrent;
    const f32 distance = NormaliseVector3(way);
    const bool isOnTheWay = distance > mSpeed * time;
    mOutput = mCurrent = isOnTheWay ? mCurrent + way * (mSpeed * time) : mTarget;
    return isOnTheWay;
}

bool PositionTarget::TickPath(f32 time, const Vector3 &root, const Vector3 &rootEnd, const Quaternion &turn,
                              const Quaternion &turnEnd)
{
    if (!mIsStarted || !mIsEnabled || mMode != TargetMode::Timed || mPath == PathKind::Straight)
    {
        return false;
    }
    mElapsed += time;
    const bool isOnTheWay = mElapsed < mDuration;
    if (!isOnTheWay && !mSnaps)
    {
        return false;
    }
    const f32 part = isOnTheWay ? mElapsed / mDuration : 1;
    const Vector3 clipWay = RotateVector3ByQuaternion(turn, root);
    mCurrent = LerpVector3(mStart, mTarget, part);
    constexpr f32 kNoWay = 1e-6f;
    const f32 length = Length3(rootEnd);
    if (mPath == PathKind::AddsClip)
    {
        mOutput = mCurrent + clipWay;
    }
    else if (mPath == PathKind::FollowsClip && length >= kNoWay)
    {
        mOutput = LerpVector3(mStart, mTarget, Length3(root) / length);
    }
    else
    {
        const Vector3 clipStart = mTarget - RotateVector3ByQuaternion(turnEnd, rootEnd);
        mOutput = LerpVector3(mStart, clipStart, part) + clipWay;
    }
    return isOnTheWay;
}

bool PositionTarget::TickVelocity(f32 time, const Vector3 &velocity)
{
    if (!mIsStarted)
    {
        return false;
    }
    mElapsed += time;
    if (mMode != TargetMode::Timed)
    {
        return false;
    }
    mOutput = mCurrent += velocity * time;
    return mElapsed < mDuration;
}

void OrientationTarget::Aim(const Quaternion &target, f32 duration, PathKind path)
{
    mTurn.mTarget = target;
    mTurn.mDuration = duration;
    mTurn.mFlags &= ~u32(RotationDriver::PathKind);
    mTurn.mFlags |= RotationDriver::Enabled | RotationDriver::Timed | static_cast<u32>(path) << 7;
}

void OrientationTarget::StartOrientationTarget(const Quaternion &orientation, const MotionRecord &motion)
{
    mTurn.mFlags |= RotationDriver::Started;
    mTurn.mRootAtStart = motion.mRoot.mOrientation;
    mTurn.mStart = mTurn.mCurrent = mTurn.mOutput = orientation;
    mState = RequestState::Running;

    const Quaternion end =
        GetPath() == PathKind::EndsAtTarget ? mTurn.mTarget * motion.mRootEnd.mOrientation : mTurn.mTarget;
    Vector3 axis;
    f32 angle = QuaternionToAxisAngle(ConjugateQuaternion(orientation) * end, axis);
    NormaliseVector3(axis);
    if (angle < 0)
    {
        axis = -axis;
        angle = -angle;
    }
    // Half a turn could go either way round.
    constexpr f32 kHalfTurn = 3.14f;
    if (angle >= kHalfTurn && mTurn.mFlags & RotationDriver::TurnAboutAxis && Dot3(axis, mPreferredAxis) <= 0)
    {
        axis = -axis;
        angle = 2 * kPi - angle;
    }
    mTurn.mTurnAxis = axis;
    mTurn.mTurnAngle = angle;
}
}
