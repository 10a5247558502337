#include "game/moves/framework/move_animation.h"

#include "animation/clip_player.h"
#include "core/maths/scalar.h"

#include <cmath>

namespace Kovra
{
f32 MoveAnimation::GetDuration() const
{
    const AnimationClip *clip = FindAnimationClip(mClip);
    return clip ? clip->mDuration * (mRangeEnd - mRangeStart) : 0;
}

bool MoveAnimation::Play(AnimationTree *tree, bool loops)
{
    if (mClip == 0)
    {
        return false;
    }
    mLoops = loops;
    mProgress = mRangeStart;
    mLastStep = 0;
    mState = RequestState::Running;
    if (tree)
    {
        mShown.mClip = mClip;
        mShown.mBlendTime = mBlendTime;
        mShown.mFadeOutTime = mBlendOutTime;
        mShown.mIsPersistent = true; // until Stop, or until the clip of the next move covers it
        mShown.mRangeStart = mRangeStart;
        mShown.mRangeEnd = mRangeEnd;
        mShown.mCrossFades = true; // it keeps time with the move
        mShown.Play(*tree, loops);
    }
    return true;
}

bool MoveAnimation::Advance(f32 time)
{
    const AnimationClip *clip = FindAnimationClip(mClip);
    if (!clip || clip->mDuration <= 0)
    {
        return false;
    }
    mLastStep = time;
    mProgress += time / clip->mDuration;
    if (mLoops)
    {
        mProgress -= mProgress < mRangeEnd ? 0 : std::fmin(mRangeEnd - mRangeStart, mProgress);
        return true;
    }
    mProgress = ClampValue(mProgress, mRangeStart, mRangeEnd);
    // What replaces it fades in over its last part.
    return mProgress < mRangeEnd - (mShown.mLayer && mBlends ? mBlendOutTime / clip->mDuration : 0);
}

void MoveAnimation::SkipTo(f32 progress)
{
    mProgress = progress;
    if (AnimationClipPlayer *player = mShown.GetNode())
    {
        SetAnimationNodePosition(*player, progress);
    }
}

void MoveAnimation::Stop(const AnimationTree &tree, f32 blendTime)
{
    if (!mShown.IsOn(tree) || mShown.mLayer)
    {
        return; // that model is gone, or the clips of standing and walking cover it
    }
    mShown.mFadeOutTime = blendTime;
    mShown.ApplyBlendTimes();
    AnimationClipPlayer *player = mShown.GetNode();
    if (mLoops || !player || player->GetDuration() <= 0)
    {
        mShown.Release();
    }
    else if (const f32 end = player->GetPosition() + blendTime / player->GetDuration(); end < mRangeEnd)
    {
        SetAnimationNodeStopPosition(*player, end);
    }
}

void MoveAnimation::Release()
{
    mIsUsed = false;
    mState = RequestState::Waiting;
    mStartCondition = StartCondition::AtOnce;
}

bool MoveAnimation::IsStill() const
{
    const AnimationClip *clip = mState == RequestState::Waiting ? nullptr : FindAnimationClip(mClip);
    return clip && clip->mKeys.GetCount() == 1;
}

u32 MoveAnimation::GetTags() const
{
    const AnimationClip *clip = mState == RequestState::Waiting ? nullptr : FindAnimationClip(mClip);
    u32 tags = 0;
    if (clip)
    {
        // Includes tags that were passed since the last frame: many last only a moment.
        const f32 before = clip->mDuration > 0 ? mProgress - mLastStep / clip->mDuration : mProgress;
        for (const TagRange &range : clip->mTagRanges)
        {
            const bool isInside = mProgress >= range.mStart && before <= range.mEnd;
            tags |= isInside && (range.mFlags & ClipMark::Forward) ? range.mTags : 0;
        }
    }
    return tags;
}

bool MoveAnimation::GetRoot(f32 progress, MotionPlace &outPlace) const
{
    outPlace = {};
    const AnimationClip *clip = FindAnimationClip(mClip);
    BoneTransform root;
    if (!clip || !SampleRootTrack(*clip, nullptr, progress, false, root))
    {
        return false;
    }
    outPlace = {root.mPosition, root.mRotation};
    return true;
}

bool MoveAnimation::GetRootVelocity(Vector3 &outVelocity) const
{
    const AnimationClip *clip = FindAnimationClip(mClip);
    MotionPlace now;
    MotionPlace before;
    if (!clip || mLastStep <= 0 || !GetRoot(mProgress, now) ||
        !GetRoot(ClampValue(mProgress - mLastStep / clip->mDuration, mRangeStart, mRangeEnd), before))
    {
        return false;
    }
    outVelocity = RotateVector3ByQuaternion(ConjugateQuaternion(before.mOrientation),
                                            (now.mPosition - before.mPosition) / mLastStep);
    return true;
}
}
