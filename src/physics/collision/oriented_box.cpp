/*
 * Tests boxes against boxes, spheres and rays, mostly by turning the problem into the space of one
 * box, where that box is a plain range on each axis. Distance questions then go through
 * BoundsSeparation and ray questions through FindCrossedSide, and results are turned back to world
 * space where needed. Nothing is kept between calls.
 */
#include "physics/collision/oriented_box.h"

#include <cmath>

namespace Kovra
{
OrientedBox MakeOrientedBox(const Bounds &bounds, const AxisRows &axes, const Vector3 &position)
{
    // The centre of the bounds needn't be the object's origin, so it has to turn with the axes
    // before the position is added.
    return {bounds.GetHalfExtents(), position + ToWorld(axes, bounds.GetCentre()), axes};
}

Bounds GetOrientedBoxBounds(const OrientedBox &box)
{
    Bounds bounds;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        f32 reach = 0;
        for (u32 i = 0; i < 3; ++i)
        {
            // Each half extent adds its share, whatever its sign: half extents (2, 1, 1) turned by
            // 45 degrees about z reach 0.707 * 2 + 0.707 * 1 = 2.12 in x.
            reach += std::fabs(box.mHalfExtents[i] * Vector3(box.mAxes.mAxes[i])[axis]);
        }
        bounds[axis] = {box.mCentre[axis] - reach, box.mCentre[axis] + reach};
    }
    return bounds;
}

// Looks for an axis along which the centres are further apart than both boxes reach together. If
// none of a's three sides, b's three sides and the nine cross products of their edges is such an
// axis, the boxes intersect.
bool IntersectOrientedBoxes(const OrientedBox &a, const OrientedBox &b)
{
    // In a's space: b's centre, and b's axes as columns.
    const Vector3 gap = ToLocal(a.mAxes, b.mCentre - a.mCentre);
    const Vector3 &ha = a.mHalfExtents, &hb = b.mHalfExtents;
    f32 turn[3][3], sizes[3][3];
    for (u32 i = 0; i < 3; ++i)
    {
        for (u32 k = 0; k < 3; ++k)
        {
            turn[i][k] = Dot3(a.mAxes.mAxes[i], b.mAxes.mAxes[k]);
            sizes[i][k] = std::fabs(turn[i][k]);
        }
        if (std::fabs(gap[i]) > ha[i] + hb.x * sizes[i][0] + hb.y * sizes[i][1] + hb.z * sizes[i][2])
        {
            return false;
        }
    }
    for (u32 k = 0; k < 3; ++k)
    {
        // Column k of `turn` is b's axis k in a's space, so this is the gap along that axis.
        const f32 along = gap.x * turn[0][k] + gap.y * turn[1][k] + gap.z * turn[2][k];
        if (std::fabs(along) > hb[k] + ha.x * sizes[0][k] + ha.y * sizes[1][k] + ha.z * sizes[2][k])
        {
            return false;
        }
    }
    for (u32 i = 0; i < 3; ++i)
    {
        const u32 i1 = (i + 1) % 3, i2 = (i + 2) % 3;
        for (u32 k = 0; k < 3; ++k)
        {
            constexpr f32 kParallel = 0.999999f; // such axes say nothing that the sides haven't said
            // The cross product of nearly parallel axes is almost zero, so rounding alone could
            // bring `along` above `reach` and separate boxes that intersect.
            if (turn[i][k] * turn[i][k] > kParallel)
            {
                continue;
            }
            const u32 k1 = (k + 1) % 3, k2 = (k + 2) % 3;
            // The axis is the cross product of a's axis i and b's axis k. It isn't normalised,
            // which is harmless as both sides of the comparison are scaled by its length.
            const f32 along = gap[i2] * turn[i1][k] - gap[i1] * turn[i2][k];
            const f32 reach =
                ha[i1] * sizes[i2][k] + ha[i2] * sizes[i1][k] + hb[k1] * sizes[i][k2] + hb[k2] * sizes[i][k1];
            if (std::fabs(along) > reach)
            {
                return false;
            }
        }
    }
    return true;
}

