#pragma once

// A gain over time or over distance, straight between its points. Any thread.

#include "core/containers/dynamic_array.h"

namespace Kovra
{
class Stream;

struct FadeCurve
{
    struct Point
    {
        f32 x = 0, y = 0;
    };
    DynamicArray<Point> mPoints; // by ascending x
};

/// In its place. Ignored when the curve has 16.
void AddCurvePoint(FadeCurve &curve, f32 x, f32 y);

/// Flat before the first point and behind the last. 0 without points.
f32 EvaluateFadeCurve(const FadeCurve &curve, f32 x);

/// From where on it stays flat.
f32 CurveEndTime(const FadeCurve &curve);

/// In place of its points: all that are stored, in their order.
void ReadFadeCurve(FadeCurve &curve, Stream &stream);
void WriteFadeCurve(const FadeCurve &curve, Stream &stream);
}
