// What a clip's root track does, as speeds: whoever moves the model multiplies them by its own time.
//
// While a clip runs, its speed is the way of the last update over that update's time. So the sum is the way of the
// track, whatever the frame rate. A clip that stands, or follows another, has the speed of its keys there.

#include "animation/clip_player.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static const ClipTrack *GetRootTrack(const AnimationClip &clip)
{
    return clip.mHasRootTrack ? &clip.mTracks[clip.GetBoneTrackCount()] : nullptr;
}

namespace
{
/// The movement from one position of the root track to another.
struct RootStep
{
    Vector3 mWay;
    Quaternion mTurn;
};
}

static void AddRootStep(const AnimationClip &clip, f32 from, f32 to, RootStep &step)
{
    BoneTransform start, end;
    const u32 track = clip.GetBoneTrackCount();
    if (EvaluateTrack(clip, track, from, start, nullptr) && EvaluateTrack(clip, track, to, end, nullptr))
    {
        step.mWay += end.mPosition - start.mPosition;
        step.mTurn = step.mTurn * (ConjugateQuaternion(start.mRotation) * end.mRotation);
    }
}

/// Adds the movement between the two keys around a time, and returns the seconds between them.
static f32 GetKeyStep(const AnimationClip &clip, f32 time, f32 duration, RootStep &step)
{
    const ClipTrack &track = *GetRootTrack(clip);
    const RotationKey *keys = clip.mKeys.GetData() + track.mFirstKey;
    u32 next = 1;
    while (next + 1 < track.mKeyCount && keys[next].mTime <= time)
    {
        ++next;
    }
    AddRootStep(clip, keys[next - 1].mTime, keys[next].mTime, step);
    return (keys[next].mTime - keys[next - 1].mTime) * duration;
}

/// Returns the angle in radians, exact even for the small turns of short frames. Without a turn the axis stays
/// unchanged.
static f32 GetTurn(Quaternion turn, Vector3 &axis)
{
    const f32 sign = turn.w < 0 ? -1.0f : 1.0f; // the shorter way round
    const Vector3 sine = Vector3{turn.x, turn.y, turn.z} * sign;
    const f32 length = Length3(sine);
    if (length > 1e-7f)
    {
        axis = sine / length;
    }
    return 2 * std::atan2(length, turn.w * sign);
}

bool AnimationClipPlayer::GetRootRates(const Skeleton &skeleton, f32 time, Vector3 &outVelocity, Vector3 &outAxis,
                                       f32 &outSpeed) const
{
    const ClipTrack *track = mClip ? GetRootTrack(*mClip) : nullptr;
    if (!track || track->mKeyCount == 0 || mDuration <= 0)
    {
        return false;
    }
    outVelocity = {};
    outAxis = {0, 1, 0};
    outSpeed = 0;
    const bool isReversed = HasFlag(Reversed);
    RootStep step;
    f32 seconds = mStepTime;
    f32 sign = 1;
    if (track->mKeyCount == 1 || (mStepTime == 0 && mState == Finished))
    {
        return true;
    }
    if (mStepTime > 0)
    {
        const f32 start = isReversed ? 1 - mRangeStart : mRangeStart;
        const f32 end = isReversed ? 1 - mRangeEnd : mRangeEnd;
        f32 from = mPreviousTime;
        for (u32 i = 0; i < std::min(mRounds, 8u); ++i)
        {
            AddRootStep(*mClip, from, end, step);
            from = start;
        }
        AddRootStep(*mClip, from, mTime, step);
    }
    else
    {
        seconds = GetKeyStep(*mClip, time, mDuration, step);
        sign = isReversed ? -1.0f : 1.0f;
    }
    if (seconds <= 0) // keys at the same time
    {
        return true;
    }
    outVelocity = step.mWay * (sign * GetRootMotionScale(*mClip, &skeleton) / seconds);
    outSpeed = sign * GetTurn(step.mTurn, outAxis) / seconds;
    if (HasFlag(Mirrored))
    {
        outVelocity.x = -outVelocity.x;
        outAxis.y = -outAxis.y;
        outAxis.z = -outAxis.z;
    }
    return true;
}

