/*
 * Turns a time or distance into a strength by clamping it to a share of its range and reading a
 * curve or a straight line there.
 */
#include "core/maths/responses.h"

#include <algorithm>

namespace Kovra
{
static f32 GetShare(f32 x, f32 range)
{
    // An empty range counts as completed, so a curve is read at its end.
    return range > 0 ? std::clamp(x / range, 0.0f, 1.0f) : 1;
}

f32 CurveResponse(const FloatCurve *curve, f32 range, f32 x)
{
    return curve ? EvaluateCurve(*curve, GetShare(x, range)) : 1;
}

f32 RampResponse(const Ramp &ramp, f32 x)
{
    if (x < ramp.mStart || x > ramp.mEnd)
    {
        return x < ramp.mStart ? 0 : ramp.mPeak;
    }
    const f32 share = GetShare(x - ramp.mStart, ramp.mEnd - ramp.mStart);
    if (!ramp.mUsesCurve)
    {
        return share * ramp.mPeak;
    }
    // A missing curve gives 0 here, but 1 in CurveResponse.
    return ramp.mCurve ? EvaluateCurve(*ramp.mCurve, share) : 0;
}

bool DistanceWeight(const FloatCurve *curve, f32 radius, f32 distance, f32 &outWeight)
{
    if (radius <= 0 || distance > radius)
    {
        // Leaves outWeight unchanged.
        return false;
    }
    outWeight = curve ? CurveResponse(curve, radius, distance) : 1 - distance / radius;
    return true;
}
}
