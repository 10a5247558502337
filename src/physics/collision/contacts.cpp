#include "physics/collision/contacts.h"

#include "core/maths/geometry.h"
#include "core/maths/scalar.h"
#include "physics/collision/box_triangle.h"
#include "physics/collision/quad_ray.h"
#include "physics/collision/segments.h"
#include "physics/collision/separating_axes.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
/// All that is within a radius of a line. A sphere's line has no length.
struct Capsule
{
    explicit Capsule(const PlacedShape &shape)
    {
        const Vector3 &half = shape.mBox.mHalfExtents;
        const CapsuleSize size = shape.mKind == BodyShapeKind::Capsule
                                     ? GetCapsuleSize(half)
                                     : CapsuleSize{0, 0, std::max({half.x, half.y, half.z})};
        const Vector3 arm = size.mHalfLength * shape.mBox.mAxes.mAxes[size.mAxis];
        mEnds[0] = shape.mBox.mCentre - arm;
        mEnds[1] = shape.mBox.mCentre + arm;
        mRadius = size.mRadius;
        mEndCount = size.mHalfLength > 0 ? 2 : 1;
    }

    Vector3 GetPoint(f32 t) const { return LerpVector3(mEnds[0], mEnds[1], t); }

    Vector3 mEnds[2];
    f32 mRadius;
    u32 mEndCount;
};

/// Convex, or a line between two corners.
struct Polygon
{
    static constexpr u32 kMostCorners = 8;

    /// Keeps what lies no further along the normal than the offset.
    void Clip(const Vector3 &normal, f32 offset);

    u32 mCount = 0;
    Vector3 mCorners[kMostCorners];
};

/// A side of a box.
struct Face
{
    u32 mAxis;
    f32 mSign;
};
}

static f32 GetSquare(const Vector3 &v)
{
    return Dot3(v, v);
}

static f32 GetSign(f32 value)
{
    return value < 0 ? -1.0f : 1.0f;
}

static bool IsShallower(const ContactPoint &a, const ContactPoint &b)
{
    return a.mDepth < b.mDepth;
}

void ContactList::AddContact(const ContactPoint &contact)
{
    constexpr f32 kSamePlace = 0.005f, kSameNormal = 0.999f;
    const auto isSame = [&contact](const ContactPoint &other)
    {
        return GetSquare(other.mPoint - contact.mPoint) < kSamePlace * kSamePlace &&
               Dot3(other.mNormal, contact.mNormal) > kSameNormal;
    };
    ContactPoint *const end = mContacts + mCount;
    ContactPoint *rival = std::find_if(mContacts, end, isSame);
    if (rival == end && mCount < kMost)
    {
        mContacts[mCount++] = contact;
        return;
    }
    rival = rival == end ? std::min_element(mContacts, end, IsShallower) : rival;
    *rival = std::max(*rival, contact, IsShallower);
}

const ContactPoint &ContactList::GetDeepest() const
{
    return *std::max_element(mContacts, mContacts + mCount, IsShallower);
}

void ContactList::TurnNormals(u32 first)
{
    for (u32 i = first; i < mCount; ++i)
    {
        mContacts[i].mNormal = -mContacts[i].mNormal;
    }
}

// Sides against sides.

void Polygon::Clip(const Vector3 &normal, f32 offset)
{
    constexpr f32 kSlack = 1e-4f; // sides that are flush aren't cut by rounding
    f32 outside[kMostCorners];
    bool isCut = false;
    for (u32 i = 0; i < mCount; ++i)
    {
        outside[i] = Dot3(mCorners[i], normal) - offset - kSlack;
        isCut |= outside[i] > 0;
    }
    if (!isCut)
    {
        return;
    }
    const Polygon whole = *this;
    mCount = 0;
    for (u32 i = 0, before = whole.mCount - 1; i < whole.mCount; before = i++)
    {
        const bool isWayBack = whole.mCount == 2 && i == 0;
        if ((outside[before] > 0) != (outside[i] > 0) && !isWayBack && mCount < kMostCorners)
        {
            const f32 t = outside[before] / (outside[before] - outside[i]);
            mCorners[mCount++] = whole.mCorners[before] + t * (whole.mCorners[i] - whole.mCorners[before]);
        }
        if (outside[i] <= 0 && mCount < kMostCorners)
        {
            mCorners[mCount++] = whole.mCorners[i];
        }
    }
}

