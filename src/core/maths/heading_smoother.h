#pragma once

// A direction that turns smoothly towards its target, for things that can't turn at once: vehicles, guns.
//
//     AimHeadingSmoother(smoother, wanted, speed);   // each frame; takes longer the farther it has to turn
//     const Vector3 now = smoother.Update(step);
//
// Directions are unit vectors, times in seconds.

#include "core/maths/easing.h"
#include "core/maths/quaternion.h"

namespace Kovra
{
class HeadingSmoother
{
public:
    explicit HeadingSmoother(const Vector3 &direction) : mStart(direction), mTarget(direction), mOutput(direction) {}

    /// Starts at the current direction. Without a duration it reaches the target at once.
    void Aim(const Vector3 &target, f32 duration);
    void AimFrom(const Vector3 &start, const Vector3 &target, f32 duration);
    Vector3 Update(f32 step);
    /// fraction: of the turn, 0 to 1.
    Vector3 EvaluateAt(f32 fraction);
    const Vector3 &GetOutput() const { return mOutput; }

    Easing mEasing = Easing::Linear;

private:
    void Evaluate();

    Vector3 mStart, mTarget, mOutput;
    Quaternion mArc; // from the start to the target
    f32 mElapsed = 0;
    f32 mDuration = 0; // 0: target reached
};

/// Returns a direction's angle about the vertical in radians: 0 along z, and for vertical directions.
f32 GetHeading(const Vector3 &direction);

/// Returns the nearest direction to the wanted one whose heading and pitch each differ from `from` by at most `most`
/// radians.
Vector3 LimitDirectionTurn(const Vector3 &from, const Vector3 &wanted, f32 most);

/// speed: radians per second. 0: at once.
void AimHeadingSmoother(HeadingSmoother &smoother, const Vector3 &direction, f32 speed);
}
