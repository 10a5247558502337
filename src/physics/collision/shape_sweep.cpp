#include "physics/collision/shape_sweep.h"

#include "physics/collision/segments.h"

#include <algorithm>

namespace Kovra
{
/// Returns the spheres at the two ends of a capsule, or the one of a sphere.
static SphereSet GetEndSpheres(const PlacedShape &shape)
{
    const OrientedBox &box = shape.mBox;
    if (shape.mKind == BodyShapeKind::Sphere)
    {
        return {1, std::max({box.mHalfExtents.x, box.mHalfExtents.y, box.mHalfExtents.z}), {box.mCentre, box.mCentre}};
    }
    const CapsuleSize size = GetCapsuleSize(box.mHalfExtents);
    const Vector3 arm = size.mHalfLength * box.mAxes.mAxes[size.mAxis];
    return {2, size.mRadius, {box.mCentre + arm, box.mCentre - arm}};
}

static Bounds GetSphereBounds(const SphereSet &ends)
{
    const Vector3 &a = ends.mCentres[0], &b = ends.mCentres[1];
    const auto getRange = [&ends](f32 u, f32 v) -> Bounds::Range {
        return {std::min(u, v) - ends.mRadius, std::max(u, v) + ends.mRadius};
    };
    return {getRange(a.x, b.x), getRange(a.y, b.y), getRange(a.z, b.z)};
}

Bounds GetShapeBounds(const PlacedShape &shape)
{
    return shape.IsRound() ? GetSphereBounds(GetEndSpheres(shape)) : GetOrientedBoxBounds(shape.mBox);
}

ShapeSweep::ShapeSweep(const PlacedShape &shape, const Vector3 &direction, TriangleSides sides)
    : mShape(shape), mEnds(shape.IsRound() ? GetEndSpheres(shape) : SphereSet()),
      mBounds(shape.IsRound() ? GetSphereBounds(mEnds) : GetOrientedBoxBounds(shape.mBox)), mDirection(direction),
      mSides(sides)
{
}

Bounds ShapeSweep::GetBounds(f32 distance) const
{
    Bounds bounds = mBounds;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        (mDirection[axis] < 0 ? bounds[axis].mMin : bounds[axis].mMax) += distance * mDirection[axis];
    }
    return bounds;
}

/// Sweeps the sphere along the direction. The normal of the hit points towards the sphere.
static bool TouchSegment(const Vector3 &centre, f32 radius, const Vector3 &direction, const Vector3 &from,
                         const Vector3 &to, SweepHit &hit)
{
    f32 fraction;
    Vector3 point;
    if (!SweepSphereAgainstSegment(centre, radius, hit.mDistance * direction, from, to, fraction, point) ||
        !(fraction < 1))
    {
        return false;
    }
    const f32 distance = fraction * hit.mDistance;
    const Vector3 away = centre + distance * direction - point;
    hit = {distance, away == Vector3() ? -direction : Normalised(away)};
    return true;
}

/// Tests the part of a capsule between its ends against a segment. radius: the sum of both.
bool ShapeSweep::TouchWithShaft(const Vector3 &from, const Vector3 &to, f32 radius, SweepHit &hit) const
{
    const Vector3 &start = mEnds.mCentres[0], &end = mEnds.mCentres[1];
    bool isTouched = false;
    for (const Vector3 &corner : {from, to})
    {
        if (TouchSegment(corner, radius, -mDirection, start, end, hit))
        {
            hit.mNormal = -hit.mNormal;
            isTouched = true;
        }
    }

    // Lines that cross meet along the normal of both. Parallel ones meet at an end.
    constexpr f32 kParallel = 1e-6f; // square of the sine
    const Vector3 shaft = end - start, edge = to - from, across = Cross3(shaft, edge);
    const f32 square = Dot3(across, across);
    if (!(square > kParallel * Dot3(shaft, shaft) * Dot3(edge, edge)))
    {
        return isTouched;
    }
    const Vector3 normal = Normalised(Dot3(across, start - from) < 0 ? -across : across);
    const f32 approach = -Dot3(normal, mDirection), gap = std::max(Dot3(normal, start - from) - radius, 0.0f);
    if (gap >= approach * hit.mDistance)
    {
        return isTouched;
    }
    const Vector3 between = from - start - gap / approach * mDirection;
    const f32 onShaft = Dot3(Cross3(between, edge), across), onEdge = Dot3(Cross3(between, shaft), across);
    if (onShaft < 0 || onShaft > square || onEdge < 0 || onEdge > square)
    {
        return isTouched;
    }
    hit = {gap / approach, normal};
    return true;
}