/// Returns the side of the box that faces most nearly in a direction. local: in the box's own space.
static Face GetFaceTowards(const Vector3 &local)
{
    const f32 x = std::fabs(local.x), y = std::fabs(local.y), z = std::fabs(local.z);
    const u32 axis = x >= y && x >= z ? 0 : y >= z ? 1 : 2;
    return {axis, GetSign(local[axis])};
}

static Vector3 GetArm(const OrientedBox &box, u32 axis)
{
    return box.mHalfExtents[axis % 3] * box.mAxes.mAxes[axis % 3];
}

static Polygon GetPolygonTowards(const OrientedBox &box, const Vector3 &direction)
{
    const Face face = GetFaceTowards(ToLocal(box.mAxes, direction));
    const Vector3 middle = box.mCentre + face.mSign * GetArm(box, face.mAxis);
    const Vector3 u = GetArm(box, face.mAxis + 1), v = GetArm(box, face.mAxis + 2);
    return {4, {middle + u + v, middle - u + v, middle - u - v, middle + u - v}};
}

/// Gets the edge parallel to an axis that lies farthest in a direction.
static void GetEdgeTowards(const OrientedBox &box, u32 axis, const Vector3 &direction, Vector3 (&outEnds)[2])
{
    const Vector3 u = GetArm(box, axis + 1), v = GetArm(box, axis + 2);
    const Vector3 middle = box.mCentre + GetSign(Dot3(u, direction)) * u + GetSign(Dot3(v, direction)) * v;
    outEnds[0] = middle - GetArm(box, axis);
    outEnds[1] = middle + GetArm(box, axis);
}

/// Adds the corners that lie below a plane, or just above it. Of more than four it keeps those that span the largest
/// area, which hold as well as all.
static void AddPolygonContacts(const Polygon &polygon, const Vector3 &normal, f32 offset, ContactList &contacts)
{
    ContactPoint found[Polygon::kMostCorners];
    u32 count = 0;
    for (u32 i = 0; i < polygon.mCount; ++i)
    {
        found[count] = {polygon.mCorners[i], normal, offset - Dot3(polygon.mCorners[i], normal)};
        count += found[count].mDepth >= -kContactMargin;
    }
    for (; count > 4; --count)
    {
        // Cuts off the corner whose loss takes the least area.
        const auto getArea = [&](u32 i)
        {
            const Vector3 &corner = found[i].mPoint;
            return GetSquare(
                Cross3(found[(i + 1) % count].mPoint - corner, found[(i ? i : count) - 1].mPoint - corner));
        };
        u32 least = 0;
        f32 leastArea = getArea(0);
        for (u32 i = 1; i < count; ++i)
        {
            const f32 area = getArea(i);
            least = area < leastArea ? i : least;
            leastArea = std::min(area, leastArea);
        }
        std::copy(found + least + 1, found + count, found + least);
    }
    for (u32 i = 0; i < count; ++i)
    {
        contacts.AddContact(found[i]);
    }
}

/// Clips the polygon to the space above and below a side of the box.
static Polygon ClipToFace(const OrientedBox &box, Face face, Polygon polygon)
{
    for (u32 i = 1; i < 3; ++i)
    {
        const u32 axis = (face.mAxis + i) % 3;
        const Vector3 side = box.mAxes.mAxes[axis];
        const f32 middle = Dot3(side, box.mCentre);
        polygon.Clip(side, box.mHalfExtents[axis] + middle);
        polygon.Clip(-side, box.mHalfExtents[axis] - middle);
    }
    return polygon;
}

