#include "audio/music/fade_curve.h"

#include "core/maths/scalar.h"
#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"

#include <cmath>

namespace Kovra
{
static constexpr u32 kMostAddedPoints = 16;

void AddCurvePoint(FadeCurve &curve, f32 x, f32 y)
{
    u32 place = curve.mPoints.GetCount();
    if (place >= kMostAddedPoints || !curve.mPoints.GrowArray())
    {
        return;
    }
    while (place > 0 && curve.mPoints[place - 1].x > x)
    {
        --place;
    }
    curve.mPoints.InsertArrayElement(place, {x, y});
}

f32 EvaluateFadeCurve(const FadeCurve &curve, f32 x)
{
    const FadeCurve::Point *before = nullptr;
    for (const FadeCurve::Point &point : curve.mPoints)
    {
        if (x <= point.x)
        {
            return before ? BlendValue(before->y, point.y, (x - before->x) / (point.x - before->x)) : point.y;
        }
        before = &point;
    }
    return before ? before->y : 0;
}

f32 CurveEndTime(const FadeCurve &curve)
{
    const u32 count = curve.mPoints.GetCount();
    if (count < 2)
    {
        return 0;
    }
    u32 first = count - 1;
    while (first > 0 && std::fabs(curve.mPoints[first - 1].y - curve.mPoints[count - 1].y) <= 1e-6f)
    {
        --first;
    }
    return curve.mPoints[first].x;
}

static FadeCurve::Point ReadPoint(Stream &stream)
{
    if (ReadStreamU32(stream) != 0) // a version that we don't know
    {
        return {};
    }
    const FadeCurve::Point point = {ReadStreamFiniteF32(stream), ReadStreamFiniteF32(stream)};
    if (ReadStreamBool(stream))
    {
        SkipStreamBytes(stream, 2);
    }
    return point;
}

void ReadFadeCurve(FadeCurve &curve, Stream &stream)
{
    curve.mPoints.TruncateArray(0);
    if (ReadStreamU32(stream) != 0)
    {
        return;
    }
    const u32 count = ReadStreamCount(stream, 4);
    if (!curve.mPoints.ReserveArray(count))
    {
        return stream.Fail("no memory for a fade curve");
    }
    for (u32 i = 0; i < count; ++i)
    {
        curve.mPoints.AppendToArray(ReadPoint(stream));
    }
}

void WriteFadeCurve(const FadeCurve &curve, Stream &stream)
{
    WriteStreamU32(stream, 0);
    WriteStreamU32(stream, curve.mPoints.GetCount());
    for (const FadeCurve::Point &point : curve.mPoints)
    {
        WriteStreamU32(stream, 0);
        WriteStreamF32(stream, point.x);
        WriteStreamF32(stream, point.y);
        WriteStreamBool(stream, false);
    }
}
}
