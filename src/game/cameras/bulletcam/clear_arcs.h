#pragma once

// Where around a hit a camera can turn with a clear view of it.

#include "core/maths/vector.h"

namespace Kovra
{
/// Angles from the start direction, radians, without a sign.
struct ClearArc
{
    f32 mStartAngle = 0, mEndAngle = 0;
    u32 mSteps = 0; // 0: there is none

    f32 GetWidth() const { return mEndAngle - mStartAngle; }
};

struct ClearArcSearch
{
    Vector3 mCentre;
    Vector3 mStartDirection; // unit vector
    f32 mAngle = 0;          // about the vertical; the sign says to which side
    f32 mFirstDistance = 0, mLastDistance = 0;
    EntityId mIgnored = kNoEntity;
};

/// Main thread.
ClearArc FindWidestClearArc(const ClearArcSearch &search);

/// Positive angles turn as those of Quaternion do.
Vector3 TurnAboutVertical(const Vector3 &direction, f32 angle);
}
