#pragma once

#include "core/maths/curve.h"
#include "core/maths/spline.h"

namespace Kovra
{
/// A path travelled in a given time.
struct TimedPath
{
    enum Flag : u32
    {
        RawOtherDuration = 0x4,  // like OtherDuration, but only for PathRawFractionAtTime
        CurveOverTime = 0x8,     // the curve is the fraction of the path, over mOtherDuration
        OtherDuration = 0x10,    // use mOtherDuration instead of mDuration
        CurveIsPosition = 0x100, // the curve is the distance for each second of mDuration, not a speed
    };

    const Spline *mSpline = nullptr;
    const FloatCurve *mCurve = nullptr; // over 0 to 1
    u32 mFlags = 0;
    f32 mDuration = 0;      // seconds
    f32 mOtherDuration = 0; // seconds
};

/// Returns the fraction of the path's length that is covered at a time.
f32 PathFractionAtTime(const TimedPath &path, f32 time);

/// Does the same without clamping the time: beyond the path's ends it continues as the curve does.
f32 PathRawFractionAtTime(const TimedPath &path, f32 time);

/// Returns how many seconds the time is past the path's end, or 0.
f32 SplineTangentAtTime(const TimedPath &path, f32 time, Vector3 &outTangent);
}