/// Adds contacts where a polygon penetrates a side of the box. Normals point out of the box.
static void AddFaceContacts(const OrientedBox &box, Face face, const Polygon &polygon, ContactList &contacts)
{
    const Vector3 normal = face.mSign * box.mAxes.mAxes[face.mAxis];
    AddPolygonContacts(
        ClipToFace(box, face, polygon), normal, Dot3(normal, box.mCentre) + box.mHalfExtents[face.mAxis], contacts);
}

/// Tests separating axes. The one with the least overlap tells whether a side touches, or two edges.
static void FindBoxContacts(const OrientedBox &a, const OrientedBox &b, ContactList &contacts)
{
    // By the axes of a. turn[i][j] is the cosine between its axis i and axis j of b.
    const Vector3 offset = ToLocal(a.mAxes, b.mCentre - a.mCentre);
    const Vector3 &halfA = a.mHalfExtents, &halfB = b.mHalfExtents;
    Vector3 turn[3], size[3];
    for (u32 i = 0; i < 3; ++i)
    {
        turn[i] = ToLocal(b.mAxes, a.mAxes.mAxes[i]);
        size[i] = {std::fabs(turn[i].x), std::fabs(turn[i].y), std::fabs(turn[i].z)};
    }

    // A later axis must be clearly better, or rounding would choose another one in each step.
    constexpr f32 kClearly = 0.0005f, kClearlyForEdges = 0.002f;
    f32 least = 1e30f;
    u32 axisA = 3, axisB = 3; // 3: none of that box
    const auto testAxis = [&](f32 depth, f32 lead, u32 i, u32 j)
    {
        if (depth < least - lead)
        {
            least = depth;
            axisA = i;
            axisB = j;
        }
        return depth >= -kContactMargin;
    };
    for (u32 i = 0; i < 3; ++i)
    {
        if (!testAxis(halfA[i] + Dot3(size[i], halfB) - std::fabs(offset[i]), 0, i, 3))
        {
            return;
        }
    }
    const Vector3 offsetByB = ToLocal(b.mAxes, b.mCentre - a.mCentre);
    const Vector3 reachOfA = halfA.x * size[0] + halfA.y * size[1] + halfA.z * size[2];
    for (u32 j = 0; j < 3; ++j)
    {
        if (!testAxis(halfB[j] + reachOfA[j] - std::fabs(offsetByB[j]), kClearly, 3, j))
        {
            return;
        }
    }
    for (u32 edges = 0; edges < 9; ++edges)
    {
        constexpr f32 kParallel = 1e-3f; // square of the sine
        const u32 i = edges / 3, i1 = (i + 1) % 3, i2 = (i + 2) % 3, j = edges % 3, j1 = (j + 1) % 3, j2 = (j + 2) % 3;
        const f32 square = 1 - turn[i][j] * turn[i][j];
        const f32 reach =
            halfA[i1] * size[i2][j] + halfA[i2] * size[i1][j] + halfB[j1] * size[i][j2] + halfB[j2] * size[i][j1];
        const f32 distance = std::fabs(offset[i2] * turn[i1][j] - offset[i1] * turn[i2][j]);
        if (square > kParallel && !testAxis((reach - distance) / std::sqrt(square), kClearlyForEdges, i, j))
        {
            return;
        }
    }

    if (axisB == 3)
    {
        const Face face{axisA, GetSign(offset[axisA])};
        const u32 first = contacts.mCount;
        AddFaceContacts(a, face, GetPolygonTowards(b, -face.mSign * a.mAxes.mAxes[axisA]), contacts);
        contacts.TurnNormals(first);
    }
    else if (axisA == 3)
    {
        const Face face{axisB, -GetSign(offsetByB[axisB])};
        AddFaceContacts(b, face, GetPolygonTowards(a, -face.mSign * b.mAxes.mAxes[axisB]), contacts);
    }
    else
    {
        Vector3 normal = Normalised(Cross3(a.mAxes.mAxes[axisA], b.mAxes.mAxes[axisB]));
        normal *= GetSign(Dot3(normal, a.mCentre - b.mCentre));
        Vector3 edgeA[2], edgeB[2];
        GetEdgeTowards(a, axisA, -normal, edgeA);
        GetEdgeTowards(b, axisB, normal, edgeB);
        contacts.AddContact(
            {LerpVector3(edgeA[0], edgeA[1], ClosestPointsOfSegments(edgeA, edgeB).mOnA), normal, least});
    }
}

