/*
 * Turns a time into a fraction of a path's length. The time is divided by the duration that the
 * flags select, and the result is looked up in the curve. That gives either the fraction itself or
 * a distance to divide by the path's length. SplineTangentAtTime passes the clamped fraction on to
 * the spline.
 */
#include "core/maths/timed_path.h"

#include "core/maths/scalar.h"

namespace Kovra
{
static f32 GetPathEnd(const TimedPath &path)
{
    return path.mFlags & (TimedPath::CurveOverTime | TimedPath::OtherDuration) ? path.mOtherDuration : path.mDuration;
}

f32 PathFractionAtTime(const TimedPath &path, f32 time)
{
    const f32 end = GetPathEnd(path);
    // Read before any flag is checked, so mSpline must be set even if only the curve counts.
    const f32 length = path.mSpline->GetLength();
    if (end <= 0 || path.mDuration <= 0)
    {
        return 0;
    }
    const f32 t = ClampToUnit(time / end);
    if (path.mFlags & TimedPath::CurveOverTime)
    {
        return EvaluateSampledCurve(*path.mCurve, t);
    }
    if (length <= 0)
    {
        return t; // nowhere to go, but the path may still turn
    }
    const f32 travelled = path.mFlags & TimedPath::CurveIsPosition ? EvaluateSampledCurve(*path.mCurve, t)
                                                                   : IntegrateCurve(*path.mCurve, t);
    // At a constant speed of 2 for 10 seconds on a path of length 20, time 5 gives t = 0.5, an
    // integral of 1 and the fraction 1 * 10 / 20 = 0.5.
    return travelled * path.mDuration / length;
}

f32 PathRawFractionAtTime(const TimedPath &path, f32 time)
{
    const bool usesOther = (path.mFlags & TimedPath::RawOtherDuration) != 0;
    // Without mDuration the curve isn't used, and time passes evenly: 3 of 4 seconds give 0.75.
    if (path.mDuration <= 0)
    {
        return usesOther && path.mOtherDuration > 0 ? ClampToUnit(time / path.mOtherDuration) : 0;
    }
    const bool isFraction = (path.mFlags & TimedPath::OtherDuration) != 0;
    const f32 end = usesOther || isFraction ? path.mOtherDuration : path.mDuration;
    if (end <= 0)
    {
        return 0;
    }
    // Not clamped: time 12 of 10 gives 1.2.
    const f32 t = time / end;
    if (isFraction)
    {
        return EvaluateSampledCurve(*path.mCurve, t);
    }
    const f32 length = path.mSpline->GetLength();
    if (length <= 0)
    {
        return t;
    }
    const f32 travelled = path.mFlags & TimedPath::CurveIsPosition ? EvaluateSampledCurve(*path.mCurve, t)
                                                                   : IntegrateCurve(*path.mCurve, t);
    return travelled * path.mDuration / length;
}

f32 SplineTangentAtTime(const TimedPath &path, f32 time, Vector3 &outTangent)
{
    // Past the end, the tangent stays the one for the end time, because the time is clamped.
    outTangent = GetSplineTangentAtFraction(*path.mSpline, PathFractionAtTime(path, time));
    const f32 end = GetPathEnd(path);
    return time > end ? time - end : 0;
}
}
