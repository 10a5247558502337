#include "core/input/binding_kinds.h"
#include "core/input/devices.h"
#include "core/time/frame_timer.h"

#include <cmath>

namespace Kovra
{
// A stick gives a magnitude and a direction, which are smoothed apart: the magnitude rises and falls, the direction
// turns. So a quick half turn doesn't pass through rest, and the dead zone is round. The value is the part along the
// source's own axis.

static constexpr f32 kClose = 0.01f; // nearer, a smoothed value arrives

namespace
{
class StickSource final : public InputBindingSource
{
public:
    using InputBindingSource::InputBindingSource;

    void Reset() override
    {
        InputBindingSource::Reset();
        mMagnitude = 0;
        mDirection = {};
        mRampTime = 0;
    }

    u32 GetInput() const override { return kNoInput; }
    void SetInput(u32) override {}

protected:
    f32 Update() override;

private:
    Vector2 GetPush() const;
    f32 ApplyDeadZone(f32 length, f32 along) const;
    void Smooth(f32 magnitude, Vector2 direction);
    f32 GetStep(bool grows) const;
    void Turn(Vector2 direction, bool isOpposite);
    f32 GetRamp();

    // x is the own axis, y the one across.
    f32 mMagnitude = 0;
    Vector2 mDirection;
    f32 mRampTime = 0; // pushed beyond the ramp's threshold, seconds
};

f32 GetLengthSquared(const Vector2 &v)
{
    return v.x * v.x + v.y * v.y;
}

Vector2 StickSource::GetPush() const
{
    const f32 along = GetValue(mSettings.mInput) - GetValue(mSettings.mNegativeInput);
    return {along, mSettings.mHasCrossAxis ? GetCrossAxisValue(GetDevice(), mSettings.mInput) : 0};
}

/// Returns 0 at the edge of the dead zone, and 1 at the stick's end.
f32 StickSource::ApplyDeadZone(f32 length, f32 along) const
{
    if (length < mSettings.mDeadZone && mMagnitude <= 0)
    {
        return 0;
    }
    const f32 threshold = GetThreshold(along >= 0 ? mSettings.mInput : mSettings.mNegativeInput);
    const f32 low = mSettings.mLowerBound > threshold ? mSettings.mLowerBound : threshold;
    const f32 magnitude = low < 1 ? (length - low) / (1 - low) : 0;
    if (magnitude <= 0)
    {
        return 0;
    }
    return mSettings.mExponent != 1 ? std::pow(magnitude, mSettings.mExponent) : magnitude;
}

/// Returns how much of the way to its new value the stick may go in this frame, 0 to 1.
f32 StickSource::GetStep(bool grows) const
{
    const f32 fallTime = mSettings.mFallTime < 0 ? mSettings.mRiseTime : mSettings.mFallTime;
    const f32 time = grows ? mSettings.mRiseTime : fallTime;
    return time > gFrameTimer.mFrameTime ? gFrameTimer.mFrameTime / time : 1;
}

void StickSource::Turn(Vector2 direction, bool isOpposite)
{
    if (GetLengthSquared(direction) <= kClose)
    {
        return; // at rest it has none, the last one stays while the value falls
    }
    if (GetLengthSquared(mDirection) < kClose || mSettings.mRotationTime <= 0)
    {
        mDirection = direction;
        return;
    }
    const f32 wanted = std::atan2(direction.x, direction.y);
    const f32 angle = std::atan2(mDirection.x, mDirection.y);
    const f32 turn = std::remainder(wanted - angle, 2 * kPi);
    if (std::fabs(turn) < kClose)
    {
        mDirection = direction;
        return;
    }
    const f32 part = gFrameTimer.mFrameTime / mSettings.mRotationTime;
    const f32 step = turn * (part < 1 ? part : 1);
    const f32 turned = isOpposite ? angle - step : angle + step;
    mDirection = {std::sin(turned), std::cos(turned)};
}

void StickSource::Smooth(f32 magnitude, Vector2 direction)
{
    if (mMagnitude == 0)
    {
        mDirection = {}; // that of the last push
    }
    // Pushed the other way, the value first falls to rest. From there it rises.
    const bool isOpposite = direction.x * mDirection.x + direction.y * mDirection.y < 0;
    if (isOpposite)
    {
        magnitude = -magnitude;
        direction = {-direction.x, -direction.y};
    }
    const f32 difference = magnitude - mMagnitude;
    const f32 next = std::fabs(difference) < kClose ? magnitude : mMagnitude + difference * GetStep(difference > 0);
    mMagnitude = next > 0 ? next : 0;
    Turn(direction, isOpposite);
}

/// Returns the ramp curve's factor, which changes while the stick is held far out.
f32 StickSource::GetRamp()
{
    const FloatCurve *curve = nullptr;
    if (mSettings.mRampTime > 0 && mSettings.mRampCurve != 0 && gFindRampCurve)
    {
        curve = gFindRampCurve(mSettings.mRampCurve);
    }
    if (!curve || mMagnitude <= mSettings.mRampThreshold)
    {
        mRampTime = 0;
        return 1;
    }
    mRampTime += gFrameTimer.mFrameTime;
    const f32 part = mRampTime / mSettings.mRampTime;
    return EvaluateCurve(*curve, part < 1 ? part : 1);
}

f32 StickSource::Update()
{
    const Vector2 push = GetPush();
    const f32 length = std::sqrt(GetLengthSquared(push));
    const f32 magnitude = ApplyDeadZone(length, push.x);
    const Vector2 direction = magnitude > 0 ? Vector2{push.x / length, push.y / length} : Vector2{};
    if (mSettings.mRiseTime > 0 || mSettings.mFallTime > 0)
    {
        Smooth(magnitude, direction);
    }
    else
    {
        mMagnitude = magnitude;
        mDirection = direction;
    }
    return mMagnitude * GetRamp() * mDirection.x;
}
}

InputBindingSource *CreateStickSource(const BindingSettings &settings)
{
    return new StickSource(settings);
}
}
