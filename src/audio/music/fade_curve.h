#pragma once

// A gain over time or distance, interpolated linearly between points. Thread-safe.

#include "core/containers/dynamic_array.h"

namespace Kovra
{
class RecordFields;
class Stream;

struct FadeCurve
{
    struct Point
    {
        f32 x = 0, y = 0;
    };
    DynamicArray<Point> mPoints; // by ascending x
};

/// Inserts a point, sorted by x. Ignored if the curve already has 16.
void AddCurvePoint(FadeCurve &curve, f32 x, f32 y);

/// The curve is flat before the first point and after the last. Returns 0 without points.
f32 EvaluateFadeCurve(const FadeCurve &curve, f32 x);

/// Returns the x from which the curve stays flat.
f32 CurveEndTime(const FadeCurve &curve);

void TransferFields(RecordFields &fields, const FadeCurve &curve);
}
