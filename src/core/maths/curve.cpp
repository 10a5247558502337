/*
 * Evaluates, builds and stores curves that have two forms: keys, joined by lines and splines, and
 * samples at even steps over the range. Where there are keys they are the source, and
 * ResampleCurve derives the samples from them; a curve that was read has samples only. Integrals
 * and the searches for extremes use the samples, so a change of keys must be followed by
 * resampling, which FinishCurveKeys does for curves of numbers. The templates are instantiated at
 * the end for the four value types.
 */
#include "core/maths/curve.h"

#include "core/containers/resize_array.h"
#include "core/streams/maths_io.h"
#include "core/streams/record_fields.h"

namespace Kovra
{
// Stored curves begin with one of these, or with the number of keys. What differs is what stands before the samples.
static constexpr u32 kWithKeys = 10000;
static constexpr u32 kWithClampedKeys = 10001;
static constexpr u32 kWithForm = 10002;
static constexpr u32 kNewest = 10003;

// Values are read and written as plain arrays of f32 through this count, so a value type may have
// no other members.
template <class Value>
static constexpr u32 kFloats = sizeof(Value) / sizeof(f32);

// Holds every component to the same two bounds, each only if its flag is set.
template <class Value>
static void ClampToBounds(const Curve<Value> &curve, Value &value)
{
    f32 *parts = reinterpret_cast<f32 *>(&value);
    for (u32 i = 0; i < kFloats<Value>; ++i)
    {
        if (curve.mClampFlags & Curve<Value>::ClampBelow && parts[i] < curve.mLowerBound)
        {
            parts[i] = curve.mLowerBound;
        }
        if (curve.mClampFlags & Curve<Value>::ClampAbove && parts[i] > curve.mUpperBound)
        {
            parts[i] = curve.mUpperBound;
        }
    }
}

template <class Value>
Value EvaluateCurve(const Curve<Value> &curve, f32 x)
{
    const u32 count = curve.mKeys.GetCount();
    if (count == 0)
    {
        return EvaluateSampledCurve(curve, x);
    }
    const auto *keys = curve.mKeys.GetData();
    u32 k = 0;
    // Stops at the segment that x lies in. An x before the first key stays in segment 0, where t
    // becomes negative and the line goes on backwards; behind the last key, k is count - 1 and the
    // last value holds.
    while (k + 1 < count && x > keys[k + 1].mTime)
    {
        ++k;
    }
    Value value = keys[k].mValue;
    // A spline needs a key on both sides of its segment. With four keys only the middle segment is
    // smooth, and the first and last are straight.
    const bool smooth = k > 0 && k + 2 < count;
    if (k + 1 < count)
    {
        const Value a = keys[k].mValue, b = keys[k + 1].mValue;
        const f32 length = keys[k + 1].mTime - keys[k].mTime;
        // Two keys at the same time would otherwise divide by zero.
        const f32 t = length > 0 ? (x - keys[k].mTime) / length : 0;
        value = a * (1 - t) + b * t;
        if (smooth)
        {
            const Value before = keys[k - 1].mValue, after = keys[k + 2].mValue;
            // A Catmull-Rom spline: it runs through a at t = 0 and b at t = 1, and the outer two
            // keys only shape its slope. It can leave the range of its keys: 0, 1, 1, 0 give 1.125
            // in the middle, hence the clamp below.
            value = a + ((a * 3 - b * 3 + after - before) * (t * t * t) +
                         (before * 2 - a * 5 + b * 4 - after) * (t * t) + (b - before) * t) *
                            0.5f;
        }
    }
    // Only numbers are held to their bounds everywhere, vectors where the curve may swing over its keys.
    if (smooth || kFloats<Value> == 1)
    {
        ClampToBounds(curve, value);
    }
    return value;
}

// Returns the area from mRangeStart to x under the samples joined by lines. Keys are ignored, so
// the samples must be up to date. Behind the range the area stays that of the whole curve.
template <class Value>
Value IntegrateCurve(const Curve<Value> &curve, f32 x)
{
    const u32 count = curve.mSamples.GetCount();
    const Value *samples = curve.mSamples.GetData();
    if (count < 2)
    {
        // A single sample stands for a constant value.
        return count ? samples[0] * (x - curve.mRangeStart) : Value{};
    }
    Value area{};
    const f32 step = (curve.mRangeEnd - curve.mRangeStart) / f32(count - 1);
    // A range without length has a step of 0 and gives no area.
    for (u32 i = 1; i < count && step > 0; ++i)
    {
        const Value a = samples[i - 1], b = samples[i];
        if (x < curve.mRangeStart + step * f32(i))
        {
            const f32 part = x - (curve.mRangeStart + step * f32(i - 1));
            // The area is the mean height times the width. For samples 0 and 2 one apart and x
            // halfway, that's 0.5 * 0.5 = 0.25.
            return area + (a + (b - a) * (part / step * 0.5f)) * part;
        }
        area = area + (a + b) * (0.5f * step);
    }
    return area;
}

// Compares exactly, without tolerance. Samples are only looked at if there are no keys.
template <class Value>
bool IsCurveConstant(const Curve<Value> &curve)
{
    const Value value = EvaluateCurve(curve, curve.mRangeStart);
    for (const auto &key : curve.mKeys)
    {
        if (!(key.mValue == value))
        {
            return false;
        }
    }
    for (u32 i = 0; curve.mKeys.IsEmpty() && i < curve.mSamples.GetCount(); ++i)
    {
        if (!(curve.mSamples[i] == value))
        {
            return false;
        }
    }
    return true;
}

template <class Value>
typename Curve<Value>::Key *InsertCurveKey(Curve<Value> &curve, const Value &value, f32 time)
{
    // Searching from the end keeps the keys sorted, which EvaluateCurve relies on, and puts a new
    // key behind those with the same time. The result is null if the array can't grow.
    u32 index = curve.mKeys.GetCount();
    while (index > 0 && curve.mKeys[index - 1].mTime > time)
    {
        --index;
    }
    return curve.mKeys.GrowArray() ? curve.mKeys.InsertArrayElement(index, {value, time}) : nullptr;
}

// Replaces the values of the first and last key, which then only steer the spline: it leaves the
// second key with the slope of the line to the third. Keys 5, 1, 3, 4 become -1, 1, 3, 5.
template <class Value>
void ExtrapolateSplineEnds(Curve<Value> &curve)
{
    const u32 count = curve.mKeys.GetCount();
    if (count >= 3)
    {
        auto *keys = curve.mKeys.GetData();
        keys[0].mValue = keys[1].mValue * 2 - keys[2].mValue;
        keys[count - 1].mValue = keys[count - 2].mValue * 2 - keys[count - 3].mValue;
    }
}

template <class Value>
void ResampleCurve(Curve<Value> &curve)
{
    const u32 count = curve.mSamples.GetCount();
    // Without keys there is nothing to derive from, so existing samples stay.
    for (u32 i = 0; !curve.mKeys.IsEmpty() && i < count; ++i)
    {
        const f32 t = f32(i) / f32(count - 1);
        // A single sample would make t 0 / 0, so it's taken at 0 instead. Weighting both ends
        // meets them exactly at t = 0 and t = 1.
        const f32 x = count == 1 ? 0 : (1 - t) * curve.mRangeStart + t * curve.mRangeEnd;
        curve.mSamples[i] = EvaluateCurve(curve, x);
    }
}

// Leaves the range as it is, so callers set it themselves, and ReadCurve keeps the one that the
// curve had.
template <class Value>
static void ClearCurve(Curve<Value> &curve)
{
    curve.mKeys.ClearBuffer();
    curve.mSamples.ClearBuffer();
    curve.mLowerBound = curve.mUpperBound = 0;
    curve.mClampFlags = 0;
}

template <class Value>
void InitCurveFromPoints(Curve<Value> &curve, u32 count, const Value &first, const Value &last, f32 start, f32 end)
{
    ClearCurve(curve);
    // The outer keys lie on the same line, one range length outside. From 2 to 4 over 0 to 1, the
    // keys are 0, 2, 4, 6 at -1, 0, 1, 2, so the spline between the inner two is straight.
    InsertCurveKey(curve, first * 2 - last, 2 * start - end);
    InsertCurveKey(curve, first, start);
    InsertCurveKey(curve, last, end);
    InsertCurveKey(curve, last * 2 - first, 2 * end - start);
    curve.mRangeStart = start;
    curve.mRangeEnd = end;
    if (ResizeArray(curve.mSamples, count))
    {
        ResampleCurve(curve);
    }
}

template <class Value>
void CopyCurve(Curve<Value> &destination, const Curve<Value> &source)
{
    // The destination is emptied before anything is copied, so it can't be the source.
    ClearCurve(destination);
    destination.mRangeStart = source.mRangeStart;
    destination.mRangeEnd = source.mRangeEnd;
    // Bounds belong to the keys and are copied only with them. If the keys can't be copied, the
    // curve still gets its samples.
    if (!source.mKeys.IsEmpty() && destination.mKeys.CopyArray(source.mKeys))
    {
        destination.mLowerBound = source.mLowerBound;
        destination.mUpperBound = source.mUpperBound;
        destination.mClampFlags = source.mClampFlags & (Curve<Value>::ClampBelow | Curve<Value>::ClampAbove);
    }
    if (!destination.mSamples.CopyArray(source.mSamples))
    {
        destination.mSamples.ClearBuffer();
    }
}

template <class Value>
void ReadCurve(Curve<Value> &curve, Stream &stream)
{
    ClearCurve(curve);
    const u32 version = ReadStreamU32(stream);
    if (version >= kWithForm)
    {
        ReadStreamU32(stream);
    }
    else
    {
        constexpr u32 kKeySize = sizeof(Value) + sizeof(f32);
        // A first number below 10000 is itself the count: 7 means seven keys. They're skipped,
        // because only the samples are used.
        const u32 keys = version < kWithKeys ? version : ReadStreamU32(stream);
        SkipStreamBytes(stream, CheckStreamCount(stream, keys, kKeySize) * kKeySize);
        if (version == kWithClampedKeys)
        {
            SkipStreamBytes(stream, 12);
        }
    }
    const u32 count = ReadStreamCount(stream, sizeof(Value));
    // Reserved for all samples at once, so the loop needs no more memory.
    if (!curve.mSamples.ReserveArray(count))
    {
        return stream.Fail("no memory for a curve");
    }
    for (u32 i = 0; i < count; ++i)
    {
        Value value{};
        for (u32 part = 0; part < kFloats<Value>; ++part)
        {
            reinterpret_cast<f32 *>(&value)[part] = ReadStreamFiniteF32(stream);
        }
        curve.mSamples.AppendToArray(value);
    }
}

template <class Value>
static void WriteValue(Stream &stream, const Value &value)
{
    for (u32 i = 0; i < kFloats<Value>; ++i)
    {
        WriteStreamF32(stream, reinterpret_cast<const f32 *>(&value)[i]);
    }
}

template <class Value>
static void WriteSamples(const Curve<Value> &curve, Stream &stream, bool integral)
{
    const bool constant = IsCurveConstant(curve);
    // Four keys, as InitCurveFromPoints and FinishCurveKeys leave them, make a straight line
    // between the inner two, so its ends are enough. This holds only while the outer keys lie on
    // that line.
    const bool straight = !constant && !integral && curve.mKeys.GetCount() == 4;
    u32 count = curve.mSamples.GetCount();
    if (constant || straight)
    {
        // The integral of a constant is a line and needs two values: a constant 3 over 0 to 2 is
        // written as 0 and 6.
        count = constant && !integral ? 1 : 2;
    }
    WriteStreamU32(stream, count);
    for (u32 i = 0; i < count; ++i)
    {
        const f32 t = count > 1 ? f32(i) / f32(count - 1) : 0;
        const f32 x = curve.mRangeStart + (curve.mRangeEnd - curve.mRangeStart) * t;
        WriteValue(stream,
                   integral               ? IntegrateCurve(curve, x)
                   : constant || straight ? EvaluateCurve(curve, x)
                                          : curve.mSamples[i]);
    }
}

template <class Value>
void WriteCurve(const Curve<Value> &curve, Stream &stream, bool sampled, bool integral)
{
    WriteStreamU32(stream, kNewest);
    WriteStreamU32(stream, sampled);
    if (sampled)
    {
        // This form has neither keys nor bounds nor range, just the samples.
        return WriteSamples(curve, stream, integral);
    }
    WriteStreamU32(stream, curve.mKeys.GetCount());
    for (const auto &key : curve.mKeys)
    {
        WriteValue(stream, key.mValue);
        WriteStreamF32(stream, key.mTime);
    }
    WriteStreamF32(stream, curve.mLowerBound);
    WriteStreamF32(stream, curve.mUpperBound);
    WriteStreamU32(stream, curve.mClampFlags);
    // Only the number of samples is written, since ResampleCurve can derive them from the keys.
    WriteStreamU32(stream, curve.mSamples.GetCount());
    WriteStreamF32(stream, curve.mRangeStart);
    WriteStreamF32(stream, curve.mRangeEnd);
}

template <class Value>
void TransferFields(RecordFields &fields, const Curve<Value> &curve)
{
    // Always written as samples, the form that ReadCurve takes. The curve is const for writing, so
    // reading has to get it through Edit.
    fields.IsReading() ? ReadCurve(fields.Edit(curve), fields.GetStream())
                       : WriteCurve(curve, fields.GetStream(), true, false);
}

void FinishCurveKeys(FloatCurve &curve)
{
    const u32 count = curve.mKeys.GetCount();
    // The outer keys are left out because they're set anew below, and may end up outside the
    // bounds. With an upper bound of 1, inner keys 1.5 and 0.5 become 1 and 0.5, and the first key
    // 1.5. The order matters: the ends follow from the clamped keys, the samples from both.
    for (u32 i = 1; count >= 4 && i + 1 < count; ++i)
    {
        ClampToBounds(curve, curve.mKeys[i].mValue);
    }
    ExtrapolateSplineEnds(curve);
    ResampleCurve(curve);
}

void SetCurveClamp(FloatCurve &curve, u32 flags, f32 lowerBound, f32 upperBound)
{
    // The bounds act through the keys, so a curve with samples only stays unchanged.
    if (!curve.mKeys.IsEmpty())
    {
        curve.mClampFlags = flags;
        curve.mLowerBound = lowerBound;
        curve.mUpperBound = upperBound;
        FinishCurveKeys(curve);
    }
}

/// Calls visit(value) for the samples up to x, and for the value there.
template <class Value, class Visit>
static void VisitSamplesUpTo(const Curve<Value> &curve, f32 x, Visit &&visit)
{
    const u32 count = curve.mSamples.GetCount();
    // x is a part of the curve, 0 to 1. With five samples and x = 0.6, last is 2.4: samples 0, 1
    // and 2 are visited, then the value at 0.6. From 1 on, all samples are visited and nothing is
    // left between them.
    const f32 last = count ? f32(count - 1) * (x > 0 ? x : 0) : -1;
    for (u32 i = 0; i < count && f32(i) <= last; ++i)
    {
        visit(curve.mSamples[i]);
    }
    if (x < 1)
    {
        visit(EvaluateSampledCurve(curve, x));
    }
}

f32 CurveMaxUpTo(const FloatCurve &curve, f32 x)
{
    // Starts from a sample instead of 0, so a curve that is negative throughout gets its own
    // maximum.
    f32 most = curve.mSamples.IsEmpty() ? 0 : curve.mSamples[0];
    VisitSamplesUpTo(curve, x, [&](f32 value) { most = value > most ? value : most; });
    return most;
}

f32 CurveMinUpTo(const FloatCurve &curve, f32 x)
{
    f32 least = curve.mSamples.IsEmpty() ? 0 : curve.mSamples[0];
    VisitSamplesUpTo(curve, x, [&](f32 value) { least = value < least ? value : least; });
    return least;
}

// Treats x and y apart, so they may come from different samples: (3, 1) and (-2, -5) give (3, 5).
// z is ignored.
Vector2 TrackMaxAbsXY(const Vector3Track &track, f32 x)
{
    Vector2 most;
    const auto grow = [&](const Vector3 &value)
    {
        const f32 sizeX = __builtin_fabsf(value.x), sizeY = __builtin_fabsf(value.y);
        most = {sizeX > most.x ? sizeX : most.x, sizeY > most.y ? sizeY : most.y};
    };
    VisitSamplesUpTo(track, x, grow);
    return most;
}

/// Returns the part of the curve, 0 to 1, up to one sample behind the last that passes the test. Returns 1 if the last
/// sample passes.
template <class Value, class Test>
static f32 FindLastPart(const Curve<Value> &curve, Test &&test)
{
    const u32 count = curve.mSamples.GetCount();
    // Ends up one behind the last sample that passes. If that is number 2 of 0 to 4, the result is
    // 3 / 4 = 0.75. No samples give 0, and a single one gives 0 or 1 before the division by count
    // - 1 is reached.
    u32 end = count;
    while (end > 0 && !test(curve.mSamples[end - 1]))
    {
        --end;
    }
    return end == 0 ? 0 : end == count ? 1 : f32(end) / f32(count - 1);
}

f32 CurveLastPositive(const FloatCurve &curve)
{
    return FindLastPart(curve, [](f32 value) { return value > 0; });
}

f32 TrackLastAlphaAbove(const Vector4Track &track, f32 threshold)
{
    const u32 count = track.mSamples.GetCount();
    // A track that ends visible counts as a whole, even if its last alpha is below the threshold:
    // 0.05 at a threshold of 0.1 still gives 1.
    return count && track.mSamples[count - 1].w > 0
               ? 1
               : FindLastPart(track, [&](const Vector4 &value) { return value.w > threshold; });
}

// The template bodies are in this source file, so others can link only to what is instantiated
// here. A new public curve template needs a line in the macro, a new value type a use of it.
#define KOVRA_CURVE(Value)                                                                                             \
    template Value EvaluateCurve(const Curve<Value> &, f32);                                                           \
    template Value IntegrateCurve(const Curve<Value> &, f32);                                                          \
    template bool IsCurveConstant(const Curve<Value> &);                                                               \
    template Curve<Value>::Key *InsertCurveKey(Curve<Value> &, const Value &, f32);                                    \
    template void ExtrapolateSplineEnds(Curve<Value> &);                                                               \
    template void ResampleCurve(Curve<Value> &);                                                                       \
    template void InitCurveFromPoints(Curve<Value> &, u32, const Value &, const Value &, f32, f32);                    \
    template void CopyCurve(Curve<Value> &, const Curve<Value> &);                                                     \
    template void ReadCurve(Curve<Value> &, Stream &);                                                                 \
    template void WriteCurve(const Curve<Value> &, Stream &, bool, bool);                                              \
    template void TransferFields(RecordFields &, const Curve<Value> &);

KOVRA_CURVE(f32)
KOVRA_CURVE(Vector2)
KOVRA_CURVE(Vector3)
KOVRA_CURVE(Vector4)
}
