#pragma once

// A path through points in space, evaluated by the distance along it. Its segments are curved or straight.

#include "core/containers/dynamic_array.h"
#include "core/maths/quaternion.h"
#include "core/streams/stream.h"

namespace Kovra
{
struct Spline
{
    enum SegmentFlag : u8
    {
        Straight = 1,
    };

    // The first and the last point only shape the ends. The path goes through the n - 2 inner ones, and the other
    // arrays have an entry for each of those.
    DynamicArray<Vector3> mPoints;
    DynamicArray<u8> mFlags;             // of the segment that starts at the point
    DynamicArray<f32> mLengths;          // from the path's start to the point
    f32 mInverseLength = 0;              // 0 for a path without length
    DynamicArray<Quaternion> mRotations; // empty in most paths

    /// A path without lengths has no segments.
    u32 GetSegmentCount() const
    {
        const u32 count = mPoints.GetCount();
        return count > 3 && mLengths.GetCount() == count - 2 ? count - 3 : 0;
    }
    f32 GetLength() const { return mLengths.IsEmpty() ? 0 : mLengths[mLengths.GetCount() - 1]; }
};

/// Makes curved segments through all points. Returns false if there are no points or if out of memory.
bool SetSplinePoints(Spline &spline, Span<const Vector3> points);

/// index: among the inner points. Returns false if there is no such index or if the arrays are full: reserve them
/// first.
bool InsertSplinePoint(Spline &spline, u32 index, const Vector3 &point);
bool RemoveSplinePoint(Spline &spline, u32 index);

/// Updates the outer points and the lengths. Called after every change of points or flags. Fewer than two inner points
/// leave the outer ones unchanged.
bool RebuildSplineLengths(Spline &spline);

/// Measures one segment along chords. Returns 0 if there is no such segment.
f32 CurveLength(const Spline &spline, u32 segment);

/// Finds the segment at a distance, and the fraction along it. Returns the distance, clamped to the path's length.
f32 FindSplineSegment(const Spline &spline, f32 distance, u32 &outSegment, f32 &outFraction);

Vector3 EvaluateSplinePoint(const Spline &spline, u32 segment, f32 fraction);
/// Returns a tangent that isn't a unit vector.
Vector3 EvaluateSplineTangent(const Spline &spline, u32 segment, f32 fraction);

Vector3 GetSplinePoint(const Spline &spline, f32 distance);
Vector3 GetSplineTangent(const Spline &spline, f32 distance);
/// Returns the distance, clamped to the path's length.
f32 GetSplinePlacement(const Spline &spline, f32 distance, Vector3 &outPoint, Quaternion &outRotation);

// By a fraction of the whole length
Vector3 GetSplineTangentAtFraction(const Spline &spline, f32 fraction);
/// If the path has no length, its rotation is spread evenly over the segments.
void GetSplinePlacementAtFraction(const Spline &spline, f32 fraction, Vector3 &outPoint, Quaternion &outRotation);

void ReadSpline(Spline &spline, Stream &stream);
void ReadSplineWithRotations(Spline &spline, Stream &stream);
void WriteSpline(const Spline &spline, Stream &stream);
void WriteSplineWithRotations(const Spline &spline, Stream &stream);
}