Vector3 BoundsSeparation(const Bounds &bounds, const Vector3 &point)
{
    // NaN stays NaN, and is therefore never inside.
    const auto separate = [](const Bounds::Range &range, f32 value) {
        // For a range of 0 to 1, the value 3 gives -2 and the value -1 gives 1.
        return (value < range.mMin ? range.mMin : value > range.mMax ? range.mMax : value) - value;
    };
    return {separate(bounds.x, point.x), separate(bounds.y, point.y), separate(bounds.z, point.z)};
}

static Bounds MakeCentredBounds(const Vector3 &half)
{
    return {{-half.x, half.x}, {-half.y, half.y}, {-half.z, half.z}};
}

static f32 GetSmallest(const Vector3 &v)
{
    return std::fmin(v.x, std::fmin(v.y, v.z));
}

bool BoxesOverlapWithSeparation(const OrientedBox &a, const OrientedBox &b, CentreSeparation &out)
{
    if (!IntersectOrientedBoxes(a, b))
    {
        return false;
    }
    const Vector3 offset = b.mCentre - a.mCentre;
    // Half extents (1, 2, 3) and (0.5, 4, 4) give a reach of 1.5. Boxes that overlap along their
    // longer sides can have a distance above that.
    out = {Normalised(offset), Length3(offset), GetSmallest(a.mHalfExtents) + GetSmallest(b.mHalfExtents)};
    return true;
}

bool OverlapsOrientedBoxSphere(const OrientedBox &box, const Vector3 &centre, f32 radius)
{
    // In the box's own axes the sphere's centre is compared with a box around the origin. A centre
    // inside leaves no gap, and a sphere that just touches counts.
    const Vector3 gap = BoundsSeparation(MakeCentredBounds(box.mHalfExtents), ToLocal(box.mAxes, centre - box.mCentre));
    return Dot3(gap, gap) <= radius * radius;
}

bool DoesBoxMoveInto(const OrientedBox &moved, const Vector3 &position, const Vector3 &motion, const OrientedBox &other)
{
    constexpr f32 kStill = 0.001f;
    if (!IntersectOrientedBoxes(moved, other))
    {
        return false;
    }
    const Vector3 local = ToLocal(other.mAxes, position - other.mCentre);
    const Vector3 towards = ToWorld(other.mAxes, BoundsSeparation(MakeCentredBounds(other.mHalfExtents), local));
    // If `position` is already inside the other box, `towards` is zero, and then only a box that
    // stands still gets true.
    return Dot3(motion, motion) < kStill * kStill || Dot3(motion, towards) > 0;
}

/// Finds the side at which the ray enters the box. If it starts inside, finds the side at which it leaves.
static bool FindCrossedSide(const Vector3 &origin, const Vector3 &direction, const Bounds &bounds, RayBoxHit &outHit)
{
    const Vector3 gap = BoundsSeparation(bounds, origin);
    Vector3 distances;
    u32 side = 0;
    outHit.mStartsInside = gap == Vector3();
    for (u32 axis = 0; axis < 3; ++axis)
    {
        const f32 speed = direction[axis];
        if (outHit.mStartsInside)
        {
            // From inside, the ray leaves through the first plane it reaches, so the smallest
            // distance wins. An axis along which it doesn't move gets 1e30 and loses to the
            // others.
            const f32 plane = speed > 0 ? bounds[axis].mMax : bounds[axis].mMin;
            distances[axis] = speed != 0 ? (plane - origin[axis]) / speed : 1e30f;
            side = distances[axis] < distances[side] ? axis : side;
            continue;
        }
        // A positive gap means that the box lies towards larger values, so the ray must move that
        // way. The tiny threshold also keeps the division below from a speed of zero.
        if (gap[axis] != 0 && !(gap[axis] > 0 ? speed > 1e-30f : speed < -1e-30f))
        {
            return false;
        }
        // From outside, the ray is in the box only once it has passed the last of these planes, so
        // the largest distance wins. The -1 of an axis without a gap never beats a real one. For
        // bounds of -1 to 1, origin (-3, -2, 0) and direction (1, 1, 0), the distances are 2, 1
        // and -1: the ray enters at x = -1.
        distances[axis] = gap[axis] != 0 ? gap[axis] / speed : -1;
        side = distances[axis] > distances[side] ? axis : side;
    }

    outHit.mDistance = distances[side];
    outHit.mPoint = origin + outHit.mDistance * direction;
    outHit.mNormal = {};
    outHit.mNormal[side] = direction[side] > 0 ? -1.0f : 1.0f;
    // Moving up, a ray leaves through the maximum but enters through the minimum; moving down, it
    // is the other way round.
    const bool isAtMax = (direction[side] > 0) == outHit.mStartsInside;
    // Puts the point exactly on the plane, without the rounding of the multiplication.
    outHit.mPoint[side] = isAtMax ? bounds[side].mMax : bounds[side].mMin;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        // Sides that are crossed at the same time meet in an edge there.
        if (distances[axis] != outHit.mDistance &&
            !(outHit.mPoint[axis] >= bounds[axis].mMin && outHit.mPoint[axis] <= bounds[axis].mMax))
        {
            return false;
        }
    }
    return true;
}

