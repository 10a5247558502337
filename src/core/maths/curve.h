#pragma once

// A value over time, distance or age. At run time it is a table of samples, spread evenly over a range; keys exist
// where a curve is made, and fill the table.

#include "core/containers/dynamic_array.h"
#include "core/maths/vector.h"
#include "core/streams/stream.h"

namespace Kovra
{
/// f32, Vector2, Vector3 or Vector4 as the value. Copies are made by CopyCurve.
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

/// From the samples alone. Outside the range the nearest one, but up to one step below it the first piece is extended.
template <class Value>
Value EvaluateSampledCurve(const Curve<Value> &curve, f32 x);

/// From the keys, if there are any: straight between the first two and the last two, smooth between all others. Before
/// the first key the first piece is extended.
template <class Value>
Value EvaluateCurve(const Curve<Value> &curve, f32 x);

/// The area below the samples from the range's start to x.
template <class Value>
Value IntegrateCurve(const Curve<Value> &curve, f32 x);

template <class Value>
bool IsCurveConstant(const Curve<Value> &curve);

/// After the keys of the same time. Null when there is no memory. Later insertions move the keys.
template <class Value>
typename Curve<Value>::Key *InsertCurveKey(Curve<Value> &curve, const Value &value, f32 time);

/// Moves the first and the last key so that the curve runs on straight beyond their neighbours.
template <class Value>
void ExtrapolateSplineEnds(Curve<Value> &curve);

/// Fills the samples from the keys.
template <class Value>
void ResampleCurve(Curve<Value> &curve);

/// After a change of the keys: holds the inner ones to the bounds, moves the outer ones and fills the samples.
void FinishCurveKeys(FloatCurve &curve);

/// flags: of FloatCurve::Clamp. Does nothing for a curve without keys.
void SetCurveClamp(FloatCurve &curve, u32 flags, f32 lowerBound, f32 upperBound);

/// A straight line from `first` at `start` to `last` at `end`, with `count` samples.
template <class Value>
void InitCurveFromPoints(Curve<Value> &curve, u32 count, const Value &first, const Value &last, f32 start, f32 end);

template <class Value>
void CopyCurve(Curve<Value> &destination, const Curve<Value> &source);

/// Reads the samples; keys are skipped. The range stays, it isn't stored.
template <class Value>
void ReadCurve(Curve<Value> &curve, Stream &stream);

/// sampled: what ReadCurve reads, with the integral instead of the value if asked. Otherwise the keys, for tools.
template <class Value>
void WriteCurve(const Curve<Value> &curve, Stream &stream, bool sampled, bool integral);

// What a curve over 0 to 1 reaches, from its samples.

/// The greatest and the least value up to x.
f32 CurveMaxUpTo(const FloatCurve &curve, f32 x);
f32 CurveMinUpTo(const FloatCurve &curve, f32 x);
/// The greatest sizes of x and y up to there.
Vector2 TrackMaxAbsXY(const Vector3Track &track, f32 x);
/// From when on the curve isn't above 0 any more.
f32 CurveLastPositive(const FloatCurve &curve);
/// From when on the fourth value isn't above the threshold any more.
f32 TrackLastAlphaAbove(const Vector4Track &track, f32 threshold);

// Called for each particle in each frame.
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