// Spheres and capsules.

/// Adds a contact between two spheres.
static void AddSphereContact(const Vector3 &centre, f32 radius, const Vector3 &other, f32 otherRadius,
                             ContactList &contacts)
{
    Vector3 normal = centre - other;
    const f32 distance = NormaliseVector3(normal);
    if (distance < radius + otherRadius + kContactMargin)
    {
        normal = distance > 1e-6f ? normal : kWorldUp;
        contacts.AddContact({centre - radius * normal, normal, radius + otherRadius - distance});
    }
}

static void FindCapsuleContacts(const Capsule &a, const Capsule &b, ContactList &contacts)
{
    const auto meet = [&](const Vector3(&lineA)[2], const Vector3(&lineB)[2])
    {
        const SegmentMeeting meeting = ClosestPointsOfSegments(lineA, lineB);
        const Vector3 onA = LerpVector3(lineA[0], lineA[1], meeting.mOnA);
        AddSphereContact(onA, a.mRadius, LerpVector3(lineB[0], lineB[1], meeting.mOnB), b.mRadius, contacts);
    };
    meet(a.mEnds, b.mEnds);
    // Two that lie side by side rest on their ends.
    for (u32 i = 0; i < 2 && a.mEndCount == 2 && b.mEndCount == 2; ++i)
    {
        meet({a.mEnds[i], a.mEnds[i]}, b.mEnds);
        meet(a.mEnds, {b.mEnds[i], b.mEnds[i]});
    }
}

/// Returns the vector from a box around the origin to the point. Zero if the point is inside.
static Vector3 GetWayFromBox(const Vector3 &half, const Vector3 &point)
{
    return point - Vector3{ClampValue(point.x, -half.x, half.x),
                           ClampValue(point.y, -half.y, half.y),
                           ClampValue(point.z, -half.z, half.z)};
}

static Vector3 FindPointNearestToBox(const Vector3 &half, const Vector3 &from, const Vector3 &to)
{
    // Along a line the distance falls and then rises.
    f32 t = 0.5f;
    for (f32 step = 0.25f; step > 1e-4f && !(from == to); step /= 2)
    {
        const f32 slope = Dot3(GetWayFromBox(half, LerpVector3(from, to, t)), to - from);
        t += slope > 0 ? -step : slope < 0 ? step : 0;
    }
    return from + t * (to - from);
}

static Face GetNearestFace(const Vector3 &half, const Vector3 &inside)
{
    const Vector3 room{half.x - std::fabs(inside.x), half.y - std::fabs(inside.y), half.z - std::fabs(inside.z)};
    const u32 axis = room.x <= room.y && room.x <= room.z ? 0 : room.y <= room.z ? 1 : 2;
    return {axis, GetSign(inside[axis])};
}

static void FindCapsuleBoxContacts(const Capsule &capsule, const OrientedBox &box, ContactList &contacts)
{
    const auto toLocal = [&box](const Vector3 &point) { return ToLocal(box.mAxes, point - box.mCentre); };
    const Vector3 nearest =
        FindPointNearestToBox(box.mHalfExtents, toLocal(capsule.mEnds[0]), toLocal(capsule.mEnds[1]));
    const Vector3 way = GetWayFromBox(box.mHalfExtents, nearest);
    const f32 distance = Length3(way);
    if (distance > capsule.mRadius + kContactMargin)
    {
        return;
    }
    const bool isInside = distance < 1e-5f;
    const Face face = isInside ? GetNearestFace(box.mHalfExtents, nearest) : GetFaceTowards(way);
    constexpr f32 kFacing = 0.99f;
    const u32 before = contacts.mCount;
    if (isInside || std::fabs(way[face.mAxis]) > kFacing * distance)
    {
        // It lies on a side, with as much of its length as that has room for.
        const Vector3 down = -face.mSign * capsule.mRadius * box.mAxes.mAxes[face.mAxis];
        AddFaceContacts(box, face, {capsule.mEndCount, {capsule.mEnds[0] + down, capsule.mEnds[1] + down}}, contacts);
    }
    if (!isInside && (contacts.mCount == before || std::fabs(way[face.mAxis]) < 0.9999f * distance))
    {
        const Vector3 centre = box.mCentre + ToWorld(box.mAxes, nearest);
        AddSphereContact(centre, capsule.mRadius, centre - ToWorld(box.mAxes, way), 0, contacts);
    }
}