bool IntersectRayWithBox(const Vector3 &origin, const Vector3 &direction, const Bounds &bounds, RayBoxHit &outHit)
{
    return FindCrossedSide(origin, direction, bounds, outHit);
}

bool IntersectRayBox(const Vector3 &origin, const Vector3 &direction, const Bounds &bounds, RayBoxHit &outHit)
{
    // Has to be caught here, since FindCrossedSide would return the side where the ray leaves.
    if (BoundsSeparation(bounds, origin) == Vector3())
    {
        outHit = {0, origin, -direction, true};
        return true;
    }
    return FindCrossedSide(origin, direction, bounds, outHit);
}

bool IntersectRayOrientedBox(const Vector3 &origin, const Vector3 &direction, const OrientedBox &box, RayBoxHit &outHit)
{
    const Vector3 start = ToLocal(box.mAxes, origin - box.mCentre);
    const Bounds bounds = MakeCentredBounds(box.mHalfExtents);
    // Turning keeps lengths, so the distance holds in world space as it is; only the point and the
    // normal are turned back.
    if (!FindCrossedSide(start, ToLocal(box.mAxes, direction), bounds, outHit))
    {
        return false;
    }
    outHit.mPoint = box.mCentre + ToWorld(box.mAxes, outHit.mPoint);
    outHit.mNormal = ToWorld(box.mAxes, outHit.mNormal);
    return true;
}

bool IntersectRaySphere(const Vector3 &origin, const Vector3 &direction, const Vector3 &centre, f32 radius,
                        f32 &outDistance, SphereExit exit)
{
    const Vector3 toCentre = centre - origin;
    const f32 square = Dot3(direction, direction);
    const f32 nearest = Dot3(toCentre, direction) / square;
    const Vector3 gap = toCentre - nearest * direction; // not from squares of distances: those lose small spheres
    const f32 inside = radius * radius - Dot3(gap, gap);
    const bool startsInside = Dot3(toCentre, toCentre) < radius * radius;
    // Written so that NaN fails as well, which is what a direction of zero leads to. A sphere
    // whose centre lies behind the start can only be hit from inside.
    if (!(inside >= 0) || (!startsInside && nearest < 0))
    {
        return false;
    }
    // Half the chord, in units of the direction. With the centre 10 ahead, radius 3 and a
    // direction of length 2, `nearest` is 5 and `half` is 1.5, so the ray enters at 3.5, which is
    // 7 away.
    const f32 half = std::sqrt(inside / square);
    const f32 entry = nearest - half > 0 ? nearest - half : 0;
    outDistance = !startsInside ? entry : exit == SphereExit::Yes ? nearest + half : 0;
    return true;
}

bool RayHitsSphere(const Vector3 &origin, const Vector3 &direction, const Vector3 &centre, f32 radius, f32 &distance)
{
    constexpr f32 kShortestSquared = 1e-6f;
    const Vector3 toCentre = centre - origin;
    f32 entry;
    // The order matters: `entry` has a value only after IntersectRaySphere has returned true. On
    // failure `distance` stays as it was.
    if (Dot3(direction, direction) < kShortestSquared || Dot3(toCentre, toCentre) < radius * radius ||
        !IntersectRaySphere(origin, direction, centre, radius, entry) || entry > distance)
    {
        return false;
    }
    distance = entry;
    return true;
}
}
