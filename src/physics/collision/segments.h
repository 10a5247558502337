#pragma once

#include "core/maths/vector.h"

namespace Kovra
{
/// Where two segments come nearest to each other: 0 at the first end of each, 1 at the second.
struct SegmentMeeting
{
    f32 mOnA, mOnB;
};

/// Parallel ones meet at the first end of b, or as near to it as a reaches.
SegmentMeeting ClosestPointsOfSegments(const Vector3 (&a)[2], const Vector3 (&b)[2]);

/// Returns true if a sphere whose centre moves by `motion` touches the segment, ends included, before outFraction. If
/// they overlap from the start it touches at 0, unless it moves away.
bool SweepSphereAgainstSegment(const Vector3 &centre, f32 radius, const Vector3 &motion, const Vector3 &from,
                               const Vector3 &to, f32 &outFraction, Vector3 &outPoint);
}