bool ShapeSweep::TouchTriangle(const CachedTriangle &triangle, SweepHit &hit) const
{
    if (!mShape.IsRound())
    {
        u32 axisHint = 0;
        BoxTouch touch;
        if (!SweepBoxAgainstTriangle(mShape.mBox, hit.mDistance * mDirection, triangle, mSides, axisHint, touch))
        {
            return false;
        }
        hit = {touch.mFraction * hit.mDistance, touch.mNormal};
        return true;
    }
    if (Dot3(triangle.mNormal, mDirection) >= 0)
    {
        return false;
    }
    const bool isTouched = SweepSpheresAgainstTriangle(mEnds, mDirection, triangle, hit);
    return (mEnds.mCount == 2 && TouchEdgesWithShaft(triangle, hit)) || isTouched;
}

/// Finds edges that fit between the capsule's ends, such as a rail or the edge of a table. Also finds a pipe that is
/// too smooth to have outer edges.
bool ShapeSweep::TouchEdgesWithShaft(const CachedTriangle &triangle, SweepHit &hit) const
{
    const Vector3 shaft = mEnds.mCentres[1] - mEnds.mCentres[0];
    const auto getPlace = [&](u32 corner) { return Dot3(triangle.mCorners[corner] - mEnds.mCentres[0], shaft); };
    const f32 places[3] = {getPlace(0), getPlace(1), getPlace(2)};
    const f32 shift = hit.mDistance * Dot3(mDirection, shaft), square = Dot3(shaft, shaft);
    // The shaft meets a surface that goes on only where it lies along it.
    const f32 lean = Dot3(triangle.mNormal, shaft);
    const u32 edges = lean * lean < (1 - kLyingCosine * kLyingCosine) * square ? 7 : triangle.mOutline;
    bool isTouched = false;
    for (u32 i = 0; i < 3; ++i)
    {
        const u32 next = (i + 1) % 3;
        if (edges >> i & 1 && std::max(places[i], places[next]) >= std::min(shift, 0.0f) &&
            std::min(places[i], places[next]) <= std::max(shift, 0.0f) + square &&
            TouchWithShaft(triangle.mCorners[i], triangle.mCorners[next], mEnds.mRadius, hit))
        {
            // A seam is as flat as its surface, except where it ends at a corner.
            const bool isFlat = !(triangle.mOutline >> i & 1) && Dot3(hit.mNormal, triangle.mNormal) > kLyingCosine;
            hit.mNormal = isFlat ? triangle.mNormal : hit.mNormal;
            isTouched = true;
        }
    }
    return isTouched;
}

bool ShapeSweep::TouchLoneTriangle(const StaticTriangle &triangle, SweepHit &hit) const
{
    constexpr u8 kAllOuter = 0x77;
    return TouchTriangle({triangle, triangle.GetNormal(), {}, SweepHit::kNoTriangle, kAllOuter}, hit);
}

bool ShapeSweep::TouchRoundShape(const PlacedShape &other, SweepHit &hit) const
{
    const SphereSet still = GetEndSpheres(other);
    const f32 radius = mEnds.mRadius + still.mRadius;
    bool isTouched = mEnds.mCount == 2 && TouchWithShaft(still.mCentres[0], still.mCentres[1], radius, hit);
    for (u32 i = 0; i < mEnds.mCount; ++i)
    {
        isTouched |= TouchSegment(mEnds.mCentres[i], radius, mDirection, still.mCentres[0], still.mCentres[1], hit);
    }
    return isTouched;
}

