/*
 * Builds, measures, evaluates and stores Catmull-Rom paths that may have straight pieces. Setting
 * or editing points ends in RebuildSplineLengths, which places the outer points and adds up the
 * segments' lengths. Until there is a length for every inner point, GetSegmentCount is 0 and
 * evaluation falls back to the first inner point. Queries by distance go through
 * FindSplineSegment, whose segment and fraction then select the point, tangent and rotation.
 * Setting, inserting and removing points leave mRotations alone.
 */
#include "core/maths/spline.h"

#include "core/containers/resize_array.h"
#include "core/maths/scalar.h"
#include "core/streams/primitives.h"

#include <algorithm>

namespace Kovra
{
bool SetSplinePoints(Spline &spline, Span<const Vector3> points)
{
    spline.mPoints.TruncateArray(0);
    spline.mFlags.TruncateArray(0);
    spline.mLengths.TruncateArray(0);
    if (points.IsEmpty() || !ResizeArray(spline.mPoints, points.mCount + 2) ||
        !ResizeArray(spline.mFlags, points.mCount) || !ResizeArray(spline.mLengths, points.mCount))
    {
        return false;
    }
    for (u32 i = 0; i < points.mCount; ++i)
    {
        spline.mPoints[i + 1] = points[i];
    }
    // A single point makes no segment but still gives the path a place: GetSplinePoint returns it
    // for every distance.
    return RebuildSplineLengths(spline);
}

bool InsertSplinePoint(Spline &spline, u32 index, const Vector3 &point)
{
    // Both arrays are checked before either changes, so that points and flags stay in step.
    // mLengths needs no check, because the rebuild resizes it.
    const bool full = spline.mPoints.GetCount() == spline.mPoints.GetCapacity() ||
                      spline.mFlags.GetCount() == spline.mFlags.GetCapacity();
    if (full || index > spline.mFlags.GetCount() || index + 2 > spline.mPoints.GetCount())
    {
        return false;
    }
    spline.mPoints.InsertArrayElement(index + 1, point);
    // The new point starts a curved segment. Inserted at index 1, into a straight segment 0, it
    // leaves the part before it straight.
    spline.mFlags.InsertArrayElement(index, 0);
    return RebuildSplineLengths(spline);
}

bool RemoveSplinePoint(Spline &spline, u32 index)
{
    // The last inner point can't be removed. With 5 points, the valid indices are 0 to 2.
    if (spline.mPoints.GetCount() < 4 || index + 2 >= spline.mPoints.GetCount())
    {
        return false;
    }
    spline.mPoints.RemoveArrayElements(index + 1);
    spline.mFlags.RemoveArrayElements(index);
    return RebuildSplineLengths(spline);
}

static bool IsStraight(const Spline &spline, u32 segment)
{
    return segment < spline.mFlags.GetCount() && spline.mFlags[segment] & Spline::Straight;
}

// Chords cut corners, so a curve may measure slightly short.
f32 CurveLength(const Spline &spline, u32 segment)
{
    constexpr u32 kSteps = 20;
    if (segment >= spline.GetSegmentCount())
    {
        return 0;
    }
    Vector3 from = spline.mPoints[segment + 1];
    if (IsStraight(spline, segment))
    {
        return Length3(spline.mPoints[segment + 2] - from);
    }
    f32 length = 0;
    for (u32 step = 1; step <= kSteps; ++step)
    {
        const Vector3 to = EvaluateSplinePoint(spline, segment, f32(step) / kSteps);
        length += Length3(to - from);
        from = to;
    }
    return length;
}

bool RebuildSplineLengths(Spline &spline)
{
    const u32 count = spline.mPoints.GetCount();
    if (count < 4)
    {
        spline.mInverseLength = 0;
        return ResizeArray(spline.mLengths, count > 2 ? count - 2 : 0);
    }
    Vector3 *points = spline.mPoints.GetData();
    // Each end is mirrored: inner points at x = 10 and 14 put the outer one at 6. This comes
    // before the measuring, because the curves at both ends depend on it.
    points[0] = points[1] * 2 - points[2];
    points[count - 1] = points[count - 2] * 2 - points[count - 3];
    // Sized before the loop, because CurveLength returns 0 as long as the number of lengths
    // doesn't fit the points.
    if (!ResizeArray(spline.mLengths, count - 2))
    {
        return false;
    }
    f32 total = 0;
    spline.mLengths[0] = 0;
    for (u32 segment = 0; segment < count - 3; ++segment)
    {
        total += CurveLength(spline, segment);
        spline.mLengths[segment + 1] = total;
    }
    spline.mInverseLength = total > 0 ? 1 / total : 0;
    return true;
}

// With lengths 0, 3, 7, distance 5 gives segment 1 and fraction 0.5, and distance 3 gives segment
// 0 and fraction 1. Evaluation takes the fraction as the curve's parameter, so inside a curved
// segment the point is only near the distance asked for.
f32 FindSplineSegment(const Spline &spline, f32 distance, u32 &outSegment, f32 &outFraction)
{
    outSegment = 0;
    outFraction = 0;
    const u32 segments = spline.GetSegmentCount();
    if (segments == 0)
    {
        return 0;
    }
    const f32 *lengths = spline.mLengths.GetData();
    distance = ClampValue(distance, 0, lengths[segments]);
    u32 segment = 0;
    while (segment + 1 < segments && distance > lengths[segment + 1])
    {
        ++segment;
    }
    outSegment = segment;
    const f32 length = lengths[segment + 1] - lengths[segment];
    // Avoids a division by zero for a segment between equal points.
    if (length > 0 && distance > lengths[segment])
    {
        outFraction = (distance - lengths[segment]) / length;
    }
    return distance;
}

// w0 to w3 are the weights of the four points around a segment when all pieces are curves. Beside a straight piece the
// curve runs on in that piece's direction: the outer point's weight moves from one end to the other.
static Vector3 BlendPoints(const Spline &spline, u32 segment, f32 w0, f32 w1, f32 w2, f32 w3)
{
    const Vector3 *points = spline.mPoints.GetData() + segment;
    const bool afterLine = segment > 0 && IsStraight(spline, segment - 1);
    // The last inner point has a flag too, though no segment starts there. It's read here for the
    // last segment.
    const bool beforeLine = IsStraight(spline, segment + 1);
    // After a line, this has the effect of replacing points[0] by points[0] - points[1] +
    // points[2], so the curve starts along (points[1] - points[0]) / 2, the line's direction.
    // Before a line, the same happens at the other end. One weight gains what the other loses, so
    // the sum stays the same.
    const f32 moved = (beforeLine ? w3 : 0) - (afterLine ? w0 : 0);
    return w0 * points[0] + (w1 + moved) * points[1] + (w2 - moved) * points[2] + w3 * points[3];
}

// At 0 the weights are 0, 1, 0, 0 and at 1 they are 0, 0, 1, 0, so the path meets its inner
// points. Halfway they are -1/16, 9/16, 9/16, -1/16.
Vector3 EvaluateSplinePoint(const Spline &spline, u32 segment, f32 x)
{
    if (segment >= spline.GetSegmentCount())
    {
        return spline.mPoints.GetCount() > 2 ? spline.mPoints[1] : Vector3{};
    }
    if (IsStraight(spline, segment))
    {
        return LerpVector3(spline.mPoints[segment + 1], spline.mPoints[segment + 2], x);
    }
    const f32 x2 = x * x, x3 = x2 * x;
    return BlendPoints(spline,
                       segment,
                       x2 - 0.5f * (x3 + x),
                       1.5f * x3 - 2.5f * x2 + 1,
                       -1.5f * x3 + 2 * x2 + 0.5f * x,
                       0.5f * (x3 - x2));
}

// The weights are the derivatives by x of those in EvaluateSplinePoint, and add up to 0.
Vector3 EvaluateSplineTangent(const Spline &spline, u32 segment, f32 x)
{
    if (segment >= spline.GetSegmentCount())
    {
        return {};
    }
    if (IsStraight(spline, segment))
    {
        return spline.mPoints[segment + 2] - spline.mPoints[segment + 1];
    }
    const f32 x2 = x * x;
    return BlendPoints(
        spline, segment, 2 * x - 1.5f * x2 - 0.5f, 4.5f * x2 - 5 * x, -4.5f * x2 + 4 * x + 0.5f, 1.5f * x2 - x);
}

// Rotations belong to the inner points: a segment turns from its own to the next one. If there are
// too few, the last one holds.
static Quaternion EvaluateSplineRotation(const Spline &spline, u32 segment, f32 fraction)
{
    if (segment + 1 >= spline.mRotations.GetCount())
    {
        return spline.mRotations.IsEmpty() ? Quaternion{} : spline.mRotations[spline.mRotations.GetCount() - 1];
    }
    return SlerpQuaternion(spline.mRotations[segment], spline.mRotations[segment + 1], fraction);
}

Vector3 GetSplinePoint(const Spline &spline, f32 distance)
{
    u32 segment;
    f32 fraction;
    FindSplineSegment(spline, distance, segment, fraction);
    return EvaluateSplinePoint(spline, segment, fraction);
}

Vector3 GetSplineTangent(const Spline &spline, f32 distance)
{
    u32 segment;
    f32 fraction;
    FindSplineSegment(spline, distance, segment, fraction);
    return EvaluateSplineTangent(spline, segment, fraction);
}

f32 GetSplinePlacement(const Spline &spline, f32 distance, Vector3 &outPoint, Quaternion &outRotation)
{
    u32 segment;
    f32 fraction;
    distance = FindSplineSegment(spline, distance, segment, fraction);
    outPoint = EvaluateSplinePoint(spline, segment, fraction);
    outRotation = EvaluateSplineRotation(spline, segment, fraction);
    return distance;
}

Vector3 GetSplineTangentAtFraction(const Spline &spline, f32 fraction)
{
    return GetSplineTangent(spline, fraction * spline.GetLength());
}

void GetSplinePlacementAtFraction(const Spline &spline, f32 fraction, Vector3 &outPoint, Quaternion &outRotation)
{
    const u32 segments = spline.GetSegmentCount();
    if (spline.GetLength() > 0 || segments == 0)
    {
        GetSplinePlacement(spline, fraction * spline.GetLength(), outPoint, outRotation);
        return;
    }
    // With 4 segments, fraction 0.6 is place 2.4: segment 2, turned by 0.4. Fraction 1 is place 4,
    // which becomes segment 3 with its whole turn.
    const f32 place = ClampToUnit(fraction) * static_cast<f32>(segments);
    const u32 segment = std::min(static_cast<u32>(place), segments - 1);
    outPoint = EvaluateSplinePoint(spline, segment, 0);
    outRotation = EvaluateSplineRotation(spline, segment, place - static_cast<f32>(segment));
}

// Stored arrays come in two forms: bare, with the path's count, or as blocks that begin with a version and a count.

template <class T>
static void ReadElements(DynamicArray<T> &array, Stream &stream, u32 count)
{
    if (!array.ReserveArray(count))
    {
        return stream.Fail("no memory for a path");
    }
    for (u32 i = 0; i < count; ++i)
    {
        array.AppendToArray(ReadStreamValue<T>(stream));
    }
}

template <class T>
static void ReadArray(DynamicArray<T> &array, Stream &stream, bool asBlock, u32 count)
{
    // Stays empty if a block's version isn't 1: its count and elements aren't read then.
    array.TruncateArray(0);
    if (!asBlock)
    {
        ReadElements(array, stream, CheckStreamCount(stream, count, sizeof(T)));
    }
    else if (ReadStreamU32(stream) == 1)
    {
        ReadElements(array, stream, ReadStreamCount(stream, sizeof(T)));
    }
}

// Elements are written as they lie in memory, so the layout of T is part of the stored form: 5
// points take 60 bytes after the two numbers.
template <class T>
static void WriteBlock(const DynamicArray<T> &array, Stream &stream)
{
    WriteStreamU32(stream, 1);
    WriteStreamU32(stream, array.GetCount());
    WriteStreamBytes(stream, array.GetCount() * sizeof(T), array.GetData());
}

void ReadSpline(Spline &spline, Stream &stream)
{
    const bool asBlocks = ReadStreamU32(stream) != 0;
    const u32 count = ReadStreamU32(stream);
    const u32 inner = count > 2 ? count - 2 : 0;
    ReadArray(spline.mPoints, stream, asBlocks, count);
    ReadArray(spline.mLengths, stream, asBlocks, inner);
    ReadArray(spline.mFlags, stream, asBlocks, inner);
    spline.mInverseLength = ReadStreamF32(stream);

    const u32 read = spline.mPoints.GetCount();
    const u32 entries = read > 2 ? read - 2 : 0;
    const bool complete = spline.mFlags.GetCount() == entries && spline.mLengths.GetCount() == entries;
    // Stored lengths are kept if their number fits the points that were read; otherwise they are
    // measured again. This has to follow the reading of mInverseLength, which the rebuild
    // replaces.
    if (!complete && !(ResizeArray(spline.mFlags, entries) && RebuildSplineLengths(spline)))
    {
        stream.Fail("no memory for a path");
    }
}

void ReadSplineWithRotations(Spline &spline, Stream &stream)
{
    const bool asBlock = ReadStreamU32(stream) != 0;
    ReadSpline(spline, stream);
    // Bare rotations come without a count. There is one for each inner point, so the spline must
    // be read first.
    ReadArray(spline.mRotations, stream, asBlock, spline.mFlags.GetCount());
}

// The leading 1 selects the block form. ReadSpline expects the number of points in both forms, so
// it's written here and again in the points' block.
void WriteSpline(const Spline &spline, Stream &stream)
{
    WriteStreamU32(stream, 1);
    WriteStreamU32(stream, spline.mPoints.GetCount());
    WriteBlock(spline.mPoints, stream);
    WriteBlock(spline.mLengths, stream);
    WriteBlock(spline.mFlags, stream);
    WriteStreamF32(stream, spline.mInverseLength);
}

void WriteSplineWithRotations(const Spline &spline, Stream &stream)
{
    WriteStreamU32(stream, 1);
    WriteSpline(spline, stream);
    WriteBlock(spline.mRotations, stream);
}
}