void FindShapeContacts(const PlacedShape &a, const PlacedShape &b, ContactList &contacts)
{
    if (a.IsRound() && b.IsRound())
    {
        FindCapsuleContacts(Capsule(a), Capsule(b), contacts);
    }
    else if (a.IsRound())
    {
        FindCapsuleBoxContacts(Capsule(a), b.mBox, contacts);
    }
    else if (b.IsRound())
    {
        const u32 first = contacts.mCount;
        FindCapsuleBoxContacts(Capsule(b), a.mBox, contacts);
        contacts.TurnNormals(first);
    }
    else
    {
        FindBoxContacts(a.mBox, b.mBox, contacts);
    }
}

// Triangles.

/// Looks along the normal. A seam belongs to both of its triangles.
static bool IsOverTriangle(const Vector3 (&corners)[3], const Vector3 &normal, const Vector3 &point)
{
    constexpr f32 kSeam = 0.001f;
    for (u32 i = 0; i < 3; ++i)
    {
        const Vector3 edge = corners[(i + 1) % 3] - corners[i];
        const f32 inside = Dot3(Cross3(edge, point - corners[i]), normal);
        if (inside < 0 && inside * inside > kSeam * kSeam * GetSquare(edge))
        {
            return false;
        }
    }
    return true;
}

/// Corners or round ends of a shape. One that is behind the triangle's plane counts when the way there from the shape's
/// centre leads through the triangle; else it has gone in somewhere else.
static void AddTipContacts(Span<const Vector3> tips, f32 radius, const Vector3 &centre, const Vector3 (&corners)[3],
                           const Vector3 &normal, ContactList &contacts)
{
    const f32 centreHeight = Dot3(centre - corners[0], normal);
    for (const Vector3 &tip : tips)
    {
        const f32 height = Dot3(tip - corners[0], normal);
        if (height >= radius || (height < 0 && centreHeight < 0))
        {
            continue;
        }
        const Vector3 entry = height >= 0 ? tip : centre + centreHeight / (centreHeight - height) * (tip - centre);
        if (IsOverTriangle(corners, normal, entry))
        {
            contacts.AddContact({tip - radius * normal, normal, radius - height});
        }
    }
}

/// Right above a gentle ridge, a round end is over neither of its triangles. Adds a contact with the normal of each, so
/// that a seam in a flat floor is no bump.
static void AddRidgeTipContacts(const Capsule &capsule, const Vector3 (&edge)[2], const Vector3 &normal,
                                ContactList &contacts)
{
    for (const Vector3 &end : Span<const Vector3>(capsule.mEnds, capsule.mEndCount))
    {
        const Vector3 away = end - ClosestPointOnSegmentClamped(edge[0], edge[1], end);
        if (const f32 distance = Length3(away);
            distance < capsule.mRadius && Dot3(away, normal) > kLyingCosine * distance)
        {
            contacts.AddContact({end - capsule.mRadius * normal, normal, capsule.mRadius - distance});
        }
    }
}

