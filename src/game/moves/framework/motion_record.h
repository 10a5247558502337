#pragma once

#include "core/maths/quaternion.h"

namespace Kovra
{
struct MotionPlace
{
    Vector3 mPosition;
    Quaternion mOrientation;
};

/// Where the moves drive their owner. The body follows it.
struct MotionRecord
{
    MotionPlace mPlace;
    Vector3 mVelocity;      // metres a second
    MotionPlace mBegin;     // when the move began
    MotionPlace mStepStart; // before the last change

    // The root of the clip, in the clip's own space.
    MotionPlace mRootStart;
    MotionPlace mPreviousRoot;
    MotionPlace mRoot;
    MotionPlace mRootEnd;

    /// Sets the position, and the velocity that led there.
    void ApplyMotionPosition(f32 time, const Vector3 &position);
    void IntegrateMotionVelocity(f32 time, const Vector3 &velocity);
    void SetMotionOrientation(const Quaternion &orientation);
};
}
