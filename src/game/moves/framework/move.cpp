#include "game/moves/framework/move.h"

#include "core/time/frame_timer.h"
#include "entity/core/client_object.h"
#include "entity/messages/message_router.h"
#include "game/moves/framework/move_manager.h"

namespace Kovra
{
Move::Move(MoveManager &manager, NameHash id) : mManager(manager), mId(id)
{
    manager.RegisterMove(*this);
}

void Move::LinkFollowOnMove(Move &next)
{
    for (const Move *move : mFollowOnMoves)
    {
        if (move == &next)
        {
            return;
        }
    }
    mFollowOnMoves.GrowAndAppend(&next);
}

Move *Move::FindFollowOnMove()
{
    for (Move *move : mFollowOnMoves)
    {
        if (move->CanAutoStart())
        {
            return move;
        }
    }
    return nullptr;
}

void Move::AttachMovePositionTarget()
{
    mPosition.mIsUsed = true;
    mPositionMode = PositionMode::Place;
}

void Move::AttachMoveOrientationTarget()
{
    mOrientation.mIsUsed = true;
}

bool Move::Begin(const MoveRequestView &)
{
    const PlacedClientObject &owner = mManager.GetOwner();
    MotionRecord &motion = mManager.mMotion;
    mHasFinished = false;
    motion.mRootStart = motion.mPreviousRoot = motion.mRoot = motion.mRootEnd = {};
    mPreviousMove = mManager.GetCurrentMove();
    // Continues from where the last move has steered him.
    if (!mPreviousMove || !mPreviousMove->mPosition.mIsUsed)
    {
        motion.mStepStart.mPosition = motion.mPlace.mPosition;
        motion.mPlace.mPosition = motion.mBegin.mPosition = owner.GetPosition();
        motion.mVelocity = owner.GetVelocity();
    }
    if (!mPreviousMove || !mPreviousMove->mOrientation.mIsUsed)
    {
        motion.mStepStart.mOrientation = motion.mPlace.mOrientation;
        motion.mPlace.mOrientation = motion.mBegin.mOrientation = QuaternionFromMatrix3(owner.GetOrientation());
    }
    mBeginFrame = gFrameTimer.mFrameCounter;
    return true;
}

bool Move::IsFinished()
{
    return mHasFinished || (!mAnimation.IsOpen() && !mPosition.IsOpen() && !mOrientation.IsOpen());
}

Move *Move::FindNextMove(bool isFinished)
{
    Move *next = AllowAutoInterrupt() ? mManager.FindAutoStartMove() : nullptr;
    return next || !(mIsContinuous || isFinished) ? next : FindFollowOnMove();
}

/// Returns true if the owner wants to move, but has stood still for too long.
bool Move::IsStalled(f32 time)
{
    constexpr f32 kNoSpeed = 1e-6f; // squared
    const MotionRecord &motion = mManager.mMotion;
    const Vector3 way = motion.mPlace.mPosition - motion.mStepStart.mPosition;
    if (mStallLimit <= 0)
    {
        return false;
    }
    if (Dot3(way, way) >= mStallTolerance || Dot3(motion.mVelocity, motion.mVelocity) < kNoSpeed)
    {
        mManager.mStallTime = 0;
        return false;
    }
    mManager.mStallTime += time;
    return mManager.mStallTime >= mStallLimit;
}

Move *Move::Update()
{
    const f32 time = gFrameTimer.mScaledFrameTime;
    UpdateRequestTargets();
    Tick(time);
    const bool isFinished = IsFinished();
    Move *next = FindNextMove(isFinished);
    if (!next && !mIsContinuous && !isFinished)
    {
        if (IsStalled(time))
        {
            End();
            return nullptr;
        }
        return this;
    }
    if (isFinished && !mHasFinished)
    {
        Finish();
    }
    if (!next)
    {
        return mIsHolding || (mIsContinuous && !isFinished) ? this : nullptr;
    }
    if (mIsHolding)
    {
        End();
    }
    else if (!isFinished)
    {
        Finish();
    }
    if (!next->Begin({}))
    {
        return nullptr;
    }
    next->SendStartMessage();
    return next;
}

void Move::PostAnnouncement(MessageId id) const
{
    MoveRequestPayload payload;
    payload.mMove = mId;
    payload.mFlags = MoveAnnounced;
    if (EntityMessage *message = CreateEntityMessage(id, payload))
    {
        message->mAddress = message->mSecondId = mManager.GetOwnerId();
        message->mReliable = true;
        PostEntityMessage(message);
    }
}

void Move::SendStartMessage()
{
    if (!mHasSilentStart && mManager.IsAnnounced())
    {
        PostAnnouncement(MessageId::RequestMove);
    }
}

void Move::End()
{
    if (!mIsAborting && mManager.IsPlayerControlled(mManager.GetOwnerId()))
    {
        PostAnnouncement(MessageId::EndMove);
    }
    ReleaseRequests();
}

void Move::Finish()
{
    mHasFinished = true;
    if (!mHasSilentFinish && mManager.IsPlayerControlled(mManager.GetOwnerId()))
    {
        PostAnnouncement(MessageId::MoveFinished);
    }
    ReleaseRequests();
}

void Move::ReleaseRequests()
{
    mAnimation.Release();
    mPosition = {};
    mOrientation = {};
    mPositionMode = PositionMode::Free;
}

bool Move::IsRequestReady(const MoveRequestState &request) const
{
    if (!request.mIsUsed || request.mState != RequestState::Waiting)
    {
        return false;
    }
    switch (request.mStartCondition)
    {
    case StartCondition::AtOnce:
        return true;
    case StartCondition::AfterOrientation:
        return !mOrientation.IsOpen();
    case StartCondition::AfterPosition:
        return !mPosition.IsOpen();
    case StartCondition::AfterAnimation:
        return !mAnimation.IsOpen();
    }
    return false;
}

bool Move::StartAnimation()
{
    if (!IsRequestReady(mAnimation))
    {
        return false;
    }
    if (!mAnimation.Play(mManager.FindAnimationTree(), mIsHolding))
    {
        End();
        return false;
    }
    MotionRecord &motion = mManager.mMotion;
    mAnimation.GetRoot(0, motion.mRootStart);
    mAnimation.GetRoot(1, motion.mRootEnd);
    motion.mPreviousRoot = motion.mRoot = motion.mRootStart;
    return true;
}

void Move::UpdateRequestTargets()
{
    StartAnimation();
    const MotionRecord &motion = mManager.mMotion;
    if (IsRequestReady(mOrientation))
    {
        mOrientation.StartOrientationTarget(motion.mPlace.mOrientation, motion);
    }
    if (IsRequestReady(mPosition))
    {
        mPosition.StartPositionTarget(motion.mPlace.mPosition);
    }
}

void Move::Tick(f32 time)
{
    if (!TickAnimation(time))
    {
        OnAnimationDone();
    }
    if (!TickOrientation(time))
    {
        OnOrientationDone();
    }
    if (!TickPosition(time))
    {
        OnPositionDone();
    }
}

bool Move::TickAnimation(f32 time)
{
    if (!mAnimation.mIsUsed || mAnimation.mState == RequestState::Done)
    {
        return false;
    }
    if (mAnimation.mState == RequestState::Waiting)
    {
        return true;
    }
    if (!mAnimation.Advance(time))
    {
        return false;
    }
    MotionRecord &motion = mManager.mMotion;
    motion.mPreviousRoot = motion.mRoot;
    mAnimation.GetRoot(mAnimation.GetProgress(), motion.mRoot);
    return true;
}

bool Move::TickOrientation(f32 time)
{
    if (!mOrientation.mIsUsed)
    {
        MotionRecord &motion = mManager.mMotion;
        if (mAnimation.mIsUsed && mAnimation.mState == RequestState::Running)
        {
            motion.SetMotionOrientation(
                motion.mPlace.mOrientation *
                (ConjugateQuaternion(motion.mPreviousRoot.mOrientation) * motion.mRoot.mOrientation));
        }
        return false;
    }
    if (mOrientation.mState == RequestState::Waiting)
    {
        return true;
    }
    Quaternion orientation;
    const bool isOnTheWay = GetOrientationDelta(time, orientation);
    mManager.mMotion.SetMotionOrientation(orientation);
    return isOnTheWay;
}

bool Move::TickPosition(f32 time)
{
    if (mPosition.mIsUsed && mPosition.mState == RequestState::Waiting)
    {
        return true;
    }
    if (mPosition.mIsUsed && mPositionMode != PositionMode::Velocity)
    {
        Vector3 position;
        const bool isOnTheWay = GetPositionDelta(time, position);
        mManager.mMotion.ApplyMotionPosition(time, position);
        return isOnTheWay;
    }
    Vector3 velocity;
    const bool isOnTheWay = GetMotionVelocity(time, velocity);
    if (mPositionMode != PositionMode::Place) // that mode holds him in place
    {
        mManager.mMotion.IntegrateMotionVelocity(time, velocity);
    }
    return isOnTheWay;
}

bool Move::GetPositionDelta(f32 time, Vector3 &outPosition)
{
    const MotionRecord &motion = mManager.mMotion;
    bool isOnTheWay;
    if (mAnimation.mIsUsed && mPosition.mPath != PathKind::Straight)
    {
        // The clip's path is relative to its owner's orientation.
        const RotationDriver &turn = mOrientation.mTurn;
        const bool isBent = mOrientation.mIsUsed && mOrientation.GetPath() == PathKind::EndsAtTarget;
        const Quaternion now = !mOrientation.mIsUsed ? motion.mPlace.mOrientation
                               : isBent              ? turn.mPathAnchor
                                                     : turn.mCurrent;
        const Quaternion end = !mOrientation.mIsUsed ? motion.mPlace.mOrientation
                               : isBent              ? turn.mPathEnd
                                                     : turn.mTarget;
        isOnTheWay = mPosition.TickPath(time, motion.mRoot.mPosition, motion.mRootEnd.mPosition, now, end);
    }
    else
    {
        isOnTheWay = mPosition.Tick(time);
    }
    outPosition = mPosition.mOutput;
    return isOnTheWay;
}

bool Move::GetOrientationDelta(f32 time, Quaternion &outOrientation)
{
    const MotionRecord &motion = mManager.mMotion;
    const bool isOnTheWay = mAnimation.mIsUsed && mOrientation.GetPath() != PathKind::Straight
                                ? mOrientation.TickPath(time, motion.mRoot.mOrientation, motion.mRootEnd.mOrientation)
                                : mOrientation.Tick(time);
    outOrientation = mOrientation.mTurn.mOutput;
    return isOnTheWay;
}

bool Move::GetMotionVelocity(f32 time, Vector3 &outVelocity)
{
    outVelocity = {};
    Vector3 root;
    const bool hasRoot = mAnimation.mIsUsed && mAnimation.GetRootVelocity(root);
    if (hasRoot)
    {
        root = ToWorld(mManager.GetOwner().GetOrientation(), root);
    }
    if (!mPosition.mIsUsed)
    {
        outVelocity = root;
        return false;
    }
    if (mAnimation.mIsUsed && mPosition.mPath != PathKind::Straight)
    {
        return false;
    }
    constexpr f32 kShortest = 1e-4f;
    if (mPosition.mFollowsRoot && hasRoot)
    {
        outVelocity = root;
    }
    else if (mAnimation.mIsUsed && mPosition.mDuration > kShortest && mPosition.mState != RequestState::Done)
    {
        outVelocity = (mPosition.mTarget - mPosition.mStart) / mPosition.mDuration;
    }
    return mPosition.TickVelocity(time, outVelocity);
}

void Move::OnAnimationDone()
{
    if (!mAnimation.IsOpen())
    {
        return;
    }
    mAnimation.mState = RequestState::Done;
    MotionRecord &motion = mManager.mMotion;
    motion.mPreviousRoot = motion.mRoot;
    motion.mRoot = motion.mRootEnd;
}

void Move::OnOrientationDone()
{
    mOrientation.mState = RequestState::Done;
}

void Move::OnPositionDone()
{
    if (mPosition.mState == RequestState::Running)
    {
        mPosition.mState = RequestState::Done;
    }
}
}
