#include "entity/core/transform_interpolator.h"

#include "core/time/frame_timer.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace Kovra
{
static constexpr f32 kLongestGap = 0.5f; // seconds after which an object without new samples counts as standing

// Seconds, for those who run ahead.
static constexpr f32 kLongestLead = 0.12f; // before where it would be shown else
static constexpr f32 kEvenAhead = 0.15f;   // beyond the last sample; when that gets old he slows down
static constexpr f32 kLongestAhead = 2 * kEvenAhead;
static constexpr f32 kCorrectionTime = 0.1f; // until about half of what was wrong is made good

void TransformInterpolator::Reset()
{
    mCount = 0;
    mAhead = {};
    mHasError = mIsLaunched = false;
}

/// Fades an error like a damped spring, so neither it nor its speed jumps.
static void Fade(f32 passed, Vector3 &inOutError, Vector3 &inOutVelocity)
{
    constexpr f32 kRate = 1 / kCorrectionTime;
    const f32 left = std::exp(-kRate * passed);
    const Vector3 drift = inOutVelocity + inOutError * kRate;
    inOutError = (inOutError + drift * passed) * left;
    inOutVelocity = (inOutVelocity - drift * (kRate * passed)) * left;
}

void TransformInterpolator::Launch(const Vector3 &position, const Quaternion &rotation, const Vector3 &velocity,
                                   f32 time)
{
    constexpr f32 kBefore = 0.1f; // seconds
    Reset();
    Append(position - velocity * kBefore, rotation, time - kBefore);
    Append(position, rotation, time);
    mDelay = std::clamp(gFrameTimer.mGameClock - time, 0.0f, kLongestGap); // shows the launch now
    mDelayLeft = 0;
    mIsLaunched = mDrivesOn = true;
}

void TransformInterpolator::AddSample(const Vector3 &position, const Quaternion &rotation, f32 time)
{
    Vector3 before, after, velocityBefore, velocityAfter;
    Quaternion rotationBefore, rotationAfter;
    const bool wasShown = GetShownTransform(before, rotationBefore, velocityBefore);
    const bool wasCorrected = mHasError && Length3(mError) > 0.01f;
    const bool ranAhead = std::exchange(mFindFreeWay, mNextFindFreeWay) != nullptr;
    if (mHasError)
    {
        Fade(std::max(gFrameTimer.mGameClock - mErrorTime, 0.0f), mTurnError, mTurnErrorVelocity);
    }
    Append(position, rotation, time);
    UpdateWayAhead();
    mHasError = false;
    // Where something has come to a halt, the rest of its error still fades. A new one of more than a metre doesn't.
    constexpr f32 kNear = 1; // metres
    if (wasShown && GetShownTransform(after, rotationAfter, velocityAfter) &&
        (mFindFreeWay || ranAhead || mDrivesOn || mIsLaunched ||
         (wasCorrected && Length3(before - after) < std::max(kNear, Length3(mError)))))
    {
        mHasError = true;
        mError = before - after;
        mErrorVelocity = velocityBefore - velocityAfter;
        mErrorTime = gFrameTimer.mGameClock;
    }
    if (!mHasError || mFindFreeWay)
    {
        mTurnError = mTurnErrorVelocity = {};
        return;
    }
    const Quaternion turn = rotationBefore * ConjugateQuaternion(rotationAfter);
    mTurnError = Vector3{turn.x, turn.y, turn.z} * (turn.w < 0 ? -1.0f : 1.0f);
}

/// Steps and ticks make each piece of the way a little faster or slower, so two count. Whoever slows down will soon
/// stand, and mustn't be seen beyond that place.
void TransformInterpolator::UpdateWayAhead()
{
    mAhead = {};
    if (!mFindFreeWay || mCount < 2)
    {
        return;
    }
    const auto getVelocity = [this](u32 first, u32 last)
    {
        const Sample &before = mSamples[first], &after = mSamples[last];
        return (after.mPosition - before.mPosition) / (after.mTime - before.mTime);
    };
    const u32 last = mCount - 1;
    Vector3 velocity = getVelocity(last - 1, last);
    if (mCount > 2)
    {
        constexpr f32 kSlowsDown = 0.85f;
        const f32 speed = Length3(velocity), speedBefore = Length3(getVelocity(last - 2, last - 1));
        velocity = speed < kSlowsDown * speedBefore ? velocity * (speed / speedBefore) : getVelocity(last - 2, last);
    }
    constexpr f32 kFastest = 15; // metres a second: beyond that the host has put him elsewhere, and he doesn't run on
    const Vector3 way = Length3(velocity) < kFastest ? velocity * kLongestAhead : Vector3();
    const Vector3 freeWay = mIsStopping ? Vector3() : mFindFreeWay(mSamples[last].mPosition, way);
    mAhead = freeWay / kLongestAhead;
    // Where he can't be seen ahead of his last sample he would wait there for the next one, each time. One late sample
    // holds up nobody.
    const bool isHeldUp = !mIsStopping && Length3(freeWay) < 0.5f * Length3(way);
    const f32 age = isHeldUp ? mDelay : std::max(mDelay - kLongestLead, 0.0f);
    mAge += (isHeldUp ? 0.3f : 0.1f) * (age - mAge);
}

void TransformInterpolator::Append(const Vector3 &position, const Quaternion &rotation, f32 time)
{
    constexpr f32 kSameMoment = 0.01f; // seconds
    if (mCount != 0 && time <= mSamples[mCount - 1].mTime + kSameMoment)
    {
        if (time >= mSamples[mCount - 1].mTime)
        {
            mSamples[mCount - 1] = {position, rotation, time}; // the latest word counts
        }
        return;
    }
    mDrivesOn = mDrivesOn && !mIsLaunched;
    if (mCount != 0)
    {
        // Where it has stood for long it sets out from only now.
        Sample &last = mSamples[mCount - 1];
        const bool hasStood = time - last.mTime > kLongestGap && !mDrivesOn;
        last.mTime = hasStood ? time - mDelay : last.mTime;
        constexpr f32 kKept = 0.9f; // one late sample would make the others jump
        const f32 shown = GetShownDelay(), delay = std::min(gFrameTimer.mGameClock - last.mTime, kLongestGap);
        mDelay = mDrivesOn ? kKept * shown + (1 - kKept) * delay : std::max(delay, kKept * mDelay);
        mDelayLeft = hasStood ? 0 : std::max(shown - mDelay, 0.0f);
        mDelayTime = gFrameTimer.mGameClock;
        mArrival = gFrameTimer.mScaledTime;
    }
    if (mCount == kMostSamples)
    {
        for (u32 i = 1; i < kMostSamples; ++i)
        {
            mSamples[i - 1] = mSamples[i];
        }
        --mCount;
    }
    mSamples[mCount++] = {position, rotation, time};
}

/// Returns by how many seconds the object is shown late. That shrinks evenly until the next sample is due: in steps, a
/// vehicle would shake its riders.
f32 TransformInterpolator::GetShownDelay() const
{
    constexpr f32 kBetweenSamples = 0.1f;
    const f32 passed = (gFrameTimer.mGameClock - mDelayTime) / kBetweenSamples;
    return mDelay + mDelayLeft * (1 - std::clamp(passed, 0.0f, 1.0f));
}

bool TransformInterpolator::GetTransform(f32 time, Vector3 &outPosition, Quaternion &outRotation,
                                         Vector3 &outVelocity) const
{
    if (mCount == 0)
    {
        return false;
    }
    u32 next = mCount;
    while (next != 0 && mSamples[next - 1].mTime > time)
    {
        --next;
    }
    const Sample &after = mSamples[next < mCount ? next : mCount - 1];
    outPosition = after.mPosition;
    outRotation = after.mRotation;
    outVelocity = {};
    if (next == 0 || mCount == 1 || time - after.mTime > kLongestGap)
    {
        return true;
    }
    const Sample &before = mSamples[next < mCount ? next - 1 : mCount - 2];
    const f32 duration = after.mTime - before.mTime;
    outVelocity = (after.mPosition - before.mPosition) / duration;
    if (time < after.mTime)
    {
        const f32 part = (time - before.mTime) / duration;
        outPosition = before.mPosition + outVelocity * (time - before.mTime);
        outRotation = SlerpQuaternion(before.mRotation, after.mRotation, part);
    }
    return true;
}

/// Continues from the last sample: evenly for so many seconds, then more and more slowly. Returns how many seconds' way
/// that is at full speed.
static f32 GoBeyond(f32 seconds, f32 even, const Vector3 &velocity, Vector3 &inOutPosition, Vector3 &inOutVelocity)
{
    if (seconds <= 0)
    {
        return 0;
    }
    const f32 left = seconds > even ? std::exp((even - seconds) / kEvenAhead) : 1;
    const f32 ahead = std::min(seconds, even) + kEvenAhead * (1 - left);
    inOutPosition += velocity * ahead;
    inOutVelocity = velocity * left;
    return ahead;
}

/// Returns how fast the object turned left or right between the last two samples, in radians per second.
f32 TransformInterpolator::GetTurnSpeed() const
{
    if (mCount < 2)
    {
        return 0;
    }
    const Sample &before = mSamples[mCount - 2], &last = mSamples[mCount - 1];
    const Quaternion turn = last.mRotation * ConjugateQuaternion(before.mRotation);
    return (turn.w < 0 ? -2 : 2) * turn.y / (last.mTime - before.mTime); // the sine is as good as the angle
}

bool TransformInterpolator::GetShownTransform(Vector3 &outPosition, Quaternion &outRotation, Vector3 &outVelocity) const
{
    const f32 now = gFrameTimer.mGameClock, time = now - GetShownDelay();
    if (!GetTransform(time, outPosition, outRotation, outVelocity))
    {
        return false;
    }
    const f32 last = mSamples[mCount - 1].mTime;
    if (mFindFreeWay)
    {
        Quaternion rotation; // he turns as evenly as he did
        GetTransform(now - mAge, outPosition, rotation, outVelocity);
        GoBeyond(now - mAge - last, kEvenAhead, mAhead, outPosition, outVelocity);
    }
    else if (mDrivesOn && time > last)
    {
        Vector3 velocity;
        const f32 paused = now - mDelayTime - (gFrameTimer.mScaledTime - mArrival);
        GetTransform(last, outPosition, outRotation, velocity);
        const f32 late = time - last - std::max(paused, 0.0f);
        const f32 ahead = GoBeyond(late, kLongestGap, velocity, outPosition, outVelocity);
        const f32 turn = mTurnsOn ? GetTurnSpeed() * ahead : 0;
        outRotation = QuaternionFromAxisAngle({0, 1, 0}, turn) * outRotation;
    }
    if (mHasError)
    {
        const f32 passed = std::max(now - mErrorTime, 0.0f); // the host's time may set the clock back
        Vector3 error = mError, velocity = mErrorVelocity, turn = mTurnError, turnVelocity = mTurnErrorVelocity;
        Fade(passed, error, velocity);
        Fade(passed, turn, turnVelocity);
        outPosition += error;
        outVelocity += velocity;
        const f32 w = std::sqrt(std::max(1 - Dot3(turn, turn), 0.0f));
        outRotation = NormalisedQuaternion(Quaternion{turn.x, turn.y, turn.z, w} * outRotation);
    }
    return true;
}
}
