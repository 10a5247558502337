#pragma once

#include "core/maths/curve.h"
#include "core/maths/spline.h"

namespace Kovra
{
/// A path travelled in a set time.
struct TimedPath
{
    enum Flag : u32
    {
        RawOtherDuration = 0x4,  // as OtherDuration, for PathRawFractionAtTime alone
        CurveOverTime = 0x8,     // the curve is the fraction of the path, over the other duration
        OtherDuration = 0x10,    // mOtherDuration holds, not mDuration
        CurveIsPosition = 0x100, // the curve is the distance for each second of mDuration, not a speed
    };

    const Spline *mSpline = nullptr;
    const FloatCurve *mCurve = nullptr; // over 0 to 1
    u32 mFlags = 0;
    f32 mDuration = 0;      // seconds
    f32 mOtherDuration = 0; // seconds
};

/// How much of the path's length is behind at a time.
f32 PathFractionAtTime(const TimedPath &path, f32 time);

/// The same, but beyond its ends the path goes on as its curve does.
f32 PathRawFractionAtTime(const TimedPath &path, f32 time);

/// Returns by how much the time lies behind the path's end, or 0.
f32 SplineTangentAtTime(const TimedPath &path, f32 time, Vector3 &outTangent);
}
