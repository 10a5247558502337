#include "animation/animation_request.h"

#include "animation/root_motion.h"

namespace Kovra
{
bool AnimationRequest::Play(AnimationTree &tree, bool loops)
{
    EnvelopeWeightModifier *link = mCrossFades ? new CrossFadeEnvelopeModifier(mBlendTime, mFadeOutTime)
                                               : new EnvelopeWeightModifier(mBlendTime, mFadeOutTime);
    link->mPlayOnHold = !mCrossFades;
    const bool goesByItself = mFadeOutTime <= 0 && !loops && !mIsPersistent;
    const u32 flags = mNodeFlags | AnimationNode::Active | loops * AnimationNode::Loop |
                      mHasRootTranslation * AnimationNode::RootTranslation |
                      mHasRootRotation * AnimationNode::RootRotation |
                      (mHasRootTranslation || mHasRootRotation) * AnimationNode::RootTransform |
                      (goesByItself ? AnimationNode::RemoveWhenFinished : AnimationNode::RemoveOnCommand);
    AnimationBlendNode *parent = mParentId ? FindBlendNode(tree, mParentId) : nullptr;
    AnimationClipPlayer *player = AddAnimationPlayerAutoId(tree, flags, mPriority, mClip, link, parent);
    if (!player || !player->GetClip())
    {
        RemoveAnimationNode(player);
        return false;
    }
    SetPlayerDuration(*player, mDuration);
    mDuration = -1;
    SetPlayerRangeEnd(*player, mRangeEnd);
    SetPlayerRangeStart(*player, mRangeStart);
    if (mRangeStart > 0)
    {
        SetAnimationNodePosition(*player, mRangeStart, true);
    }
    if (mCrossFades || !player->mOwnLink)
    {
        player->RequestPlay();
    }
    mTree = &tree;
    mNode = player->mId;
    mStatus = Status::Playing;
    return true;
}

AnimationClipPlayer *AnimationRequest::GetNode() const
{
    return mTree && mNode ? FindAnimationNode(*mTree, mNode) : nullptr;
}

bool AnimationRequest::Update() const
{
    const AnimationClipPlayer *player = GetNode();
    return player && !player->IsFinished();
}

void AnimationRequest::Release()
{
    AnimationClipPlayer *player = GetNode();
    if (!player || !player->HasFlag(AnimationNode::Loop) || !player->mOwnLink || !player->mOwnLink->IsEnvelope())
    {
        return;
    }
    if (mFadeOutTime <= 0)
    {
        player->RequestFinish();
        return;
    }
    const f32 rest = mCrossFades && player->GetDuration() > 0 ? mFadeOutTime / player->GetDuration() : 0;
    SetAnimationNodeStopPosition(*player, player->GetPosition() + rest);
}

void AnimationRequest::Stop()
{
    if (!mIsPersistent)
    {
        RemoveAnimationNode(GetNode());
    }
    mTree = nullptr;
    mNode = 0;
    mStatus = Status::Idle;
}

void AnimationRequest::ApplyBlendTimes()
{
    const AnimationClipPlayer *player = GetNode();
    if (player && player->mOwnLink && player->mOwnLink->IsEnvelope())
    {
        SetEnvelopeTimes(static_cast<EnvelopeWeightModifier &>(*player->mOwnLink), mBlendTime, mFadeOutTime);
    }
}

f32 AnimationRequest::GetClipLength() const
{
    const AnimationClip *clip = GetClip();
    return clip ? clip->mDuration : 0;
}

f32 AnimationRequest::GetPosition() const
{
    const AnimationClipPlayer *player = GetNode();
    return player ? player->GetPosition() : 0;
}

bool AnimationRequest::GetRootTransform(f32 time, BoneTransform &outTransform) const
{
    const AnimationClip *clip = GetClip();
    return clip && SampleRootTrack(*clip, mTree ? mTree->mSkeleton : nullptr, time, false, outTransform);
}

bool AnimationRequest::GetRootTranslation(f32 time, Vector3 &outVelocity) const
{
    const AnimationClip *clip = GetClip();
    Vector3 axis;
    f32 speed;
    return clip && GetClipRootRates(*clip, mTree ? mTree->mSkeleton : nullptr, time, outVelocity, axis, speed);
}

bool AnimationRequest::GetRootRotation(f32 time, Vector3 &outAxis, f32 &outSpeed) const
{
    const AnimationClip *clip = GetClip();
    Vector3 velocity;
    return clip && GetClipRootRates(*clip, mTree ? mTree->mSkeleton : nullptr, time, velocity, outAxis, outSpeed);
}
}
