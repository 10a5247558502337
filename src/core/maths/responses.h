#pragma once

// How strongly something answers to a time or a distance. Data may shape that with a curve over 0 to 1; null: it has
// none. The game doesn't use them: it reads its curves by core/maths/curve.h. Any thread.

#include "core/maths/curve.h"

namespace Kovra
{
/// The curve stretched over 0 to `range`. 1 without a curve.
f32 CurveResponse(const FloatCurve *curve, f32 range, f32 x);

/// Nothing before its start, the peak behind its end.
struct Ramp
{
    f32 mStart = 0;
    f32 mEnd = 1;
    f32 mPeak = 1;
    bool mUsesCurve = false;            // between them, instead of a straight line
    const FloatCurve *mCurve = nullptr; // not scaled by the peak
};
f32 RampResponse(const Ramp &ramp, f32 x);

/// Without a curve from 1 at the centre down to 0 at the radius. False beyond it.
[[nodiscard]] bool DistanceWeight(const FloatCurve *curve, f32 radius, f32 distance, f32 &outWeight);
}