static f32 GetPart(const AnimationNode &node, AnimationNode::Flag flag, f32 weight)
{
    return node.HasFlag(flag) ? 1 : weight;
}

void AnimationClipPlayer::BlendRootMotion(const Skeleton &skeleton, f32 weight, bool separateSpeed, Pose &pose) const
{
    // A loop's last moment is its first.
    const f32 time = HasFlag(Loop) ? mTime - std::floor(mTime) : std::clamp(mTime, 0.0f, 1.0f);
    const bool isAdditive = IsAdditive();
    Vector3 velocity, axis;
    f32 speed;
    const bool hasRates = GetRootRates(skeleton, time, velocity, axis, speed);
    if (HasFlag(RootTranslation))
    {
        const f32 part = GetPart(*this, FullRootTranslation, weight);
        BoneTransform root;
        if (!hasRates)
        {
            FadeRootTranslation(pose, part);
        }
        else
        {
            BlendRootTranslation(pose, velocity, isAdditive, part, separateSpeed);
            if (HasFlag(TranslationInRootFrame) && SampleRootTrack(*mClip, &skeleton, time, HasFlag(Mirrored), root))
            {
                const Quaternion back = ConjugateQuaternion(root.mRotation);
                RotateRootTranslation(pose, HasFlag(FullRootTransform) ? back : SlerpQuaternion({}, back, weight));
            }
        }
    }
    if (HasFlag(RootRotation))
    {
        const f32 part = GetPart(*this, FullRootRotation, weight);
        hasRates ? BlendRootRotation(pose, axis, speed, isAdditive, part) : FadeRootRotation(pose, part);
    }
    if (HasFlag(RootTransform))
    {
        const f32 part = GetPart(*this, FullRootTransform, weight);
        BoneTransform root;
        SampleRootTrack(*mClip, &skeleton, mTime, HasFlag(Mirrored), root)
            ? BlendRootTransform(pose, root, isAdditive, part)
            : FadeRootTransform(pose, part);
    }
}

/// Adds its motion to that of the clips below.
void AnimationClipPlayer::AddRootMotion(const Skeleton &skeleton, f32 weight, Pose &pose) const
{
    Vector3 velocity, axis;
    f32 speed;
    BoneTransform root;
    const bool hasRates = GetRootRates(skeleton, mTime, velocity, axis, speed);
    const bool hasRoot = SampleRootTrack(*mClip, &skeleton, mTime, HasFlag(Mirrored), root);
    if (HasFlag(RootTranslation) && hasRates)
    {
        AddRootTranslation(pose, velocity, GetPart(*this, FullRootTranslation, weight));
        if (HasFlag(TranslationInRootFrame) && hasRoot)
        {
            const Quaternion back = ConjugateQuaternion(root.mRotation);
            RotateRootTranslation(pose, HasFlag(FullRootTransform) ? back : SlerpQuaternion({}, back, weight));
        }
    }
    if (HasFlag(RootRotation) && hasRates)
    {
        Kovra::AddRootRotation(pose, axis, speed, GetPart(*this, FullRootRotation, weight));
    }
    if (HasFlag(RootTransform) && hasRoot)
    {
        ComposeRootTransform(pose, root, GetPart(*this, FullRootTransform, weight));
    }
}

u32 AnimationClipPlayer::SampleRootMotion(const Skeleton &skeleton, f32 weight, bool layering, bool separateSpeed,
                                          Pose *parent)
{
    if (!mClip || !HasFlag(RootTranslation | RootRotation | RootTransform))
    {
        return 1;
    }
    if (!IsAdditive() || (layering && parent->IsAdditive(0)))
    {
        BlendRootMotion(skeleton, weight, separateSpeed, *parent);
    }
    else
    {
        AddRootMotion(skeleton, weight, *parent);
    }
    return 1;
}
}
