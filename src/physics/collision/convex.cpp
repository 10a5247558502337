#include "physics/collision/convex.h"

#include "physics/collision/static_world.h"

#include <cmath>

namespace Kovra
{
namespace
{
constexpr u32 kMostSteps = 32;

/// All points of a minus all points of b.
struct Difference
{
    /// The outermost point in a direction of any length.
    Vector3 GetFurthest(const Vector3 &direction) const;

    const SupportProxy &mA, &mB;
    Vector3 mMiddle; // the difference of the centres, which lies inside
};

/// Where a line through the origin leaves the difference.
struct Portal
{
    f32 mDistance;   // along the line
    Vector3 mNormal; // of unit length, outwards
    f32 mDepth;      // the plane's distance: no part of the difference lies further along the normal
};
}

SupportProxy ProxyFromShape(BodyShapeKind kind, const Vector3 &halfExtents, const AxisRows &axes, const Vector3 &start,
                            const Vector3 &centre)
{
    SupportProxy proxy;
    proxy.mStart = start;
    proxy.mCentre = centre;
    if (kind == BodyShapeKind::Sphere)
    {
        const f32 x = halfExtents.x, y = halfExtents.y, z = halfExtents.z;
        proxy.mRadius = std::fmax(x, std::fmax(y, z));
        return proxy;
    }
    if (kind == BodyShapeKind::Capsule)
    {
        const CapsuleSize size = GetCapsuleSize(halfExtents);
        proxy.mRadius = size.mRadius;
        proxy.mArms[0] = size.mHalfLength * axes.mAxes[size.mAxis];
        return proxy;
    }
    for (u32 axis = 0; axis < 3; ++axis)
    {
        proxy.mArms[axis] = halfExtents[axis] * axes.mAxes[axis];
    }
    return proxy;
}

SupportProxy ProxyFromBox(const OrientedBox &box)
{
    return ProxyFromShape(BodyShapeKind::Box, box.mHalfExtents, box.mAxes, box.mCentre, box.mCentre);
}

SupportProxy ProxyFromTriangle(const StaticTriangle &triangle)
{
    SupportProxy proxy;
    proxy.mCore = SupportProxy::Core::Triangle;
    proxy.mCentre = (triangle.mCorners[0] + triangle.mCorners[1] + triangle.mCorners[2]) / 3;
    proxy.mStart = proxy.mCentre;
    for (u32 i = 0; i < 3; ++i)
    {
        proxy.mArms[i] = triangle.mCorners[i] - proxy.mCentre;
    }
    return proxy;
}

/// Returns the farthest point in a direction, relative to the centre.
static Vector3 GetSupportArm(const SupportProxy &proxy, const Vector3 &direction)
{
    const Vector3(&arms)[3] = proxy.mArms;
    const f32 along[3] = {Dot3(arms[0], direction), Dot3(arms[1], direction), Dot3(arms[2], direction)};
    Vector3 point;
    switch (proxy.mCore)
    {
    case SupportProxy::Core::Box:
        for (u32 i = 0; i < 3; ++i)
        {
            point += arms[i] * (along[i] > 0 ? -1.0f : 1.0f);
        }
        break;
    case SupportProxy::Core::Triangle:
        point = arms[along[0] <= along[1] && along[0] <= along[2] ? 0 : along[1] <= along[2] ? 1 : 2];
        break;
    }
    return proxy.mRadius > 0 ? point - proxy.mRadius * Normalised(direction) : point;
}

Vector3 GetSupportPoint(const SupportProxy &proxy, const Vector3 &direction)
{
    return proxy.mCentre + GetSupportArm(proxy, direction);
}

Vector3 Difference::GetFurthest(const Vector3 &direction) const
{
    return mMiddle + GetSupportArm(mA, -direction) - GetSupportArm(mB, direction);
}

/// Finds three outermost points with the line between them, counter-clockwise as seen against it. The first one is
/// given. Returns false if the line misses the difference, or only touches it.
static bool DiscoverPortal(const Difference &difference, const Vector3 &line, Vector3 (&points)[3])
{
    // All of it as seen along the line: there the origin is a point, and the difference a flat figure.
    Vector3 outwards = Dot3(points[0], line) * line - points[0];
    points[1] = difference.GetFurthest(outwards);
    if (Dot3(points[1], outwards) <= 0)
    {
        return false;
    }
    if (Dot3(line, Cross3(points[0], points[1])) < 0)
    {
        std::swap(points[0], points[1]);
    }
    for (u32 step = 0; step < kMostSteps; ++step)
    {
        outwards = Cross3(line, points[1] - points[0]);
        points[2] = difference.GetFurthest(outwards);
        if (Dot3(points[2], outwards) <= 0)
        {
            return false;
        }
        if (Dot3(line, Cross3(points[2], points[0])) < 0)
        {
            points[1] = points[2];
        }
        else if (Dot3(line, Cross3(points[1], points[2])) < 0)
        {
            points[0] = points[2];
        }
        else
        {
            return true;
        }
    }
    return false;
}

/// A new point forms three smaller portals with two of the old points each. Chooses the one through which the line
/// passes. If it passes between two, as often with boxes, chooses the larger one.
static u32 FindPointToReplace(const Vector3 &line, const Vector3 (&points)[3], const Vector3 &next)
{
    const Vector3 aside = Cross3(line, next);
    const f32 sides[3] = {Dot3(aside, points[0]), Dot3(aside, points[1]), Dot3(aside, points[2])};
    const f32 slack = 1e-5f * std::fmax(std::fabs(sides[0]), std::fmax(std::fabs(sides[1]), std::fabs(sides[2])));
    f32 largest = -1;
    u32 replaced = 0;
    for (u32 i = 0; i < 3; ++i)
    {
        const u32 a = (i + 1) % 3, b = (i + 2) % 3;
        const f32 area = Dot3(line, Cross3(points[a], points[b])) + sides[a] - sides[b];
        if (sides[a] >= -slack && sides[b] <= slack && area > largest)
        {
            largest = area;
            replaced = i;
        }
    }
    return replaced;
}

/// line: a unit vector. Returns false if the line misses the difference.
static bool FindPortal(const Difference &difference, const Vector3 &line, Portal &out)
{
    constexpr f32 kClose = 1e-5f;
    Vector3 points[3] = {difference.GetFurthest(line), {}, {}};
    const f32 end = Dot3(points[0], line);
    if (const Vector3 aside = points[0] - end * line; Dot3(aside, aside) < kClose * kClose)
    {
        out = {end, line, end};
        return true;
    }
    if (!DiscoverPortal(difference, line, points))
    {
        return false;
    }
    for (u32 step = 0;; ++step)
    {
        Vector3 normal = Cross3(points[1] - points[0], points[2] - points[0]);
        const f32 area = NormaliseVector3(normal);
        const f32 slope = Dot3(normal, line);
        if (area == 0 || slope < 1e-6f) // seen from its edge
        {
            return step > 0;
        }
        const Vector3 next = difference.GetFurthest(normal);
        out = {Dot3(normal, points[0]) / slope, normal, Dot3(normal, next)};
        if (step == kMostSteps || Dot3(next - points[0], normal) < kClose)
        {
            return true;
        }
        points[FindPointToReplace(line, points, next)] = next;
    }
}

/// Returns the direction from the middle through the origin.
static Vector3 GetWayOut(const Difference &difference)
{
    Vector3 line = -difference.mMiddle;
    return NormaliseVector3(line) > 1e-4f ? line : kWorldDown;
}

static bool FindShallowerPortal(const Difference &difference, const Vector3 &line, Portal &portal)
{
    Portal other;
    if (!FindPortal(difference, line, other) || other.mDepth >= portal.mDepth)
    {
        return false;
    }
    portal = other;
    return true;
}

static bool ComputePenetration(const Difference &difference, const Vector3 &likelyNormal, Penetration &out)
{
    Portal portal;
    if (!FindPortal(difference, GetWayOut(difference), portal) || portal.mDistance <= 0)
    {
        return false;
    }
    if (!(likelyNormal == Vector3()))
    {
        FindShallowerPortal(difference, -likelyNormal, portal);
    }
    // Straight towards the plane of a portal there is one that lies no deeper.
    for (u32 step = 0; step < 4; ++step)
    {
        const f32 depth = portal.mDepth;
        if (!FindShallowerPortal(difference, portal.mNormal, portal) || portal.mDepth > 0.999f * depth)
        {
            break;
        }
    }
    out = {-portal.mNormal, portal.mDepth};
    return true;
}

bool ComputePenetration(const SupportProxy &a, const SupportProxy &b, Penetration &out, const Vector3 &likelyNormal)
{
    return ComputePenetration({a, b, a.mCentre - b.mCentre}, likelyNormal, out);
}

bool IntersectProxies(const SupportProxy &a, const SupportProxy &b)
{
    const Difference difference{a, b, a.mCentre - b.mCentre};
    Portal portal;
    return FindPortal(difference, GetWayOut(difference), portal) && portal.mDistance > 0;
}

bool SweepProxies(const SupportProxy &a, const SupportProxy &b, SweepContact &out)
{
    const Difference difference{a, b, a.mStart - b.mStart};
    Vector3 line = a.GetMotion() - b.GetMotion();
    const f32 length = NormaliseVector3(line);
    Portal portal;
    // The difference comes along the line, and its front meets the origin first.
    if (length > 0 && (!FindPortal(difference, line, portal) || portal.mDistance < -length))
    {
        return false;
    }
    if (length > 0 && portal.mDistance <= 0)
    {
        out = {-portal.mDistance / length, -portal.mNormal};
        return true;
    }
    Penetration overlap;
    if (!ComputePenetration(difference, {}, overlap))
    {
        return false; // they met before
    }
    out = {0, overlap.mNormal};
    return true;
}

/// Returns the radius of the shape's bounding sphere around its centre.
static f32 GetShapeReach(const SupportProxy &proxy)
{
    const auto &[a, b, c] = proxy.mArms;
    const bool isBox = proxy.mCore == SupportProxy::Core::Box;
    return proxy.mRadius + (isBox ? Length3(a + b + c) : std::fmax(Length3(a), std::fmax(Length3(b), Length3(c))));
}

bool ShapesWithinReach(const SupportProxy &a, const SupportProxy &b, CentreSeparation &out)
{
    constexpr f32 kMargin = 0.01f;
    const Vector3 offset = b.mCentre - a.mCentre;
    out = {Normalised(offset), Length3(offset), GetShapeReach(a) + GetShapeReach(b) + kMargin};
    return out.mDistance < out.mReach;
}
}
