/*
 * Turns a direction towards a target over time. Aiming stores the start, the target and the
 * rotation between them, and restarts the clock. Each update turns the stored start by the eased
 * share of that rotation, so rounding errors don't add up. Once the duration is 0, the output is
 * the target itself.
 */
#include "core/maths/heading_smoother.h"

#include "core/maths/scalar.h"

#include <cmath>

namespace Kovra
{
f32 GetHeading(const Vector3 &direction)
{
    return direction.x == 0 && direction.z == 0 ? 0 : std::atan2(direction.x, direction.z);
}

Vector3 LimitDirectionTurn(const Vector3 &from, const Vector3 &wanted, f32 most)
{
    const f32 heading = GetHeading(from);
    // The remainder takes the shorter way round: from heading 3 to -3 it is 0.28, not -6.
    const f32 turn = std::remainder(GetHeading(wanted) - heading, 2 * kPi);
    const f32 pitch = std::asin(ClampValue(from.y, -1, 1));
    const f32 tilt = std::asin(ClampValue(wanted.y, -1, 1)) - pitch;
    const f32 newHeading = heading + ClampValue(turn, -most, most);
    const f32 newPitch = pitch + ClampValue(tilt, -most, most);
    return {std::sin(newHeading) * std::cos(newPitch), std::sin(newPitch), std::cos(newHeading) * std::cos(newPitch)};
}

void HeadingSmoother::Aim(const Vector3 &target, f32 duration)
{
    AimFrom(mOutput, target, duration);
}

void HeadingSmoother::AimFrom(const Vector3 &start, const Vector3 &target, f32 duration)
{
    mStart = start;
    mTarget = target;
    mArc = QuaternionFromVectors(start, target);
    mElapsed = 0;
    mDuration = duration > 0 ? duration : 0;
    Evaluate();
}

Vector3 HeadingSmoother::Update(f32 step)
{
    mElapsed += step;
    if (mElapsed > mDuration)
    {
        mElapsed = mDuration = 0;
    }
    Evaluate();
    return mOutput;
}

Vector3 HeadingSmoother::EvaluateAt(f32 fraction)
{
    // Replaces the timing of a running turn: a later Update continues from this fraction, with 1
    // second as the whole.
    mDuration = 1;
    mElapsed = fraction;
    Evaluate();
    return mOutput;
}

void HeadingSmoother::Evaluate()
{
    const f32 share = EaseFactor(mElapsed, mDuration, mEasing);
    mOutput = mDuration > 0 ? RotateVector3ByQuaternion(SlerpQuaternion({}, mArc, share), mStart) : mTarget;
}

void AimHeadingSmoother(HeadingSmoother &smoother, const Vector3 &direction, f32 speed)
{
    const f32 angle = std::acos(ClampValue(Dot3(smoother.GetOutput(), direction), -1, 1));
    // An angle of 1 at speed 2 takes 0.5 seconds. Each call restarts the easing too.
    smoother.Aim(direction, speed > 0 ? angle / speed : 0);
}
}