/// outerEdges: bit i is set if the edge that begins at corner i is an outer one.
static void FindCapsuleTriangleContacts(const Capsule &capsule, const Vector3 (&corners)[3], const Vector3 &normal,
                                        u32 outerEdges, ContactList &contacts)
{
    const f32 heights[2] = {Dot3(capsule.mEnds[0] - corners[0], normal), Dot3(capsule.mEnds[1] - corners[0], normal)};
    if (std::min(heights[0], heights[1]) >= capsule.mRadius)
    {
        return;
    }
    AddTipContacts(
        {capsule.mEnds, capsule.mEndCount}, capsule.mRadius, capsule.GetPoint(0.5f), corners, normal, contacts);
    for (u32 i = 0; i < 3; ++i)
    {
        const bool isOuter = outerEdges >> i & 1;
        const Vector3 edge[2] = {corners[i], corners[(i + 1) % 3]};
        if (!isOuter)
        {
            AddRidgeTipContacts(capsule, edge, normal, contacts);
        }
        if (!isOuter && capsule.mEndCount == 1)
        {
            continue;
        }
        const SegmentMeeting meeting = ClosestPointsOfSegments(capsule.mEnds, edge);
        const Vector3 centre = capsule.GetPoint(meeting.mOnA), onEdge = LerpVector3(edge[0], edge[1], meeting.mOnB);
        const Vector3 away = centre - onEdge;
        const f32 distance = Length3(away), height = Dot3(away, normal);
        if (distance >= capsule.mRadius || height <= 0)
        {
            continue;
        }
        // Over the triangle its inside is nearer than an outer edge; the neighbour tests the same for itself. Other
        // edges count only as a ridge that the capsule lies across: its ends would catch on them.
        constexpr f32 kUpright = 0.001f;
        const Vector3 inwards = Normalised(Cross3(normal, edge[1] - edge[0]));
        const bool isAcross = std::min(meeting.mOnA, meeting.mOnB) > 0 && std::max(meeting.mOnA, meeting.mOnB) < 1;
        if (isOuter ? Dot3(away, inwards) < kUpright : isAcross && height > kLyingCosine * distance)
        {
            AddSphereContact(centre, capsule.mRadius, onEdge, 0, contacts);
        }
    }
}

static void AddCrossingContact(const OrientedBox &box, const Vector3 (&corners)[3], const BoxTriangleOverlap &overlap,
                               ContactList &contacts)
{
    const Vector3 local = ToLocal(box.mAxes, overlap.mNormal);
    const f32 x = std::fabs(local.x), y = std::fabs(local.y), z = std::fabs(local.z);
    Vector3 boxEdge[2];
    GetEdgeTowards(box, x <= y && x <= z ? 0 : y <= z ? 1 : 2, -overlap.mNormal, boxEdge);
    Vector3 point;
    f32 least = 1e30f;
    for (u32 i = 0; i < 3; ++i)
    {
        const Vector3 edge[2] = {corners[i], corners[(i + 1) % 3]};
        const SegmentMeeting meeting = ClosestPointsOfSegments(boxEdge, edge);
        const Vector3 onBox = LerpVector3(boxEdge[0], boxEdge[1], meeting.mOnA);
        const f32 square = GetSquare(onBox - LerpVector3(edge[0], edge[1], meeting.mOnB));
        point = square < least ? onBox : point;
        least = std::min(square, least);
    }
    contacts.AddContact({point, overlap.mNormal, overlap.mDepth});
}

