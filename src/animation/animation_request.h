#pragma once

#include "animation/animation_tree.h"

namespace Kovra
{
/// One clip over all that a model does otherwise, for moves: plays it, says how far it has come and where it takes the
/// root, and lets what lies below come back.
///
///     request.mClip = clip;
///     request.Play(tree, false);
///     ... while (request.Update()) ...
///     request.Release(); // or Stop, at once
class AnimationRequest
{
public:
    enum class Status : u8
    {
        Idle,
        Playing,
        Done,
    };

    /// False when there is no such clip.
    bool Play(AnimationTree &tree, bool loops);
    /// False: it has ended, or is gone.
    bool Update() const;
    /// A loop ends here, or as much later as it takes to fade out.
    void Release();
    /// Takes it away, unless it is to keep its last pose.
    void Stop();
    /// After a change of the blend times.
    void ApplyBlendTimes();

    bool IsOn(const AnimationTree &tree) const { return mTree == &tree; }
    Status GetStatus() const { return mStatus; }
    /// Null once it is gone.
    AnimationClipPlayer *GetNode() const;
    const AnimationClip *GetClip() const { return FindAnimationClip(mClip); }
    f32 GetPosition() const; // 0 to 1

    NameHash mClip = 0;
    u32 mNodeFlags = 0;
    u32 mPriority = 0x20000; // over standing and going, under what hands do, aim and hits
    u32 mParentId = 0;       // of the blend node that it lies under; 0: the root
    f32 mBlendTime = 0.2f;   // seconds
    f32 mFadeOutTime = 0;
    f32 mRangeStart = 0, mRangeEnd = 1;
    f32 mDuration = -1;       // seconds, instead of the clip's own; once
    bool mCrossFades = false; // plays while it fades in; else it waits for that
    bool mIsPersistent = false;
    bool mHasRootTranslation = true;
    bool mHasRootRotation = true;
    /// A change that whoever plays it has on top of all he does: it stays where the clip has ClipTag::StillBusy. Held
    /// at a place of 0 to 1. Only for clips that fade out.
    NameHash mVariation = 0;
    f32 mVariationPlace = 0;

private:
    AnimationBlendNode *AddGroup(AnimationTree &tree, AnimationBlendNode *parent);
    void AddVariation(AnimationTree &tree, AnimationBlendNode &group) const;
    EnvelopeWeightModifier *GetFade() const;

    AnimationTree *mTree = nullptr;
    u32 mNode = 0;
    bool mIsGrouped = false; // with a variation
    Status mStatus = Status::Idle;
};
}
