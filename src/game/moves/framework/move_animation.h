#pragma once

#include "animation/animation_request.h"
#include "game/moves/framework/motion_targets.h"

namespace Kovra
{
/// The clip of a move: when it starts, how far it has come, where it takes its root. Times are fractions of its length.
/// A clip without data is over at once.
class MoveAnimation : public MoveRequestState
{
public:
    NameHash mClip = 0;
    u32 mParameters[5] = {}; // speed, aim, stance, group and item of the pose that it leads to
    bool mHasParameters = false;
    f32 mBlendTime = 0.2f; // seconds
    f32 mBlendOutTime = 0;
    bool mBlends = true;          // sent; all clips play while they fade in
    bool mStopsWithBlend = false; // when its move ends
    /// Plays in place of the clips of standing and walking, not over them. These begin anew after it, and the next idle
    /// clip is another one.
    bool mReplacesStance = false;
    bool mTracksEnd = false; // its end may change while it plays
    f32 mRangeStart = 0, mRangeEnd = 1;
    u32 mUserWord = 0;

    /// tree: of the owner's model; null if only the time runs. Returns false without a clip.
    bool Play(AnimationTree *tree, bool loops);
    /// Returns false once the clip is over.
    bool Advance(f32 time);
    /// progress: 0 to 1.
    void SkipTo(f32 progress);
    /// Fades to what plays below it.
    void Stop(const AnimationTree &tree, f32 blendTime);
    /// Call it when the move no longer needs the clip. Its settings stay.
    void Release();

    bool IsLoop() const { return mLoops; }
    /// Returns true for a clip of a single key, which only says how long the move lasts.
    bool IsStill() const;
    f32 GetDuration() const; // seconds, 0 without data
    f32 GetProgress() const { return mProgress; }
    /// Returns ClipTag bits.
    u32 GetTags() const;
    /// Returns false, and the origin, if the clip doesn't move its root.
    bool GetRoot(f32 progress, MotionPlace &outPlace) const;
    /// In the root's own axes at this moment, metres a second.
    bool GetRootVelocity(Vector3 &outVelocity) const;

    AnimationRequest mShown; // on the model

private:
    f32 mProgress = 0;
    bool mLoops = false;
    f32 mLastStep = 0; // seconds
};
}
