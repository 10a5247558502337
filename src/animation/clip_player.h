#pragma once

#include "animation/animation_node.h"

namespace Kovra
{
/// The state of a clip's event in the last update.
enum class ClipEventState
{
    Silent,
    Passed, // happened in the last update
    Inside, // in progress
};

/// Plays one clip. Positions are fractions of the clip's length.
class AnimationClipPlayer : public AnimationNode
{
public:
    enum State : u8
    {
        None, // nothing requested
        Paused,
        Playing,
        Finished,
    };

    AnimationClipPlayer(AnimationTree *tree, u32 id, u32 flags, u32 priority, NameHash clip);
    ~AnimationClipPlayer() override;

    u32 GetEventTags() const override;
    u32 SampleBones(const Skeleton &, const BoneRange &, f32 weight, bool layering, Pose *parent) override;
    u32 SampleRootMotion(const Skeleton &, f32 weight, bool layering, bool separateSpeed, Pose *parent) override;
    u32 ExtendBounds(Bounds &bounds) const override;
    bool Command(AnimationCommand command, const AnimationNode *node = nullptr) override;
    void Update(f32 dt, bool force) override;
    bool IsAdditive() const override { return mClip && mClip->IsAdditive(); }
    bool IsOverlay() const override { return HasFlag(Overlay); }
    bool IsFinished() const override { return mState == Finished; }
    bool IsReadyForRemoval() const override { return mIsReadyForRemoval; }
    f32 GetRemainingTime() const override { return mRemainingTime; }
    AnimationNode *CloneInto(AnimationTree &tree) const override;
    AnimationClipPlayer *AsPlayer() override { return this; }

    // These take effect with the next update, and return false if refused.
    bool RequestPlay();
    bool RequestPause();
    bool RequestFinish();

    /// The current time in the clip's tracks. Events and tags between the previous time and this one take effect.
    f32 GetTime() const { return mTime; }
    f32 GetPosition() const { return mPosition; }
    f32 GetDuration() const { return mDuration; }
    State GetState() const { return mState; }
    NameHash GetClipId() const { return mClipId; }
    /// Returns null if the clip isn't loaded.
    const AnimationClip *GetClip() const { return mClip; }
    /// True if the player hasn't finished and isn't about to.
    bool IsGoingOn() const { return mState != Finished && mPendingState != Finished; }

    bool mHasEvents = true; // false: its events are ignored

    // Returns false if the clip has no keys for the bone, which then stays unchanged.
    bool SampleBoneTransform(const Skeleton &skeleton, u32 bone, BoneTransform &outTransform);

protected:
    void CopyPlayback(const AnimationClipPlayer &source);

    const AnimationClip *mClip = nullptr;

private:
    friend void SetAnimationNodePosition(AnimationClipPlayer &, f32, bool);
    friend void SetAnimationNodeStopPosition(AnimationClipPlayer &, f32);
    friend void SetPlayerStartDelay(AnimationClipPlayer &, f32);
    friend void SetPlayerDuration(AnimationClipPlayer &, f32);
    friend void SetPlayerRangeStart(AnimationClipPlayer &, f32);
    friend void SetPlayerRangeEnd(AnimationClipPlayer &, f32);
    friend ClipEventState TestClipEvent(const AnimationClipPlayer &, const ClipEvent &);

    void BindPlayerClip();
    void RecomputePlayback(bool keepPrevious);
    void WrapPosition();
    bool HoldAtStop();
    void AdvancePosition(f32 dt);
    void FinishNext();
    bool IsTagged(const TagRange &range) const;
    bool HasSwept(f32 start, f32 end) const;
    bool SamplesPlainly() const;
    void SamplePlainBones(u32 first, u32 last, f32 weight, Pose &pose);
    bool GetRootRates(const Skeleton &, f32 time, Vector3 &outVelocity, Vector3 &outAxis, f32 &outSpeed) const;
    void BlendRootMotion(const Skeleton &, f32 weight, bool separateSpeed, Pose &pose) const;
    void AddRootMotion(const Skeleton &, f32 weight, Pose &pose) const;

    NameHash mClipId;
    f32 mDuration = 0; // seconds
    f32 mRate = 0;
    f32 mDelay = 0; // seconds
    f32 mRangeStart = 0;
    f32 mRangeEnd = 1;
    f32 mPosition = 0;
    f32 mStopPosition = 0; // above 1: in a later repetition
    f32 mTime = 0;
    f32 mPreviousTime = 0;
    f32 mRemainingTime = 0;
    u32 mRounds = 0;   // number of restarts in the last update
    f32 mStepTime = 0; // seconds by which the last update advanced the clip; 0: it didn't
    State mState = Paused;
    State mPendingState = None;
    bool mHasStop = false;
    bool mIsOver = false; // finished, and due for removal
    bool mIsReadyForRemoval = false;

    u16 *mKeyCache = nullptr; // one for each track
    const i16 *mBoneMap = nullptr;
};

/// Holds a pose captured from a tree.
class StoredPosePlayer final : public AnimationClipPlayer
{
public:
    /// Takes ownership of the clip.
    StoredPosePlayer(AnimationTree *tree, u32 id, u32 flags, u32 priority, AnimationClip *clip);
    ~StoredPosePlayer() override;
    AnimationNode *CloneInto(AnimationTree &tree) const override;
};

/// Ignores positions outside 0 to 1. keepPrevious: events and tags up to the new position still take effect.
void SetAnimationNodePosition(AnimationClipPlayer &player, f32 position, bool keepPrevious = false);
/// Sets the position where the clip finishes. 1.5 is the middle of the second repetition.
void SetAnimationNodeStopPosition(AnimationClipPlayer &player, f32 position);
/// Seconds; a negative delay starts that far into the clip.
void SetPlayerStartDelay(AnimationClipPlayer &player, f32 delay);
/// Seconds for the whole clip.
void SetPlayerDuration(AnimationClipPlayer &player, f32 duration);
void SetPlayerRangeStart(AnimationClipPlayer &player, f32 start);
void SetPlayerRangeEnd(AnimationClipPlayer &player, f32 end);

/// Reports each pass once, however long the update was.
ClipEventState TestClipEvent(const AnimationClipPlayer &player, const ClipEvent &event);

/// Calls visit(event, state) for each event that isn't silent.
template <class Visit>
void VisitClipEvents(const AnimationClipPlayer &player, Visit &&visit)
{
    if (!player.mHasEvents || !player.GetClip())
    {
        return;
    }
    for (const ClipEvent &event : player.GetClip()->mEvents)
    {
        const ClipEventState state = TestClipEvent(player, event);
        if (state != ClipEventState::Silent)
        {
            visit(event, state);
        }
    }
}
}
