#pragma once

// A value over time, distance or age. At run time it is a table of samples, evenly spaced over a range; keys exist only
// where a curve is made, and fill the table.

#include "core/containers/dynamic_array.h"
#include "core/maths/vector.h"
#include "core/streams/stream.h"

namespace Kovra
{
class RecordFields;

/// Value is f32, Vector2, Vector3 or Vector4. Copy with CopyCurve.
template <class Value>
struct Curve
{
    struct Key
    {
        Value mValue{};
        f32 mTime = 0;
    };
    enum Clamp : u32
    {
        ClampBelow = 1, // to at least mLowerBound
        ClampAbove = 2, // to at most mUpperBound
    };

    DynamicArray<Key> mKeys; // by ascending time
    f32 mLowerBound = 0, mUpperBound = 0;
    u32 mClampFlags = 0;

    DynamicArray<Value> mSamples;
    f32 mRangeStart = 0, mRangeEnd = 1;
};

using FloatCurve = Curve<f32>;
using Vector2Track = Curve<Vector2>;
using Vector3Track = Curve<Vector3>;
using Vector4Track = Curve<Vector4>;

/// Uses the samples only. Outside the range it returns the nearest one, but up to one step below it extends the first
/// segment.
template <class Value>
Value EvaluateSampledCurve(const Curve<Value> &curve, f32 x);

/// Uses the keys, if there are any: linear between the first two and the last two, smooth between all others. Before
/// the first key it extends the first segment.
template <class Value>
Value EvaluateCurve(const Curve<Value> &curve, f32 x);

/// Returns the integral of the samples from the range's start to x.
template <class Value>
Value IntegrateCurve(const Curve<Value> &curve, f32 x);

template <class Value>
bool IsCurveConstant(const Curve<Value> &curve);

/// Inserts after keys of the same time. Returns null if out of memory. Later insertions move the keys.
template <class Value>
typename Curve<Value>::Key *InsertCurveKey(Curve<Value> &curve, const Value &value, f32 time);

/// Moves the first and the last key so that the curve continues straight beyond their neighbours.
template <class Value>
void ExtrapolateSplineEnds(Curve<Value> &curve);

/// Fills the samples from the keys.
template <class Value>
void ResampleCurve(Curve<Value> &curve);

/// Call after changing the keys: clamps the inner ones to the bounds, moves the outer ones and fills the samples.
void FinishCurveKeys(FloatCurve &curve);

/// flags: FloatCurve::Clamp. No effect on a curve without keys.
void SetCurveClamp(FloatCurve &curve, u32 flags, f32 lowerBound, f32 upperBound);

/// Makes a straight line from `first` at `start` to `last` at `end`, with `count` samples.
template <class Value>
void InitCurveFromPoints(Curve<Value> &curve, u32 count, const Value &first, const Value &last, f32 start, f32 end);

template <class Value>
void CopyCurve(Curve<Value> &destination, const Curve<Value> &source);

/// Reads the samples and skips the keys. The range isn't stored and stays unchanged.
template <class Value>
void ReadCurve(Curve<Value> &curve, Stream &stream);

/// sampled: writes what ReadCurve reads, on request the integral instead of the value. Otherwise the keys, for tools.
template <class Value>
void WriteCurve(const Curve<Value> &curve, Stream &stream, bool sampled, bool integral);

/// Transfers the samples.
template <class Value>
void TransferFields(RecordFields &fields, const Curve<Value> &curve);

// Extremes of a curve over 0 to 1, from its samples.

/// Return the greatest and the least value up to x.
f32 CurveMaxUpTo(const FloatCurve &curve, f32 x);
f32 CurveMinUpTo(const FloatCurve &curve, f32 x);
/// Returns the greatest absolute x and y up to there.
Vector2 TrackMaxAbsXY(const Vector3Track &track, f32 x);
/// Returns the x after which the curve is never above 0.
f32 CurveLastPositive(const FloatCurve &curve);
/// Returns the x after which the fourth component is never above the threshold, or 1 if it is above 0 at the end.
f32 TrackLastAlphaAbove(const Vector4Track &track, f32 threshold);

// Inline: called for each particle in each frame.
template <class Value>
inline Value EvaluateSampledCurve(const Curve<Value> &curve, f32 x)
{
    const u32 count = curve.mSamples.GetCount();
    if (count == 0)
    {
        return {};
    }
    const Value *samples = curve.mSamples.GetData();
    const f32 position = (x - curve.mRangeStart) / (curve.mRangeEnd - curve.mRangeStart) * f32(count - 1);
    if (position <= -1)
    {
        return samples[0];
    }
    if (!(position < f32(count - 1)))
    {
        return samples[count - 1];
    }
    const i32 index = i32(position);
    return samples[index] + (samples[index + 1] - samples[index]) * (position - f32(index));
}
}
