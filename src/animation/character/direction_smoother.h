#pragma once

#include "core/maths/vector.h"

namespace Kovra
{
/// Turns a horizontal direction towards another one at a limited speed.
class DirectionSmoother
{
public:
    void SetDirection(const Vector3 &direction);
    /// speed: radians a second.
    void TurnTowards(const Vector3 &target, f32 speed);
    void Advance(f32 time);

    /// Returns a unit vector.
    Vector3 GetDirection() const;
    /// 0 ahead, more to the right; -pi to pi.
    f32 GetAngle() const { return mAngle; }

private:
    f32 mAngle = 0, mTarget = 0, mSpeed = 0;
};

/// Wraps an angle to -pi to pi.
f32 WrapAngle(f32 angle);
}
