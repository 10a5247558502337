#pragma once

// The strength of a response to a time or a distance, optionally shaped by a curve over 0 to 1 from the data; null: no
// curve. Unused by the game, which reads its curves by core/maths/curve.h. Thread-safe.

#include "core/maths/curve.h"

namespace Kovra
{
/// Evaluates the curve stretched over 0 to `range`. Returns 1 without a curve.
f32 CurveResponse(const FloatCurve *curve, f32 range, f32 x);

/// 0 before its start, the peak after its end.
struct Ramp
{
    f32 mStart = 0;
    f32 mEnd = 1;
    f32 mPeak = 1;
    bool mUsesCurve = false;            // between start and end, instead of a straight line
    const FloatCurve *mCurve = nullptr; // not scaled by the peak
};
f32 RampResponse(const Ramp &ramp, f32 x);

/// Without a curve, the weight falls from 1 at the centre to 0 at the radius. Returns false beyond the radius.
[[nodiscard]] bool DistanceWeight(const FloatCurve *curve, f32 radius, f32 distance, f32 &outWeight);
}
