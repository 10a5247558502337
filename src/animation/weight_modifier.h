#pragma once

// The links between the children of a blend node. Each belongs to the node behind it and gives that its weight; the
// first child has none. Fades are links, and a link may start, pause and finish its node.

#include "core/maths/easing.h"
#include "core/maths/vector.h"
#include "core/types.h"

namespace Kovra
{
class AnimationNode;
class ChildEnvelopeModifier;

/// Where the picture is taken from, for what fades with distance.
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
        SyncToPrevious = 0x1, // the node follows the position of the one before it
        Layering = 0x2,       // changes go into the changes below them
        SeparateSpeed = 0x4,  // direction and speed of the root are blended each for itself
    };

    explicit AnimationWeightModifier(f32 weight = 1, bool sync = false) : mWeight(weight), mFlags(sync * SyncToPrevious)
    {
    }
    virtual ~AnimationWeightModifier() = default;
    AnimationWeightModifier &operator=(const AnimationWeightModifier &) = delete;

    virtual void Update(f32 dt, AnimationNode &previous);
    /// The link goes, its node too or not.
    virtual void Detach() {}
    virtual bool IsEnvelope() const { return false; }
    virtual ChildEnvelopeModifier *AsChildEnvelope() { return nullptr; }
    /// Without a node. Null when there is no memory.
    virtual AnimationWeightModifier *Clone() const;

    f32 GetFullWeight() const { return mWeight * mDistanceFactor; }

    AnimationNode *mNode = nullptr; // the one behind it, which owns it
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

/// Fades its node out, at once or when that has finished, and removes it.
class TimedFadeOutModifier final : public AnimationWeightModifier
{
public:
    explicit TimedFadeOutModifier(f32 duration) : mDuration(duration) {}
    /// A fade that begins now, at the weight that the node has.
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

/// Fades in, holds, and fades out when its node has ended. The node waits while it fades in.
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

    /// Seconds. Without a time to fade out the node stays until something else removes it.
    explicit EnvelopeWeightModifier(f32 fadeInTime, f32 fadeOutTime = 0, bool sync = false)
        : AnimationWeightModifier(0, sync), mFadeInTime(fadeInTime), mFadeOutTime(fadeOutTime)
    {
    }

    void Update(f32 dt, AnimationNode &previous) override;
    void Detach() override;
    bool IsEnvelope() const override { return true; }
    AnimationWeightModifier *Clone() const override;

    virtual void SetPhaseProgress(f32 progress);
    /// What entering a phase does to the node.
    virtual void EnterPhase(Phase phase, AnimationNode *previous);

    Phase mPhase = Phase::Off;
    Phase mPendingPhase = Phase::FadeIn;
    bool mIsPhasePending = true;
    bool mHoldPaused = false; // the node waits in Hold as well
    bool mPlayOnHold = false;
    Easing mFadeInCurve = Easing::Linear;
    Easing mFadeOutCurve = Easing::Linear;
    f32 mElapsed = 0; // in the phase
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

/// Changes over: the node plays while it fades in, and fades out so that the fade ends with it.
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

/// The same up to a certain weight. Finishes nothing below it.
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

/// For a blend node around clips: in while one of them plays, out when all have ended.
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
    bool mWaitForEnding; // a clip in its last moments, as long as the fade-out, doesn't count
    bool mKeepPrevious;  // doesn't finish the node before it
    bool mRestarted = false;

private:
    void WatchChildren(AnimationNode &previous);
};

/// The weight goes on without a jump.
void SetEnvelopeTimes(EnvelopeWeightModifier &link, f32 fadeInTime, f32 fadeOutTime);
/// Takes the new link over. A first child has none, and gets none.
void ReplaceAnimationNodeLink(AnimationNode &node, AnimationWeightModifier *link);
/// Finishes what the link's node hides now.
void FinishCoveredSiblings(AnimationWeightModifier &link);
}