bool ShapeSweep::TouchBoxSides(const OrientedBox &box, SweepHit &hit) const
{
    const auto getArm = [&box](u32 axis) { return box.mHalfExtents[axis % 3] * box.mAxes.mAxes[axis % 3]; };
    bool isTouched = false;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        // Of two opposite sides, only the one that faces the motion is tested. The diagonal is no outer edge.
        constexpr u8 kOutline = 0x73;
        const f32 sign = Dot3(box.mAxes.mAxes[axis], mDirection) < 0 ? 1.0f : -1.0f;
        const Vector3 middle = box.mCentre + sign * getArm(axis), normal = sign * box.mAxes.mAxes[axis];
        const Vector3 u = sign * getArm(axis + 1), v = getArm(axis + 2);
        for (const f32 half : {1.0f, -1.0f})
        {
            const StaticTriangle corners{{middle - half * (u + v), middle + half * (u - v), middle + half * (u + v)}};
            isTouched |= TouchTriangle({corners, normal, {}, SweepHit::kNoTriangle, kOutline}, hit);
        }
    }
    return isTouched;
}

bool ShapeSweep::TouchShape(const PlacedShape &other, SweepHit &hit) const
{
    if (!(hit.mDistance > 0) || !GetBounds(hit.mDistance).Overlaps(GetShapeBounds(other)))
    {
        return false;
    }
    // Between round ones the sweep itself finds an overlap that it leads deeper into.
    if (mShape.IsRound() && other.IsRound() && mSides == TriangleSides::Front)
    {
        return TouchRoundShape(other, hit);
    }
    ContactList overlaps;
    FindShapeContacts(mShape, other, overlaps);
    if (overlaps.mCount > 0 && overlaps.GetDeepest().mDepth > 0)
    {
        // Both are convex: a motion that doesn't lead deeper at its start never does.
        const Vector3 &normal = overlaps.GetDeepest().mNormal;
        const bool isStopped = mSides == TriangleSides::Both || Dot3(normal, mDirection) < 0;
        hit = isStopped ? SweepHit{0, normal} : hit;
        return isStopped;
    }
    if (mShape.IsRound())
    {
        return other.IsRound() ? TouchRoundShape(other, hit) : TouchBoxSides(other.mBox, hit);
    }
    if (other.IsRound())
    {
        const bool isTouched = ShapeSweep(other, -mDirection, mSides).TouchBoxSides(mShape.mBox, hit);
        hit.mNormal = isTouched ? -hit.mNormal : hit.mNormal;
        return isTouched;
    }
    BoxTouch touch;
    if (!SweepBoxAgainstBox(mShape.mBox, other.mBox, hit.mDistance * mDirection, touch))
    {
        return false;
    }
    hit = {touch.mFraction * hit.mDistance, touch.mNormal};
    return true;
}

Vector3 SlidePlanes::Slide(const Vector3 &motion, const Vector3 &normal)
{
    // A little away from the surfaces, or rounding would have the motion touch them again.
    const f32 away = 1e-4f * Length3(motion);
    const auto leadsInto = [away](const Vector3 &v, const Vector3 &plane) { return Dot3(v, plane) < -away; };
    constexpr f32 kSame = 0.999f;
    if (Dot3(normal, mLast) < kSame)
    {
        mBeforeLast = mLast;
    }
    mLast = normal;

    const Vector3 along = motion + (away - std::min(Dot3(motion, normal), 0.0f)) * normal;
    if (!leadsInto(along, mBeforeLast))
    {
        return along;
    }
    // In a corner of three the crease leads into the third, whose own crease then leads back: the slides run out.
    const Vector3 crease = Normalised(Cross3(normal, mBeforeLast));
    const f32 length = Dot3(motion, crease);
    return length * crease + 1e-4f * __builtin_fabsf(length) * (normal + mBeforeLast);
}
}