static void FindBoxTriangleContacts(const OrientedBox &box, const StaticTriangle &triangle, ContactList &contacts)
{
    BoxTriangleOverlap overlap;
    if (!BoxTriangleContact(box, triangle, overlap))
    {
        return;
    }
    const Vector3(&corners)[3] = triangle.mCorners;
    const Vector3 normal = triangle.GetNormal();
    const f32 offset = Dot3(normal, corners[0]);
    const AxisShadow shadow = ProjectBox(box, normal);
    // A box that rests on a mesh has sunk in a little, and must not take the next triangle's edge for a kerb.
    constexpr f32 kSunk = 0.01f, kParallel = 0.9999f;
    const Vector3 local = ToLocal(box.mAxes, -overlap.mNormal);
    const Face face = GetFaceTowards(local);
    if (offset - shadow.mMiddle + shadow.mHalf < kSunk || Dot3(overlap.mNormal, normal) > kParallel)
    {
        Polygon polygon = GetPolygonTowards(box, -normal);
        for (u32 i = 0; i < 3; ++i)
        {
            const Vector3 outwards = Normalised(Cross3(corners[(i + 1) % 3] - corners[i], normal));
            polygon.Clip(outwards, Dot3(outwards, corners[i]));
        }
        AddPolygonContacts(polygon, normal, offset, contacts);
    }
    else if (std::fabs(local[face.mAxis]) > kParallel)
    {
        const u32 first = contacts.mCount;
        AddFaceContacts(box, face, {3, {corners[0], corners[1], corners[2]}}, contacts);
        contacts.TurnNormals(first);
    }
    else
    {
        AddCrossingContact(box, corners, overlap, contacts);
    }
}

void FindTriangleContacts(const PlacedShape &shape, const StaticTriangle &triangle, ContactList &contacts)
{
    if (!shape.IsRound())
    {
        FindBoxTriangleContacts(shape.mBox, triangle, contacts);
    }
    else if (const Vector3 normal = triangle.GetNormal(); !(normal == Vector3()))
    {
        FindCapsuleTriangleContacts(Capsule(shape), triangle.mCorners, normal, 7, contacts);
    }
}

/// Returns true if the triangle's plane cuts the box, and no side of the box separates them.
static bool MayTouch(const OrientedBox &box, const CachedTriangle &triangle)
{
    const AxisShadow shadow = ProjectBox(box, triangle.mNormal);
    if (std::fabs(shadow.mMiddle - Dot3(triangle.mCorners[0], triangle.mNormal)) >= shadow.mHalf)
    {
        return false;
    }
    bool isNear = true;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        const Vector3 direction = box.mAxes.mAxes[axis];
        const AxisShadow other = ProjectTriangle(triangle.mCorners, direction);
        isNear &= std::fabs(other.mMiddle - Dot3(box.mCentre, direction)) <= other.mHalf + box.mHalfExtents[axis];
    }
    return isNear;
}

/// Edges that bend only a little aren't outer ones. Still a hill of them reaches into a side that lies on it.
static void AddRidgeContacts(const OrientedBox &box, const CachedTriangle &triangle, ContactList &contacts)
{
    const Vector3(&corners)[3] = triangle.mCorners;
    const Vector3 local = ToLocal(box.mAxes, -triangle.mNormal);
    const Face face = GetFaceTowards(local);
    if (std::fabs(local[face.mAxis]) < kLyingCosine || Dot3(box.mCentre - corners[0], triangle.mNormal) < 0)
    {
        return;
    }
    const Polygon inside = ClipToFace(box, face, {3, {corners[0], corners[1], corners[2]}});
    const Vector3 normal = -face.mSign * box.mAxes.mAxes[face.mAxis];
    for (u32 i = 0; i < inside.mCount; ++i)
    {
        const f32 depth = box.mHalfExtents[face.mAxis] + Dot3(inside.mCorners[i] - box.mCentre, normal);
        if (depth > 0)
        {
            contacts.AddContact({inside.mCorners[i], normal, depth});
        }
    }
}

/// Adds contacts for the box's corners in triangles, and for ridges between triangles that aren't in one plane. Returns
/// false if no triangle is near.
static bool AddSurfaceContacts(const OrientedBox &box, const TriangleCache &cache, ContactList &contacts)
{
    Vector3 tips[kBoxCorners];
    for (u32 i = 0; i < kBoxCorners; ++i)
    {
        tips[i] = box.mCentre + ToWorld(box.mAxes, GetBoxCorner(box.mHalfExtents, i));
    }
    const CachedTriangle *first = nullptr;
    for (const CachedTriangle &triangle : cache.mTriangles)
    {
        if (!MayTouch(box, triangle))
        {
            continue;
        }
        AddTipContacts(Span<Vector3>(tips), 0, box.mCentre, triangle.mCorners, triangle.mNormal, contacts);
        constexpr f32 kSamePlane = 0.999999f;
        if (first && Dot3(first->mNormal, triangle.mNormal) < kSamePlane)
        {
            AddRidgeContacts(box, triangle, contacts); // what the first plane has of a ridge, this one has too
        }
        first = first ? first : &triangle;
    }
    return first != nullptr;
}

