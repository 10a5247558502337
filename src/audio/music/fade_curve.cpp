#include "audio/music/fade_curve.h"

#include "core/maths/scalar.h"
#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "core/streams/record_fields.h"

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

static void TransferFields(RecordFields &fields, const FadeCurve::Point &point)
{
    if (fields.Value(0u) != 0) // a version that we don't know
    {
        return;
    }
    fields(point.x, point.y);
    fields.Unused(fields.Value(false) ? 2 : 0);
}

void TransferFields(RecordFields &fields, const FadeCurve &curve)
{
    if (fields.Value(0u) == 0)
    {
        fields(curve.mPoints);
    }
}
}
