/*
 * A TestShape is a core, either a box or a triangle, with a radius round it; spheres and capsules
 * are boxes with some or all half extents at zero. GetShapeDistance asks the two cores in turn for
 * their point nearest to the other's last point until the gap stops shrinking, and only then takes
 * off both radii. The random makers give the tests their boxes and triangles; they advance the
 * RandomState passed in, so what a call returns depends on the calls before it.
 */
#pragma once

// Computes the distance between two shapes with a different algorithm than the program: it alternates between the
// nearest points of both shapes. Slow, and in double precision.

#include "core/maths/random.h"
#include "physics/collision/collision_shape.h"
#include "physics/collision/oriented_box.h"
#include "physics/collision/static_world.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace Kovra
{
using Point = std::array<f64, 3>;

inline Point MakePoint(const Vector3 &v)
{
    return {v.x, v.y, v.z};
}
inline Point Add(const Point &a, const Point &b, f64 factor = 1)
{
    return {a[0] + factor * b[0], a[1] + factor * b[1], a[2] + factor * b[2]};
}
inline f64 Dot(const Point &a, const Point &b)
{
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

/// A box or a triangle, extended by a radius.
struct TestShape
{
    // Half extents of zero turn the box into a point, and a single one above zero turns it into a
    // segment; the radius does the rest. A sphere takes the largest half extent, so {0.5, 1, 0.2}
    // gives radius 1.
    static TestShape FromBody(BodyShapeKind kind, const OrientedBox &box)
    {
        TestShape shape;
        shape.mBox = box;
        if (kind == BodyShapeKind::Sphere)
        {
            shape.mRadius = std::max({box.mHalfExtents.x, box.mHalfExtents.y, box.mHalfExtents.z});
            shape.mBox.mHalfExtents = {};
        }
        else if (kind == BodyShapeKind::Capsule)
        {
            const CapsuleSize size = GetCapsuleSize(box.mHalfExtents);
            shape.mRadius = size.mRadius;
            shape.mBox.mHalfExtents = {};
            shape.mBox.mHalfExtents[size.mAxis] = size.mHalfLength;
        }
        return shape;
    }
    static TestShape FromTriangle(const StaticTriangle &triangle)
    {
        TestShape shape;
        shape.mIsTriangle = true;
        shape.mTriangle = triangle;
        return shape;
    }

    Point GetNearest(const Point &point) const { return mIsTriangle ? NearestOfTriangle(point) : NearestOfBox(point); }

    bool mIsTriangle = false;
    OrientedBox mBox;
    StaticTriangle mTriangle;
    f64 mRadius = 0;

private:
    // Clamps the offset from the centre along each axis to the half extent, which needs axes of
    // unit length at right angles. An offset of 3 with a half extent of 1 becomes 1; a point
    // inside comes back unchanged.
    Point NearestOfBox(const Point &point) const
    {
        const Point fromCentre = Add(point, MakePoint(mBox.mCentre), -1);
        Point nearest = MakePoint(mBox.mCentre);
        for (u32 axis = 0; axis < 3; ++axis)
        {
            const Point row = MakePoint(mBox.mAxes.mAxes[axis]);
            const f64 half = mBox.mHalfExtents[axis];
            nearest = Add(nearest, row, std::clamp(Dot(fromCentre, row), -half, half));
        }
        return nearest;
    }

    Point NearestOfTriangle(const Point &point) const
    {
        const Point a = MakePoint(mTriangle.mCorners[0]);
        const Point ab = Add(MakePoint(mTriangle.mCorners[1]), a, -1),
                    ac = Add(MakePoint(mTriangle.mCorners[2]), a, -1);
        const Point ap = Add(point, a, -1);
        const f64 bb = Dot(ab, ab), cc = Dot(ac, ac), bc = Dot(ab, ac), pb = Dot(ap, ab), pc = Dot(ap, ac);
        // The foot of the perpendicular is a + u * ab + v * ac. For corners (0,0,0), (1,0,0),
        // (0,1,0) and the point (0.25, 0.25, 2), u and v are both 0.25, which is inside. The
        // triangle must have an area, or the divisor is zero.
        const f64 u = (cc * pb - bc * pc) / (bb * cc - bc * bc), v = (bb * pc - bc * pb) / (bb * cc - bc * bc);
        if (u >= 0 && v >= 0 && u + v <= 1)
        {
            return Add(Add(a, ab, u), ac, v);
        }
        Point best{};
        f64 least = 1e300;
        // The foot is outside, so the nearest point lies on an edge. With the triangle above and
        // the point (2, -1, 0), t is clamped from 2 to 1 on the first edge, which gives the corner
        // (1, 0, 0).
        for (u32 i = 0; i < 3; ++i)
        {
            const Point from = MakePoint(mTriangle.mCorners[i]);
            const Point along = Add(MakePoint(mTriangle.mCorners[(i + 1) % 3]), from, -1);
            const f64 t = std::clamp(Dot(Add(point, from, -1), along) / Dot(along, along), 0.0, 1.0);
            const Point near = Add(from, along, t), gap = Add(near, point, -1);
            if (Dot(gap, gap) < least)
            {
                least = Dot(gap, gap);
                best = near;
            }
        }
        return best;
    }
};

/// Returns 0 or less if they overlap; only the radii then determine the depth. `offset`: movement of a.
inline f64 GetShapeDistance(const TestShape &a, const TestShape &b, const Vector3 &offset = {})
{
    const Point moved = MakePoint(offset);
    Point onB = b.GetNearest(Add(a.GetNearest({}), moved));
    f64 distance = 1e300;
    for (u32 step = 0; step < 20000; ++step)
    {
        // Shape a stays where it is: the point is moved back by the offset and the answer forward
        // again.
        const Point onA = Add(a.GetNearest(Add(onB, moved, -1)), moved);
        onB = b.GetNearest(onA);
        const Point gap = Add(onA, onB, -1);
        const f64 nearer = std::sqrt(Dot(gap, gap));
        // A round can only shorten the gap, so the result nears the true distance from above.
        // Overlapping cores may therefore end slightly over 0, and callers need a small margin.
        if (nearer < 1e-7 || distance - nearer < 1e-10)
        {
            distance = nearer;
            break;
        }
        distance = nearer;
    }
    return distance - a.mRadius - b.mRadius;
}

inline AxisRows MakeRandomAxes(RandomState &random)
{
    const Matrix3 turn = BasisFromDirection(RandomUnitVector(random), RandomUnitVector(random));
    return TransposeMatrix3ToRows(turn);
}

inline OrientedBox MakeRandomBox(RandomState &random, f32 reach)
{
    const Vector3 half{RandomFloatInRange(random, 0.1f, 1.5f),
                       RandomFloatInRange(random, 0.1f, 1.5f),
                       RandomFloatInRange(random, 0.1f, 1.5f)};
    return {half, RandomUnitVector(random) * RandomFloatInRange(random, 0, reach), MakeRandomAxes(random)};
}

// The corners all lie at the given size from one place, so no side is longer than twice that.
inline StaticTriangle MakeRandomTriangle(RandomState &random, f32 reach, f32 size)
{
    const Vector3 place = RandomUnitVector(random) * RandomFloatInRange(random, 0, reach);
    return {{place + RandomUnitVector(random) * size,
             place + RandomUnitVector(random) * size,
             place + RandomUnitVector(random) * size}};
}
}
