/*
 * Moves orientations over time in three independent ways. QuaternionBlend interpolates from its
 * current orientation to a target. The RotationDriver functions advance a state that the caller
 * owns by one step per call, write mOutput and return true while they are turning it.
 * GetRotationAtTime interpolates between recorded samples and remembers its last answer. All three
 * rely on SlerpQuaternion and so take the shorter way, except where a driver turns about a set
 * axis.
 */
#include "core/maths/orientation_blend.h"

#include "core/maths/scalar.h"

#include <cmath>

namespace Kovra
{
QuaternionBlend::QuaternionBlend(const Quaternion &orientation)
    : mStart(orientation), mTarget(orientation), mCurrent(orientation)
{
}

void QuaternionBlend::SetTarget(const Quaternion &target, f32 duration)
{
    mStart = mCurrent;
    mTarget = target;
    mElapsed = 0;
    mDuration = duration;
    // Without a duration, GetCurrent gives the target at once, before any Advance.
    if (duration <= 0)
    {
        mCurrent = target;
    }
}

const Quaternion &QuaternionBlend::Advance(f32 time)
{
    if (mDuration > 0)
    {
        mElapsed += time;
        // Clearing both times ends the blend, and UpdateCurrent then returns mTarget itself. With
        // a duration of 0.5, two steps of 0.3 reach 0.6 and finish.
        if (mElapsed > mDuration)
        {
            mElapsed = mDuration = 0;
        }
    }
    return UpdateCurrent();
}

const Quaternion &QuaternionBlend::EvaluateAt(f32 t)
{
    // With a duration of 1, t is the elapsed time, so a later Advance goes on from there.
    mDuration = 1;
    mElapsed = t;
    return UpdateCurrent();
}

Quaternion QuaternionBlend::Evaluate() const
{
    return SlerpQuaternion(mStart, mTarget, EaseFactor(mElapsed, mDuration, mEasing));
}

const Quaternion &QuaternionBlend::UpdateCurrent()
{
    return mCurrent = mDuration > 0 ? Evaluate() : mTarget;
}

static Quaternion TurnTowards(const RotationDriver &driver, f32 t, const Quaternion &target)
{
    // This branch ignores the target and the easing. An angle of 1.5 pi passes 0.75 pi at t = 0.5,
    // where a slerp would go the other way.
    if (driver.mFlags & RotationDriver::TurnAboutAxis && driver.mTurnAngle != 0)
    {
        return driver.mStart * QuaternionFromAxisAngle(driver.mTurnAxis, driver.mTurnAngle * t);
    }
    return SlerpQuaternion(
        driver.mStart,
        target,
        EvaluateEasing(t, driver.mFlags & RotationDriver::Eased ? Easing::SlowEnds : Easing::Linear));
}

static bool StartAdvance(RotationDriver &driver, f32 time)
{
    // Both flags are needed; otherwise the elapsed time stands still.
    constexpr u32 kReady = RotationDriver::Started | RotationDriver::Enabled;
    if ((driver.mFlags & kReady) != kReady)
    {
        return false;
    }
    driver.mElapsed += time;
    return true;
}

static bool Arrive(RotationDriver &driver)
{
    // Without the flag, the output stays where the last step left it.
    if (driver.mFlags & RotationDriver::SnapToTarget)
    {
        driver.mOutput = driver.mCurrent = driver.mTarget;
    }
    return false;
}

bool AdvanceRotation(RotationDriver &driver, f32 time)
{
    if (!StartAdvance(driver, time))
    {
        return false;
    }
    if (driver.mFlags & RotationDriver::Timed)
    {
        if (driver.mElapsed >= driver.mDuration)
        {
            return Arrive(driver);
        }
        const Easing easing = driver.mFlags & RotationDriver::Eased ? Easing::SlowEnds : Easing::Linear;
        driver.mOutput = driver.mCurrent =
            SlerpQuaternion(driver.mStart, driver.mTarget, EaseFactor(driver.mElapsed, driver.mDuration, easing));
        return true;
    }
    if (driver.mFlags & RotationDriver::LimitedSpeed)
    {
        // The default tolerance ends the turn at about 0.0028 radians. QuaternionToAxisAngle
        // reports turns below about 0.002 as 0, so with a much smaller tolerance the steps could
        // stall before arrival.
        if (QuaternionsNearlyEqual(driver.mTarget, driver.mCurrent, driver.mTolerance))
        {
            return Arrive(driver);
        }
        Vector3 axis;
        // The remaining turn is measured in the outer frame, which is why the step multiplies from
        // the left below. At 2 radians per second and 0.1 seconds per call, a remainder of 0.5
        // shrinks to 0.3, 0.1 and 0.
        const f32 angle = QuaternionToAxisAngle(driver.mTarget * ConjugateQuaternion(driver.mCurrent), axis);
        const f32 limit = driver.mSpeed * time;
        const Quaternion step = QuaternionFromAxisAngle(axis, ClampValue(angle, -limit, limit));
        driver.mOutput = driver.mCurrent = NormalisedQuaternion(step * driver.mCurrent);
        return true;
    }
    return false;
}

static f32 GetTurn(const Quaternion &q)
{
    Vector3 axis;
    return QuaternionToAxisAngle(q, axis);
}

static bool FollowPath(RotationDriver &driver, f32 t, const Quaternion &root, const Quaternion &rootAtEnd)
{
    // The root's turns since the start. An orientation times such a turn is that orientation carried along by the root.
    const Quaternion turned = root * ConjugateQuaternion(driver.mRootAtStart);
    const Quaternion turnedAtEnd = rootAtEnd * ConjugateQuaternion(driver.mRootAtStart);
    u32 path = driver.mFlags & RotationDriver::PathKind;
    const f32 wholeTurn = path == RotationDriver::ShareOfRoot ? GetTurn(turnedAtEnd) : 0;
    // A root that doesn't turn has no share to measure, and the division below would be by zero.
    if (path == RotationDriver::ShareOfRoot && wholeTurn == 0)
    {
        path = RotationDriver::CorrectRoot;
    }

    driver.mCurrent = TurnTowards(driver, t, driver.mTarget);
    switch (path)
    {
    case RotationDriver::AddRoot:
        driver.mPathAnchor = TurnTowards(driver, t, driver.mTarget * turnedAtEnd);
        driver.mOutput = driver.mCurrent * turned;
        return true;
    case RotationDriver::CorrectRoot:
        // Unless the turn is about a set axis, the anchor at t = 1 is the target with the root's
        // whole turn taken off. Once the root reaches rootAtEnd, `turned` puts that turn back and
        // the output is the target.
        driver.mPathAnchor = TurnTowards(driver, t, driver.mTarget * ConjugateQuaternion(turnedAtEnd));
        driver.mOutput = driver.mPathAnchor * turned;
        return true;
    case RotationDriver::ShareOfRoot:
        driver.mPathEnd = driver.mStart * rootAtEnd;
        driver.mPathAnchor = driver.mStart * root;
        // A root that has turned 0.5 of 2 radians gives a share of 0.25, whatever t is.
        driver.mOutput = TurnTowards(driver, std::fabs(GetTurn(turned) / wholeTurn), driver.mTarget);
        return true;
    default:
        return false;
    }
}

bool AdvanceRotationAlongPath(RotationDriver &driver, f32 time, const Quaternion &root, const Quaternion &rootAtEnd)
{
    if (!StartAdvance(driver, time) || !(driver.mFlags & RotationDriver::Timed))
    {
        return false;
    }
    if (driver.mElapsed < driver.mDuration)
    {
        return FollowPath(driver, driver.mElapsed / driver.mDuration, root, rootAtEnd);
    }
    // Even at t = 1 the output depends on where the root is now, so it is calculated again instead
    // of copied from mTarget as in Arrive.
    if (driver.mFlags & RotationDriver::SnapToTarget)
    {
        FollowPath(driver, 1, root, rootAtEnd);
    }
    return false;
}

static Quaternion FindRotation(const RotationHistory &history, f32 time)
{
    const i32 count = i32(history.mSamples.mCount);
    if (history.mLatest == RotationHistory::kNoRotation || count == 0)
    {
        return {};
    }
    if (history.mLatest < 0 || history.mLatest >= count)
    {
        return history.mSamples[0].mRotation;
    }
    const auto before = [count](i32 index) { return index > 0 ? index - 1 : count - 1; };
    i32 later = history.mLatest;
    i32 earlier = before(later);
    // Walks back from the latest sample until the pair encloses the time. In a full ring, count -
    // 2 steps bring `earlier` to the oldest sample, so the walk can't go round again.
    for (i32 steps = count - 2; steps > 0 && time < history.mSamples[earlier].mTime; --steps)
    {
        if (earlier == 0 && !history.mWraps)
        {
            break;
        }
        later = earlier;
        earlier = before(earlier);
    }
    const RotationHistory::Sample &a = history.mSamples[earlier], &b = history.mSamples[later];
    const f32 length = b.mTime - a.mTime;
    // A single sample is its own predecessor, so its length is 0 and it is returned as it is.
    if (length > 0.5f || length <= 0)
    {
        return b.mRotation;
    }
    // Clamping holds the nearer sample for times outside the pair: between 1.0 and 1.2, a time of
    // 1.05 gives 0.25 and 1.3 gives 1.
    return SlerpQuaternion(a.mRotation, b.mRotation, ClampToUnit((time - a.mTime) / length));
}

const Quaternion &GetRotationAtTime(RotationHistory &history, f32 time)
{
    // The result is remembered by time alone, so new samples don't show until another time is
    // asked for. The returned reference is to the history's own field, which a later query
    // overwrites.
    if (time != history.mLastTime)
    {
        history.mLastRotation = FindRotation(history, time);
        history.mLastTime = time;
    }
    return history.mLastRotation;
}
}
