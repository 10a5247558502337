#include "animation/weight_modifier.h"

#include "animation/animation_node.h"
#include "animation/animation_tree.h"

#include <algorithm>
#include <new>

namespace Kovra
{
AnimationView gAnimationView;

AnimationWeightModifier::AnimationWeightModifier(const AnimationWeightModifier &other)
    : mWeight(other.mWeight), mDistanceFactor(other.mDistanceFactor), mFadeDistance(other.mFadeDistance),
      mFadeRate(other.mFadeRate), mFlags(other.mFlags)
{
}

void AnimationWeightModifier::UpdateDistance()
{
    const Vector3 *place = mNode ? mNode->mTree->mPlace : nullptr;
    if (!place || mFadeDistance >= 1e30f)
    {
        mDistanceFactor = 1;
        return;
    }
    const f32 distance = Length3(*place - gAnimationView.mPosition) * 2 * gAnimationView.mHalfFieldOfView;
    const f32 factor = (mFadeDistance - distance) * mFadeRate;
    mDistanceFactor = factor > 0 ? std::min(factor, 1.0f) : 0;
}

void AnimationWeightModifier::Synchronise(AnimationNode &previous)
{
    if (mFlags & SyncToPrevious)
    {
        mNode->Command(AnimationCommand::Follow, &previous);
    }
}

void AnimationWeightModifier::Update(f32, AnimationNode &previous)
{
    Synchronise(previous);
    UpdateDistance();
}

AnimationWeightModifier *AnimationWeightModifier::Clone() const
{
    return new (std::nothrow) AnimationWeightModifier(*this);
}

void SetWeightModifierDistanceFade(AnimationWeightModifier &link, f32 nearDistance, f32 farDistance)
{
    link.mFadeDistance = farDistance;
    link.mFadeRate = farDistance > nearDistance ? 1 / (farDistance - nearDistance) : 1e30f;
}

void TimedFadeOutModifier::Update(f32 dt, AnimationNode &)
{
    if (!mStartNow && !mNode->IsFinished())
    {
        return;
    }
    mStartWeight = mStartWeight < 0 ? mWeight : mStartWeight;
    mElapsed += dt;
    if (mElapsed < mDuration)
    {
        mWeight = (1 - EvaluateEasing(mElapsed / mDuration, mFadeCurve)) * mStartWeight;
        return;
    }
    mNode->Command(AnimationCommand::FinishAndRemove);
    mWeight = 0;
}

AnimationWeightModifier *TimedFadeOutModifier::Clone() const
{
    TimedFadeOutModifier *link = new (std::nothrow) TimedFadeOutModifier(*this);
    if (link)
    {
        link->mFlags &= SyncToPrevious;
        link->mStartNow = false;
    }
    return link;
}

void EnvelopeWeightModifier::SetPending(Phase phase)
{
    mPendingPhase = phase;
    mIsPhasePending = true;
}

void EnvelopeWeightModifier::ChangePhase(Phase phase, AnimationNode *previous)
{
    EnterPhase(phase, previous);
    mPhase = phase;
    mPendingPhase = phase;
    mIsPhasePending = false;
    mElapsed = 0;
}

void EnvelopeWeightModifier::Update(f32 dt, AnimationNode &previous)
{
    // One long frame may pass through several phases. A frame without time still enters a phase that waits.
    f32 remaining = dt;
    while (remaining > 0 || mIsPhasePending)
    {
        if (mIsPhasePending)
        {
            ChangePhase(mPendingPhase, &previous);
        }
        Synchronise(previous);
        UpdateDistance();
        f32 consumed = remaining;
        switch (mPhase)
        {
        case Phase::Off:
            break;
        case Phase::FadeIn:
            consumed = StepFadeIn(remaining);
            break;
        case Phase::Hold:
            consumed = StepHold(remaining);
            break;
        case Phase::FadeOut:
            consumed = StepFadeOut(remaining);
            break;
        }
        consumed = std::max(consumed, 0.0f);
        mElapsed += consumed;
        remaining -= consumed;
    }
}

f32 EnvelopeWeightModifier::StepFadeIn(f32 remaining)
{
    const f32 time = mElapsed + remaining;
    if (mFadeInTime > time)
    {
        SetPhaseProgress(time / mFadeInTime);
        return remaining;
    }
    SetPhaseProgress(1);
    SetPending(Phase::Hold);
    return mFadeInTime - mElapsed;
}

f32 EnvelopeWeightModifier::StepHold(f32 remaining)
{
    const f32 left = mNode->GetRemainingTime();
    if (remaining > left && mFadeOutTime > 0)
    {
        SetPending(Phase::FadeOut);
        return left;
    }
    return remaining;
}

f32 EnvelopeWeightModifier::StepFadeOut(f32 remaining)
{
    const f32 time = mElapsed + remaining;
    if (mFadeOutTime > time)
    {
        SetPhaseProgress(1 - time / mFadeOutTime);
        return remaining;
    }
    SetPhaseProgress(0);
    SetPending(Phase::Off);
    return mFadeOutTime > 0 ? mFadeOutTime - mElapsed : remaining;
}

void EnvelopeWeightModifier::SetPhaseProgress(f32 progress)
{
    mWeight = mPhase == Phase::FadeOut ? 1 - EvaluateEasing(1 - progress, mFadeOutCurve)
                                       : EvaluateEasing(progress, mFadeInCurve);
}

void EnvelopeWeightModifier::EnterHold()
{
    if (mHoldPaused)
    {
        mNode->Command(AnimationCommand::Pause);
    }
    else if (mFlags & SyncToPrevious || mPlayOnHold)
    {
        mNode->Command(AnimationCommand::Play);
    }
}

void EnvelopeWeightModifier::EnterPhase(Phase phase, AnimationNode *)
{
    switch (phase)
    {
    case Phase::Off:
        mNode->Command(AnimationCommand::FinishAndRemove);
        break;
    case Phase::FadeIn:
        mNode->Command(AnimationCommand::Pause);
        break;
    case Phase::Hold:
        EnterHold();
        if (!mNode->IsOverlay())
        {
            FinishCoveredSiblings(*this);
        }
        break;
    case Phase::FadeOut:
        break;
    }
}

void EnvelopeWeightModifier::Detach()
{
    // A fade-in that is cut short counts as done.
    const bool isFadingIn = mPhase == Phase::FadeIn || (mIsPhasePending && mPendingPhase == Phase::FadeIn);
    AnimationNode *previous = isFadingIn && mNode ? GetPreviousSibling(*mNode) : nullptr;
    if (previous)
    {
        EnterPhase(Phase::Hold, previous);
    }
}

AnimationWeightModifier *EnvelopeWeightModifier::Clone() const
{
    return new (std::nothrow) EnvelopeWeightModifier(*this);
}

AnimationWeightModifier *CrossFadeEnvelopeModifier::Clone() const
{
    return new (std::nothrow) CrossFadeEnvelopeModifier(*this);
}

f32 CrossFadeEnvelopeModifier::StepHold(f32 remaining)
{
    const f32 left = mNode->GetRemainingTime();
    if (mFadeOutTime > left)
    {
        SetPending(Phase::FadeOut);
        return std::min(remaining, left);
    }
    return remaining;
}

f32 CrossFadeEnvelopeModifier::StepFadeOut(f32 remaining)
{
    if (mFadeOutTime - mElapsed > remaining)
    {
        SetPhaseProgress(1 - (mElapsed + remaining) / mFadeOutTime);
        return remaining;
    }
    SetPhaseProgress(0);
    SetPending(Phase::Off);
    return mFadeOutTime - mElapsed;
}

void CrossFadeEnvelopeModifier::EnterPhase(Phase phase, AnimationNode *previous)
{
    if (phase == Phase::FadeIn)
    {
        mNode->Command(AnimationCommand::Play);
        return;
    }
    EnvelopeWeightModifier::EnterPhase(phase, previous);
}

AnimationWeightModifier *ScaledEnvelopeModifier::Clone() const
{
    return new (std::nothrow) ScaledEnvelopeModifier(*this);
}

void ScaledEnvelopeModifier::SetPhaseProgress(f32 progress)
{
    EnvelopeWeightModifier::SetPhaseProgress(progress);
    mWeight *= mScale;
}

void ScaledEnvelopeModifier::EnterPhase(Phase phase, AnimationNode *previous)
{
    if (phase != Phase::Hold)
    {
        CrossFadeEnvelopeModifier::EnterPhase(phase, previous);
    }
}

AnimationWeightModifier *ChildEnvelopeModifier::Clone() const
{
    ChildEnvelopeModifier *link = new (std::nothrow) ChildEnvelopeModifier(*this);
    if (link)
    {
        link->mRestarted = false;
    }
    return link;
}

void ChildEnvelopeModifier::WatchChildren(AnimationNode &previous)
{
    const AnimationBlendNode *group = mNode->AsBlendNode();
    if (!group)
    {
        return;
    }
    bool isPlaying = false;
    for (const AnimationNode *child : group->mChildren)
    {
        isPlaying |= !child->IsFinished() && (!mWaitForEnding || child->GetRemainingTime() >= mFadeOutTime);
    }
    const bool isIn = mPhase == Phase::FadeIn || mPhase == Phase::Hold;
    if (isPlaying && !isIn)
    {
        mRestarted = mPhase == Phase::FadeOut;
        ChangePhase(Phase::FadeIn, &previous);
        mElapsed = mFadeInTime * mWeight;
    }
    else if (!isPlaying && isIn && !group->mChildren.IsEmpty())
    {
        ChangePhase(Phase::FadeOut, &previous);
        mElapsed = mFadeOutTime * (1 - mWeight);
    }
    else if (!isPlaying && isIn)
    {
        SetPending(Phase::Off);
        SetPhaseProgress(0);
    }
}

void ChildEnvelopeModifier::Update(f32 dt, AnimationNode &previous)
{
    WatchChildren(previous);
    EnvelopeWeightModifier::Update(dt, previous);
}

void ChildEnvelopeModifier::EnterPhase(Phase phase, AnimationNode *previous)
{
    switch (phase)
    {
    case Phase::Off:
    {
        // The group itself goes, even if it is one that can't be finished from outside.
        const u32 flag = mNode->AsBlendNode() ? mNode->mFlags & AnimationNode::FinishOnlyCovered : 0;
        mNode->mFlags &= ~flag;
        mNode->Command(AnimationCommand::FinishAndRemove);
        mNode->mFlags |= flag;
        break;
    }
    case Phase::FadeIn:
        if (mPlayOnFadeIn)
        {
            mNode->Command(AnimationCommand::Play);
        }
        break;
    case Phase::Hold:
        if (mRestarted)
        {
            break;
        }
        EnterHold();
        if (!mKeepPrevious && !mNode->IsOverlay() && previous)
        {
            previous->Command(AnimationCommand::FinishCovered);
        }
        break;
    case Phase::FadeOut:
        break;
    }
}

void SetEnvelopeTimes(EnvelopeWeightModifier &link, f32 fadeInTime, f32 fadeOutTime)
{
    link.mFadeInTime = fadeInTime;
    link.mFadeOutTime = fadeOutTime;
    if (link.mPhase == EnvelopeWeightModifier::Phase::FadeIn)
    {
        link.mElapsed = InvertEasing(link.mWeight, link.mFadeInCurve) * fadeInTime;
    }
    else if (link.mPhase == EnvelopeWeightModifier::Phase::FadeOut)
    {
        link.mElapsed = InvertEasing(1 - link.mWeight, link.mFadeOutCurve) * fadeOutTime;
    }
}

void ReplaceAnimationNodeLink(AnimationNode &node, AnimationWeightModifier *link)
{
    if (!node.mOwnLink)
    {
        delete link;
        return;
    }
    node.mOwnLink->Detach();
    delete node.mOwnLink;
    node.mOwnLink = link;
    link->mNode = &node;
}

void FinishCoveredSiblings(AnimationWeightModifier &link)
{
    if (link.mNode && link.mNode->mParent)
    {
        link.mNode->mParent->Command(AnimationCommand::FinishCovered, link.mNode);
    }
}
}