/// Returns true if the world's edge passes between the box's edge and its centre.
static bool FindEdgeContact(const OrientedBox &box, const Vector3 (&edge)[2], const Vector3 &outwards,
                            const CachedEdge &worldEdge, ContactPoint &out)
{
    const Vector3 along = worldEdge.mEnds[1] - worldEdge.mEnds[0];
    bool isFront;
    if (TriangleRayTest(worldEdge.mEnds[0], along, edge[0], edge[1], box.mCentre, isFront) > 1)
    {
        return false;
    }
    const SegmentMeeting meeting = ClosestPointsOfSegments(edge, worldEdge.mEnds);
    if (meeting.mOnA <= 0 || meeting.mOnA >= 1 || meeting.mOnB <= 0 || meeting.mOnB >= 1)
    {
        return false;
    }
    out.mPoint = LerpVector3(edge[0], edge[1], meeting.mOnA);
    out.mNormal = Normalised(Cross3(along, edge[1] - edge[0]));
    out.mNormal = Dot3(out.mNormal, outwards) > 0 ? -out.mNormal : out.mNormal;
    out.mDepth = Dot3(worldEdge.mEnds[0] + meeting.mOnB * along - out.mPoint, out.mNormal);
    return out.mDepth > 0;
}

void AddEdgeContacts(const OrientedBox &box, const TriangleCache &cache, ContactList &contacts)
{
    const Bounds bounds = GetOrientedBoxBounds(box);
    const auto getCorner = [&box](u32 i)
    { return box.mCentre + ToWorld(box.mAxes, GetBoxCorner(box.mHalfExtents, i)); };
    for (const CachedEdge &worldEdge : cache.mEdges)
    {
        if (!SegmentOverlapsBounds(worldEdge.mEnds[0], worldEdge.mEnds[1], bounds))
        {
            continue;
        }
        for (const BoxEdge &boxEdge : kBoxEdges)
        {
            const Vector3 edge[2] = {getCorner(boxEdge.mCorners[0]), getCorner(boxEdge.mCorners[1])};
            ContactPoint contact;
            if (FindEdgeContact(box, edge, ToWorld(box.mAxes, boxEdge.mOutwards), worldEdge, contact))
            {
                contacts.AddContact(contact);
            }
        }
    }
}

static void FindBoxWorldContacts(const OrientedBox &box, const TriangleCache &cache, ContactList &contacts)
{
    if (!AddSurfaceContacts(box, cache, contacts))
    {
        return;
    }
    for (const CachedCorner &corner : cache.mCorners)
    {
        const Vector3 local = ToLocal(box.mAxes, corner.mPosition - box.mCentre);
        const Face face = GetNearestFace(box.mHalfExtents, local);
        if (const f32 depth = box.mHalfExtents[face.mAxis] - std::fabs(local[face.mAxis]); depth > 0)
        {
            contacts.AddContact({corner.mPosition, -face.mSign * box.mAxes.mAxes[face.mAxis], depth});
        }
    }
    AddEdgeContacts(box, cache, contacts);
}

void FindWorldContacts(const PlacedShape &shape, const TriangleCache &cache, ContactList &contacts)
{
    if (cache.mTriangles.IsEmpty())
    {
        return;
    }
    if (!shape.IsRound())
    {
        FindBoxWorldContacts(shape.mBox, cache, contacts);
        return;
    }
    const Capsule capsule(shape);
    for (const CachedTriangle &triangle : cache.mTriangles)
    {
        FindCapsuleTriangleContacts(capsule, triangle.mCorners, triangle.mNormal, triangle.mOutline, contacts);
    }
}
}
