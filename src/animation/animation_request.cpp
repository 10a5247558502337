#include "animation/animation_request.h"

#include "animation/clip_tags.h"
#include "animation/facial_animation.h"

#include <new>

namespace Kovra
{
namespace
{
constexpr u32 kGroupId = 0xAC1BFD49;
constexpr u32 kClipPriority = 0x30000, kVariationPriority = 0x28000; // in the group
constexpr u32 kGroupFlags = AnimationNode::Active | AnimationNode::RemoveWhenFinished | AnimationNode::AutomaticId |
                            AnimationNode::RemoveOnCommand;

/// Full while the clip before it is in a part of its length, and fading towards both of the clip's ends.
class PartWeightModifier final : public AnimationWeightModifier
{
public:
    PartWeightModifier(f32 start, f32 end) : AnimationWeightModifier(0), mStart(start), mEnd(end) {}
    void Update(f32, AnimationNode &previous) override
    {
        const AnimationClipPlayer *clip = previous.AsPlayer();
        const f32 place = clip ? clip->GetPosition() : 0;
        mWeight = place < mStart ? place / mStart : place > mEnd ? (1 - place) / (1 - mEnd) : 1;
    }
    AnimationWeightModifier *Clone() const override { return new (std::nothrow) PartWeightModifier(*this); }

private:
    const f32 mStart, mEnd;
};
}

static const TagRange *FindBusyPart(const AnimationClip *clip)
{
    if (!clip)
    {
        return nullptr;
    }
    for (const TagRange &range : clip->mTagRanges)
    {
        if (range.mTags & ClipTag::StillBusy)
        {
            return &range;
        }
    }
    return nullptr;
}

bool AnimationRequest::ShowsVariation() const
{
    return FindAnimationClip(mVariation) && FindBusyPart(GetClip());
}

/// Adds a group for the clip and the variation on top of it, so that they fade as one. Returns null if no group is
/// needed.
AnimationBlendNode *AnimationRequest::AddGroup(AnimationTree &tree) const
{
    if (mFadeOutTime <= 0 || !ShowsVariation())
    {
        return nullptr;
    }
    auto *link = new ChildEnvelopeModifier(mBlendTime, mFadeOutTime, false, mCrossFades, mCrossFades, false);
    link->mPlayOnHold = !mCrossFades;
    return AddAnimationBlendNode(tree, kGroupId, kGroupFlags, mPriority, link);
}

void AnimationRequest::AddVariation(AnimationTree &tree, AnimationBlendNode &group) const
{
    const TagRange &part = *FindBusyPart(GetClip());
    AnimationClipPlayer *player =
        AddAnimationPlayerAutoId(tree,
                                 AnimationNode::Active | AnimationNode::RemoveOnCommand | AnimationNode::Overlay,
                                 kVariationPriority,
                                 mVariation,
                                 new PartWeightModifier(part.mStart, part.mEnd),
                                 &group);
    if (player)
    {
        SetAnimationNodePosition(*player, mVariationPlace);
        SetPlayerRangeEnd(*player, mVariationPlace); // it ends there, also when its group is told to play
    }
}

bool AnimationRequest::Play(AnimationTree &tree, bool loops)
{
    AnimationBlendNode *layer = mLayer ? FindBlendNode(tree, mLayer) : nullptr;
    AnimationBlendNode *group = layer ? layer : AddGroup(tree);
    EnvelopeWeightModifier *link = mCrossFades ? new CrossFadeEnvelopeModifier(mBlendTime, mFadeOutTime)
                                               : new EnvelopeWeightModifier(mBlendTime, mFadeOutTime);
    link->mPlayOnHold = !mCrossFades;
    const bool goesByItself = mFadeOutTime <= 0 && !loops && !mIsPersistent;
    const u32 flags = mNodeFlags | AnimationNode::Active | loops * AnimationNode::Loop |
                      mHasRootTranslation * AnimationNode::RootTranslation |
                      mHasRootRotation * AnimationNode::RootRotation |
                      (mHasRootTranslation || mHasRootRotation) * AnimationNode::RootTransform |
                      (goesByItself ? AnimationNode::RemoveWhenFinished : AnimationNode::RemoveOnCommand);
    AnimationClipPlayer *player =
        AddAnimationPlayerAutoId(tree, flags, group ? kClipPriority : mPriority, mClip, link, group);
    if (!player || !player->GetClip())
    {
        RemoveAnimationNode(player);
        RemoveAnimationNode(group);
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
    if (mCrossFades || (!player->mOwnLink && !group))
    {
        player->RequestPlay();
    }
    if (group && ShowsVariation())
    {
        AddVariation(tree, *group);
    }
    PlayFaceWithClip(tree, mClip);
    mTree = &tree;
    mNode = player->mId;
    mIsGrouped = group && !layer;
    mStatus = Status::Playing;
    return true;
}

/// Returns the fade of all that the request plays, or null if it has none.
EnvelopeWeightModifier *AnimationRequest::GetFade() const
{
    const AnimationClipPlayer *player = GetNode();
    AnimationWeightModifier *link = !player ? nullptr : mIsGrouped ? player->mParent->mOwnLink : player->mOwnLink;
    return link && link->IsEnvelope() ? static_cast<EnvelopeWeightModifier *>(link) : nullptr;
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
    if (!player || !player->HasFlag(AnimationNode::Loop) || !GetFade())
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
    if (AnimationClipPlayer *player = mIsPersistent ? nullptr : GetNode())
    {
        RemoveAnimationNode(mIsGrouped ? static_cast<AnimationNode *>(player->mParent) : player);
    }
    mTree = nullptr;
    mNode = 0;
    mIsGrouped = false;
    mStatus = Status::Idle;
}

void AnimationRequest::ApplyBlendTimes()
{
    if (EnvelopeWeightModifier *fade = GetFade())
    {
        SetEnvelopeTimes(*fade, mBlendTime, mFadeOutTime);
    }
}

f32 AnimationRequest::GetPosition() const
{
    const AnimationClipPlayer *player = GetNode();
    return player ? player->GetPosition() : 0;
}
}
