#include "gui/core/animation.h"

#include "core/time/frame_timer.h"

#include <cmath>

namespace Kovra
{
static f32 ClampToUnit(f32 value)
{
    return !(value > 0) ? 0 : value < 1 ? value : 1;
}

/// Returns where the variable stands between its limits, 0 to 1. Returns `otherwise` if it doesn't exist.
static f32 GetDrivenPosition(const GUIAnimation &animation, f32 otherwise)
{
    f32 value = 0;
    f32 minimum = 0;
    f32 maximum = 0;
    if (!animation.mVariable.GetBoundNumber(value, minimum, maximum))
    {
        return otherwise;
    }
    return maximum > minimum ? (value - minimum) / (maximum - minimum) : 0;
}

f32 GetAnimationRefDuration(const GUIAnimationRef &ref)
{
    return ref.mAnimation && ref.mSpeed != 0 ? std::fabs(ref.mAnimation->mLength / ref.mSpeed) : 0;
}

bool IsAnimationRefCounted(const GUIAnimationRef &ref)
{
    return ref.mAnimation && !(ref.mAnimation->mFlags & (GUIAnimation::Loop | GUIAnimation::PingPong));
}

f32 GetPlayDuration(const GUIAnimationRef &ref, u32 event)
{
    constexpr u32 kPlays = kActionPlay | kActionPlayInReverse;
    const bool isPlayed = IsAnimationRefCounted(ref) && GetActionsForEvent(ref.mAnimation->mEvents, event) & kPlays;
    return isPlayed ? ref.mDelay + GetAnimationRefDuration(ref) : 0;
}

void RewindAnimationRef(GUIAnimationRef &ref)
{
    ref.mDelayLeft = ref.mDelay;
    ref.mTime = 0;
    if (ref.mAnimation)
    {
        ref.mDrivenValue = GetDrivenPosition(*ref.mAnimation, 0);
    }
}

void SetAnimationRefToEnd(GUIAnimationRef &ref)
{
    ref.mTime = ref.mAnimation ? ref.mAnimation->mLength : 0;
    ref.mDelayLeft = 0;
}

bool IsTrackApplied(GUIAnimationRef &ref, u32 drawMask)
{
    if (!ref.mAnimation)
    {
        return false;
    }
    const GUIAnimation &animation = *ref.mAnimation;
    bool isApplied = ref.mFlags & GUIAnimationRef::Playing;
    if (IsLegacyAnimationMode())
    {
        const bool isUnderway = ref.mTime != 0 && ref.mTime != animation.mLength;
        isApplied = animation.mStateMask & drawMask || (animation.mFlags & GUIAnimation::Hold && isUnderway);
    }
    if (!isApplied)
    {
        RewindAnimationRef(ref);
    }
    return isApplied;
}

/// Returns the seconds that have passed: 0 when the track has gone on in this frame already.
static f32 AdvanceTrack(GUIAnimationRef &ref)
{
    const u32 frame = gFrameTimer.mFrameCounter;
    if (ref.mLastFrame == frame)
    {
        return 0;
    }
    if (IsLegacyAnimationMode() && ref.mLastFrame + 1 != frame)
    {
        ResetAnimationRef(ref, false);
    }
    ref.mLastFrame = frame;
    const f32 passed = gFrameTimer.mFrameTime;
    const f32 waited = ref.mDelayLeft < passed ? ref.mDelayLeft : passed;
    ref.mDelayLeft -= waited;
    const f32 step = ref.mSpeed * (passed - waited);
    ref.mTime += ref.mFlags & GUIAnimationRef::Backwards ? -step : step;
    return passed;
}

/// Repeats a track or holds it at its ends.
static f32 WrapTime(f32 time, f32 period, bool repeats)
{
    if (time >= 0 && time <= period)
    {
        return time;
    }
    if (!repeats || !(period > 0) || !std::isfinite(time))
    {
        return time > 0 ? period : 0;
    }
    const f32 rest = std::fmod(time, period);
    return rest < 0 ? rest + period : rest;
}

static f32 ApplyEasing(u32 easing, f32 e)
{
    switch (easing)
    {
    case 1:
        return e * e * (3 - 2 * e);
    case 2:
        return 2 * e - e * e * (3 - 2 * e);
    case 3:
        return e * e;
    case 4:
        return 2 * e - e * e;
    default:
        return e;
    }
}

/// Returns the position within the animation, 0 to 1.
static f32 GetTrackPosition(GUIAnimationRef &ref)
{
    const GUIAnimation &animation = *ref.mAnimation;
    const f32 passed = AdvanceTrack(ref);
    if (animation.mUseGlobalTime)
    {
        ref.mTime = gFrameTimer.mUnscaledTime;
    }
    const bool pingPong = animation.mFlags & GUIAnimation::PingPong;
    const f32 length = animation.mLength;
    const f32 period = pingPong ? 2 * length : length;
    ref.mTime = WrapTime(ref.mTime, period, animation.mFlags & (GUIAnimation::Loop | GUIAnimation::PingPong));
    const f32 time = pingPong && ref.mTime > length ? period - ref.mTime : ref.mTime;
    f32 position = length > 0 ? time / length : 1;
    if (animation.mVariable.ResolveVariable())
    {
        position = GetDrivenPosition(animation, position);
        if (animation.mSmoothing && animation.mSmoothingTime > 0)
        {
            const f32 most = passed / animation.mSmoothingTime;
            const f32 distance = position - ref.mDrivenValue;
            ref.mDrivenValue =
                std::fabs(distance) <= most ? position : ref.mDrivenValue + std::copysign(most, distance);
            position = ref.mDrivenValue;
        }
    }
    return ApplyEasing(animation.mEasing, position);
}

static Vector4 GetKeyValue(const GUIAnimation &animation, u32 key)
{
    const u32 size = animation.GetValueSize();
    f32 numbers[4] = {};
    for (u32 i = 0; i < size; ++i)
    {
        numbers[i] = animation.mKeyValues[key * size + i];
    }
    return {numbers[0], numbers[1], numbers[2], numbers[3]};
}

bool EvaluateTrack(GUIAnimationRef &ref, u32 numbers, TrackValue &outValue)
{
    const GUIAnimation *animation = ref.mAnimation;
    if (!animation || animation->mKeyTimes.IsEmpty() || animation->GetValueSize() < numbers)
    {
        return false;
    }
    const f32 position = GetTrackPosition(ref);
    const f32 *times = animation->mKeyTimes.GetData();
    const u32 last = animation->mKeyTimes.GetCount() - 1;
    u32 key = last;
    while (key > 0 && position < times[key])
    {
        --key;
    }
    outValue.mBefore = GetKeyValue(*animation, key);
    outValue.mBehind = outValue.mBefore;
    outValue.mFraction = 0;
    if (animation->mFlags & (GUIAnimation::Interpolate | GUIAnimation::KeyPair) && key < last)
    {
        const f32 distance = times[key + 1] - times[key];
        outValue.mBehind = GetKeyValue(*animation, key + 1);
        outValue.mFraction = distance > 0 ? ClampToUnit((position - times[key]) / distance) : 0;
    }
    return true;
}
}
