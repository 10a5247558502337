#pragma once

// The links between the children of a blend node. Each belongs to the child after it and sets that child's weight; the
// first child has none. Fades are links, and a link may start, pause and finish its node.

#include "core/maths/easing.h"
#include "core/maths/vector.h"
#include "core/types.h"

namespace Kovra
{
class AnimationNode;
class ChildEnvelopeModifier;

/// The camera, for fades by distance.
struct AnimationView
{
    Vector3 mPosition;
    f32 mHalfFieldOfView = 0.5f; // radians
};
/// The renderer sets it once a frame.
extern AnimationView gAnimationView;

class AnimationWeightModifier
{
public:
    enum Flag : u32
    {
        SyncToPrevious = 0x1, // the node follows the position of its previous sibling
        Layering = 0x2,       // additive clips are merged into the additive pose below
        SeparateSpeed = 0x4,  // direction and speed of the root are blended separately
    };

    explicit AnimationWeightModifier(f32 weight = 1, bool sync = false) : mWeight(weight), mFlags(sync * SyncToPrevious)
    {
    }
    virtual ~AnimationWeightModifier() = default;
    AnimationWeightModifier &operator=(const AnimationWeightModifier &) = delete;

    virtual void Update(f32 dt, AnimationNode &previous);
    /// Called before the link is deleted, with or without its node.
    virtual void Detach() {}
    virtual bool IsEnvelope() const { return false; }
    virtual ChildEnvelopeModifier *AsChildEnvelope() { return nullptr; }
    /// Returns a copy without a node, or null if out of memory.
    virtual AnimationWeightModifier *Clone() const;

    f32 GetFullWeight() const { return mWeight * mDistanceFactor; }

    AnimationNode *mNode = nullptr; // the node whose weight this is, which owns the link
    f32 mWeight;
    f32 mDistanceFactor = 1;
    f32 mFadeDistance = 1e30f; // scaled by the field of view
    f32 mFadeRate = 1e30f;
    u32 mFlags;

protected:
    AnimationWeightModifier(const AnimationWeightModifier &other);
    void UpdateDistance();
    void Synchronise(AnimationNode &previous);
};

void SetWeightModifierDistanceFade(AnimationWeightModifier &link, f32 nearDistance, f32 farDistance);

/// Fades its node out, at once or when the node has finished, and removes it.
class TimedFadeOutModifier final : public AnimationWeightModifier
{
public:
    explicit TimedFadeOutModifier(f32 duration) : mDuration(duration) {}
    /// Begins the fade now, from the node's current weight.
    TimedFadeOutModifier(f32 duration, f32 startWeight)
        : AnimationWeightModifier(startWeight), mDuration(duration), mStartWeight(startWeight), mStartNow(true)
    {
    }

    void Update(f32 dt, AnimationNode &previous) override;
    AnimationWeightModifier *Clone() const override;

    f32 mElapsed = 0;
    f32 mDuration; // seconds
    f32 mStartWeight = -1;
    bool mStartNow = false;
    Easing mFadeCurve = Easing::Linear;
};

/// Fades in, holds, and fades out when its node has ended. The node is paused during the fade-in.
class EnvelopeWeightModifier : public AnimationWeightModifier
{
public:
    enum class Phase : u8
    {
        Off,
        FadeIn,
        Hold,
        FadeOut,
    };

    /// Times are in seconds. Without a fade-out time the node stays until other code removes it.
    explicit EnvelopeWeightModifier(f32 fadeInTime, f32 fadeOutTime = 0, bool sync = false)
        : AnimationWeightModifier(0, sync), mFadeInTime(fadeInTime), mFadeOutTime(fadeOutTime)
    {
    }

    void Update(f32 dt, AnimationNode &previous) override;
    void Detach() override;
    bool IsEnvelope() const override { return true; }
    AnimationWeightModifier *Clone() const override;

    virtual void SetPhaseProgress(f32 progress);
    /// Applies the effect of a new phase to the node.
    virtual void EnterPhase(Phase phase, AnimationNode *previous);

    Phase mPhase = Phase::Off;
    Phase mPendingPhase = Phase::FadeIn;
    bool mIsPhasePending = true;
    bool mHoldPaused = false; // the node stays paused in Hold
    bool mPlayOnHold = false;
    Easing mFadeInCurve = Easing::Linear;
    Easing mFadeOutCurve = Easing::Linear;
    f32 mElapsed = 0; // seconds in the phase
    f32 mFadeInTime;
    f32 mFadeOutTime;

protected:
    void SetPending(Phase phase);
    void ChangePhase(Phase phase, AnimationNode *previous);
    virtual f32 StepHold(f32 remaining);
    virtual f32 StepFadeOut(f32 remaining);
    void EnterHold();

private:
    f32 StepFadeIn(f32 remaining);
};

/// Cross-fades: the node plays during the fade-in, and its fade-out ends with the clip.
class CrossFadeEnvelopeModifier : public EnvelopeWeightModifier
{
public:
    using EnvelopeWeightModifier::EnvelopeWeightModifier;
    AnimationWeightModifier *Clone() const override;
    void EnterPhase(Phase phase, AnimationNode *previous) override;

protected:
    f32 StepHold(f32 remaining) override;
    f32 StepFadeOut(f32 remaining) override;
};

/// Cross-fades up to a given weight, without finishing the nodes below.
class ScaledEnvelopeModifier final : public CrossFadeEnvelopeModifier
{
public:
    ScaledEnvelopeModifier(f32 scale, f32 fadeInTime, f32 fadeOutTime)
        : CrossFadeEnvelopeModifier(fadeInTime, fadeOutTime), mScale(scale)
    {
    }
    AnimationWeightModifier *Clone() const override;
    void SetPhaseProgress(f32 progress) override;
    void EnterPhase(Phase phase, AnimationNode *previous) override;

    f32 mScale;
};

/// For a blend node with clips: fades in while any of them plays, and out when all have ended.
class ChildEnvelopeModifier final : public CrossFadeEnvelopeModifier
{
public:
    ChildEnvelopeModifier(f32 fadeInTime, f32 fadeOutTime, bool sync, bool playOnFadeIn, bool waitForEnding,
                          bool keepPrevious)
        : CrossFadeEnvelopeModifier(fadeInTime, fadeOutTime, sync), mPlayOnFadeIn(playOnFadeIn),
          mWaitForEnding(waitForEnding), mKeepPrevious(keepPrevious)
    {
    }
    void Update(f32 dt, AnimationNode &previous) override;
    AnimationWeightModifier *Clone() const override;
    void EnterPhase(Phase phase, AnimationNode *previous) override;
    ChildEnvelopeModifier *AsChildEnvelope() override { return this; }

    bool mPlayOnFadeIn;
    bool mWaitForEnding; // starts the fade-out early, so that it ends with the last clip
    bool mKeepPrevious;  // doesn't finish the previous node
    bool mRestarted = false;

private:
    void WatchChildren(AnimationNode &previous);
};

/// Changes the times without a jump in weight.
void SetEnvelopeTimes(EnvelopeWeightModifier &link, f32 fadeInTime, f32 fadeOutTime);
/// Takes ownership of the new link. Deletes it for a first child, which has no link.
void ReplaceAnimationNodeLink(AnimationNode &node, AnimationWeightModifier *link);
/// Finishes the siblings that the link's node now hides.
void FinishCoveredSiblings(AnimationWeightModifier &link);
}
