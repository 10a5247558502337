#pragma once

#include "animation/animation_tree.h"

namespace Kovra
{
/// Plays one clip on top of a model's other animation, for moves. Reports its progress and the root's movement, and
/// fades back to the animation below.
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

    /// Returns false if there is no such clip.
    bool Play(AnimationTree &tree, bool loops);
    /// Returns false if the clip has ended or was removed.
    bool Update() const;
    /// Ends a loop at its current position, or later by the time of the fade-out.
    void Release();
    /// Removes the clip at once, unless mIsPersistent.
    void Stop();
    /// Call it after changing the blend times.
    void ApplyBlendTimes();

    /// Returns true if the clip has a part for its variation.
    bool ShowsVariation() const;
    bool IsOn(const AnimationTree &tree) const { return mTree == &tree; }
    Status GetStatus() const { return mStatus; }
    /// Returns null once the clip has been removed.
    AnimationClipPlayer *GetNode() const;
    const AnimationClip *GetClip() const { return FindAnimationClip(mClip); }
    f32 GetPosition() const; // 0 to 1

    NameHash mClip = 0;
    u32 mNodeFlags = 0;
    u32 mPriority = 0x20000; // above locomotion, below hand actions, aim and hits
    u32 mLayer = 0;          // blend node that fades in its place, until others cover it; 0: none
    f32 mBlendTime = 0.2f;   // seconds
    f32 mFadeOutTime = 0;
    f32 mRangeStart = 0, mRangeEnd = 1;
    f32 mDuration = -1;       // seconds for one pass, instead of the clip's own duration
    bool mCrossFades = false; // plays during the fade-in; else starts after it
    bool mIsPersistent = false;
    bool mHasRootTranslation = true;
    bool mHasRootRotation = true;
    /// An additive clip on top, held at mVariationPlace (0 to 1). It has full weight while the main clip has
    /// ClipTag::StillBusy, and fades towards the clip's ends. Only for clips that fade out.
    NameHash mVariation = 0;
    f32 mVariationPlace = 0;

private:
    AnimationBlendNode *AddGroup(AnimationTree &tree) const;
    void AddVariation(AnimationTree &tree, AnimationBlendNode &group) const;
    EnvelopeWeightModifier *GetFade() const;

    AnimationTree *mTree = nullptr;
    u32 mNode = 0;
    bool mIsGrouped = false; // grouped with a variation
    Status mStatus = Status::Idle;
};
}
