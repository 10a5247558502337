#pragma once

// A direction that turns smoothly to where it should point, for what can't turn at once: vehicles, guns.
//
//     AimHeadingSmoother(smoother, wanted, speed);   // each frame: it needs the longer, the farther it has to turn
//     const Vector3 now = smoother.Update(step);
//
// Directions have length 1. Times in seconds.

#include "core/maths/easing.h"
#include "core/maths/quaternion.h"

namespace Kovra
{
class HeadingSmoother
{
public:
    explicit HeadingSmoother(const Vector3 &direction) : mStart(direction), mTarget(direction), mOutput(direction) {}

    /// From where it points now. Without a duration it is there at once.
    void Aim(const Vector3 &target, f32 duration);
    void AimFrom(const Vector3 &start, const Vector3 &target, f32 duration);
    Vector3 Update(f32 step);
    /// fraction: of the way, 0 to 1.
    Vector3 EvaluateAt(f32 fraction);
    const Vector3 &GetOutput() const { return mOutput; }

    Easing mEasing = Easing::Linear;

private:
    void Evaluate();

    Vector3 mStart, mTarget, mOutput;
    Quaternion mArc; // from the start to the target
    f32 mElapsed = 0;
    f32 mDuration = 0; // 0: it has arrived
};

/// The nearest direction to the wanted one that lies at most so many radians from here, round and in height each.
Vector3 LimitDirectionTurn(const Vector3 &from, const Vector3 &wanted, f32 most);

/// speed: radians a second. 0: at once.
void AimHeadingSmoother(HeadingSmoother &smoother, const Vector3 &direction, f32 speed);
}
