#include "physics/collision/segments.h"

#include "core/maths/scalar.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
SegmentMeeting ClosestPointsOfSegments(const Vector3 (&a)[2], const Vector3 (&b)[2])
{
    const Vector3 alongA = a[1] - a[0], alongB = b[1] - b[0], gap = a[0] - b[0];
    const f32 aa = Dot3(alongA, alongA), bb = Dot3(alongB, alongB), ab = Dot3(alongA, alongB);
    const f32 gapA = Dot3(gap, alongA), gapB = Dot3(gap, alongB);
    const auto divide = [](f32 value, f32 square) { return square > 0 ? ClampToUnit(value / square) : 0; };

    const f32 turn = aa * bb - ab * ab;
    const bool isParallel = !(turn > 1e-6f * aa * bb);
    // The nearest points of the lines, and then what the ends leave of them.
    const f32 onB = isParallel ? 0 : ClampToUnit((aa * gapB - ab * gapA) / turn);
    const f32 onA = divide(onB * ab - gapA, aa);
    return {onA, divide(onA * ab + gapB, bb)};
}

/// Gets the part of the motion after which the centre is as near to the point as the radius. Returns false if it never
/// gets that near, or moves away.
static bool ReachPoint(const Vector3 &gap, f32 radius, const Vector3 &motion, f32 &outFraction)
{
    const f32 square = Dot3(motion, motion), nearest = -Dot3(gap, motion) / square;
    const Vector3 aside = gap + nearest * motion;
    const f32 inside = radius * radius - Dot3(aside, aside);
    if (!(nearest > 0) || inside < 0)
    {
        return false;
    }
    outFraction = std::max(nearest - std::sqrt(inside / square), 0.0f);
    return outFraction <= 1;
}

bool SweepSphereAgainstSegment(const Vector3 &centre, f32 radius, const Vector3 &motion, const Vector3 &from,
                               const Vector3 &to, f32 &outFraction, Vector3 &outPoint)
{
    // First against the endless line: the segment's ends lie within the same distance of it.
    const Vector3 along = to - from, gap = centre - from;
    const f32 square = Dot3(along, along);
    const f32 start = Dot3(gap, along) / square, speed = Dot3(motion, along) / square;
    const Vector3 aside = gap - start * along, motionAside = motion - speed * along;
    const f32 outside = Dot3(aside, aside) - radius * radius;
    f32 fraction = 0;
    if (outside > 0 && !ReachPoint(aside, radius, motionAside, fraction))
    {
        return false;
    }
    const f32 place = start + fraction * speed;
    if (!(place >= 0 && place <= 1)) // not a number for a segment without length
    {
        outPoint = place > 1 ? to : from;
        return ReachPoint(centre - outPoint, radius, motion, outFraction);
    }
    outPoint = from + place * along;
    outFraction = fraction;
    return outside > 0 || Dot3(aside, motionAside) < 0;
}
}
