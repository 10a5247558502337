#include "animation/character/direction_smoother.h"

#include "core/maths/easing.h"
#include "core/maths/heading_smoother.h"

#include <cmath>

namespace Kovra
{
f32 WrapAngle(f32 angle)
{
    return std::remainder(angle, 2 * kPi);
}

void DirectionSmoother::SetDirection(const Vector3 &direction)
{
    mAngle = mTarget = GetHeading(direction);
}

void DirectionSmoother::TurnTowards(const Vector3 &target, f32 speed)
{
    mTarget = GetHeading(target);
    mSpeed = speed;
}

void DirectionSmoother::Advance(f32 time)
{
    mAngle = WrapAngle(mAngle + MoveTowards(0, WrapAngle(mTarget - mAngle), mSpeed * time));
}

Vector3 DirectionSmoother::GetDirection() const
{
    return {std::sin(mAngle), 0, std::cos(mAngle)};
}
}
