#include "physics/collision/volume_shapes.h"

#include "core/maths/geometry.h"
#include "core/maths/scalar.h"
#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "physics/collision/navigation_rays.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
// Boxes

/// From the point to the nearest one of the box. Zero inside.
static Vector3 GetSeparation(const Bounds &bounds, const Vector3 &point)
{
    const auto separate = [](const Bounds::Range &range, f32 value) {
        return value < range.mMin ? range.mMin - value : value > range.mMax ? range.mMax - value : 0;
    };
    return {separate(bounds.x, point.x), separate(bounds.y, point.y), separate(bounds.z, point.z)};
}

static f32 GetReach(const OrientedBox &box, const Vector3 &axis)
{
    f32 reach = 0;
    for (u32 i = 0; i < 3; ++i)
    {
        reach += box.mHalfExtents[i] * std::fabs(Dot3(box.mAxes.mAxes[i], axis));
    }
    return reach;
}

static bool AreApartAlong(const OrientedBox &a, const OrientedBox &b, const Vector3 &axis)
{
    return std::fabs(Dot3(b.mCentre - a.mCentre, axis)) > GetReach(a, axis) + GetReach(b, axis);
}

/// Two boxes are apart when they are so along an axis of one of them, or along one that stands on an axis of each.
static bool DoBoxesOverlap(const OrientedBox &a, const OrientedBox &b)
{
    constexpr f32 kParallel = 0.01f; // square of the sine: such axes say nothing new
    for (u32 i = 0; i < 3; ++i)
    {
        if (AreApartAlong(a, b, a.mAxes.mAxes[i]) || AreApartAlong(a, b, b.mAxes.mAxes[i]))
        {
            return false;
        }
    }
    for (u32 i = 0; i < 9; ++i)
    {
        const Vector3 axis = Cross3(a.mAxes.mAxes[i / 3], b.mAxes.mAxes[i % 3]);
        if (Dot3(axis, axis) >= kParallel && AreApartAlong(a, b, axis))
        {
            return false;
        }
    }
    return true;
}

static OrientedBox MakeOrientedBox(const Bounds &bounds, const Quaternion &orientation = {})
{
    return {bounds.GetHalfExtents(), bounds.GetCentre(), QuaternionToRows(orientation)};
}

static Bounds MakeCentredBounds(const Vector3 &half)
{
    return {{-half.x, half.x}, {-half.y, half.y}, {-half.z, half.z}};
}

static Bounds MoveBounds(Bounds bounds, const Vector3 &offset)
{
    for (u32 axis = 0; axis < 3; ++axis)
    {
        bounds[axis].mMin += offset[axis];
        bounds[axis].mMax += offset[axis];
    }
    return bounds;
}

/// Whether a segment with a thickness meets a box about the origin. Touching doesn't count.
static bool DoesCapsuleMeetBox(const Vector3 &start, const Vector3 &end, f32 radius, const Vector3 &half)
{
    // The distance from the box has one valley along the segment: halve towards it.
    const Bounds box = MakeCentredBounds(half);
    f32 from = 0, to = 1;
    for (u32 i = 0; i < 24; ++i)
    {
        const f32 middle = (from + to) / 2;
        const bool comesNearer = Dot3(GetSeparation(box, LerpVector3(start, end, middle)), end - start) >= 0;
        (comesNearer ? from : to) = middle;
    }
    const Vector3 gap = GetSeparation(box, LerpVector3(start, end, from));
    return Dot3(gap, gap) < radius * radius;
}

// What all shapes have in common

Vector3 VolumeShape::ToLocalPoint(const Vector3 &point) const
{
    const Vector3 position = GetPosition();
    return IsTurned() ? position + RotateVector3ByQuaternion(ConjugateQuaternion(mOrientation), point - position)
                      : point;
}

void VolumeShape::RotateAbout(const Vector3 &pivot, const Matrix3 &rotation)
{
    mOrientation = QuaternionFromMatrix3(rotation * MatrixFromQuaternion(mOrientation));
    SetPosition(pivot + ToWorld(rotation, GetPosition() - pivot));
}

void VolumeShape::Transform(const Quaternion &rotation, const Vector3 &translation)
{
    if (rotation.w == 1)
    {
        Translate(translation);
        return;
    }
    SetPosition(translation + RotateVector3ByQuaternion(rotation, GetPosition()));
    mOrientation = NormalisedQuaternion(rotation * mOrientation);
}

void VolumeShape::Load(Stream &stream)
{
    if (ReadStreamU32(stream) != 0)
    {
        stream.Fail("a shape of a volume is of a newer version");
        return;
    }
    LoadFields(stream);
    mOrientation = ReadQuaternion(stream);
}

void VolumeShape::Save(Stream &stream) const
{
    WriteStreamU32(stream, 0);
    SaveFields(stream);
    WriteQuaternion(stream, mOrientation);
}

// Box

bool VolumeBox::Contains(const Vector3 &point) const
{
    return GetSeparation(mBounds, ToLocalPoint(point)) == Vector3();
}

bool VolumeBox::OverlapsBounds(const Bounds &bounds) const
{
    return IsTurned() ? OverlapsOrientedBox(MakeOrientedBox(bounds)) : mBounds.Overlaps(bounds);
}

bool VolumeBox::OverlapsOrientedBox(const OrientedBox &box) const
{
    return DoBoxesOverlap(MakeOrientedBox(mBounds, mOrientation), box);
}

f32 VolumeBox::DistanceTo(const Vector3 &point) const
{
    const Vector3 local = ToLocalPoint(point);
    const f32 outside = Length3(GetSeparation(mBounds, local));
    if (outside > 0)
    {
        return outside;
    }
    f32 nearest = 1e30f;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        nearest = std::min({nearest, local[axis] - mBounds[axis].mMin, mBounds[axis].mMax - local[axis]});
    }
    return nearest;
}

static bool LowerDistance(f32 found, f32 &distance)
{
    const bool isLower = found < distance;
    distance = isLower ? found : distance;
    return isLower;
}

bool VolumeBox::UpdateNearestDistance(const Vector3 &point, f32 &distance) const
{
    return LowerDistance(Length3(GetSeparation(mBounds, ToLocalPoint(point))), distance);
}

/// The ray in the box's own space. False when it misses.
static bool IntersectBounds(const Bounds &bounds, const Vector3 &origin, const Vector3 &direction, VolumeRayHit &hit)
{
    // It enters through that of the three planes in front of it which it meets last.
    const Vector3 gap = GetSeparation(bounds, origin);
    hit = {0, origin, -direction, true};
    u32 entry = 0;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        if (gap[axis] == 0)
        {
            continue;
        }
        if (!(direction[axis] * (gap[axis] > 0 ? 1 : -1) > 1e-30f))
        {
            return false;
        }
        if (const f32 distance = gap[axis] / direction[axis]; hit.mStartsInside || distance > hit.mDistance)
        {
            hit.mDistance = distance;
            hit.mStartsInside = false;
            entry = axis;
        }
    }
    if (hit.mStartsInside)
    {
        return true;
    }
    hit.mPoint = origin + hit.mDistance * direction;
    hit.mPoint[entry] = origin[entry] + gap[entry];
    hit.mNormal = {};
    hit.mNormal[entry] = direction[entry] > 0 ? -1 : 1;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        const bool isSameTime = gap[axis] != 0 && gap[axis] / direction[axis] == hit.mDistance;
        if (!isSameTime && (hit.mPoint[axis] < bounds[axis].mMin || hit.mPoint[axis] > bounds[axis].mMax))
        {
            return false;
        }
    }
    return true;
}

bool VolumeBox::IntersectRay(const Vector3 &origin, const Vector3 &direction, VolumeRayHit &outHit) const
{
    if (!IsTurned())
    {
        return IntersectBounds(mBounds, origin, direction, outHit);
    }
    const Vector3 localDirection = RotateVector3ByQuaternion(ConjugateQuaternion(mOrientation), direction);
    if (!IntersectBounds(mBounds, ToLocalPoint(origin), localDirection, outHit))
    {
        return false;
    }
    outHit.mPoint = origin + outHit.mDistance * direction;
    outHit.mNormal = RotateVector3ByQuaternion(mOrientation, outHit.mNormal);
    return true;
}

Bounds VolumeBox::GetBounds() const
{
    return IsTurned() ? TransformBoxBounds(mBounds, MatrixFromQuaternion(mOrientation), true) : mBounds;
}

void VolumeBox::Translate(const Vector3 &offset)
{
    mBounds = MoveBounds(mBounds, offset);
}

void VolumeBox::Shrink(f32 amount)
{
    for (u32 axis = 0; axis < 3; ++axis)
    {
        Bounds::Range &range = mBounds[axis];
        range.mMin = std::min(range.mMin + amount, range.mMax);
        range.mMax = std::max(range.mMax - amount, range.mMin);
    }
}

void VolumeBox::LoadFields(Stream &stream)
{
    mBounds = ReadBounds(stream);
}

void VolumeBox::SaveFields(Stream &stream) const
{
    WriteBounds(stream, mBounds);
}

// Sphere

bool VolumeSphere::Contains(const Vector3 &point) const
{
    const Vector3 gap = point - mCentre;
    return Dot3(gap, gap) < mRadius * mRadius;
}

bool VolumeSphere::OverlapsBounds(const Bounds &bounds) const
{
    const Vector3 gap = GetSeparation(bounds, mCentre);
    return Dot3(gap, gap) <= mRadius * mRadius;
}

bool VolumeSphere::OverlapsOrientedBox(const OrientedBox &box) const
{
    const Vector3 local = ToLocal(box.mAxes, mCentre - box.mCentre);
    const Vector3 gap = GetSeparation(MakeCentredBounds(box.mHalfExtents), local);
    return Dot3(gap, gap) <= mRadius * mRadius;
}

f32 VolumeSphere::DistanceTo(const Vector3 &point) const
{
    return std::fabs(Length3(point - mCentre) - mRadius);
}

bool VolumeSphere::UpdateNearestDistance(const Vector3 &point, f32 &distance) const
{
    return LowerDistance(std::max(Length3(point - mCentre) - mRadius, 0.0f), distance);
}

bool VolumeSphere::IntersectRay(const Vector3 &origin, const Vector3 &direction, VolumeRayHit &outHit) const
{
    outHit = {0, origin, -direction, true};
    if (Contains(origin))
    {
        return true;
    }
    const Vector3 toCentre = mCentre - origin;
    const f32 square = Dot3(direction, direction);
    const f32 nearest = Dot3(toCentre, direction) / square;
    const Vector3 gap = toCentre - nearest * direction;
    const f32 inside = mRadius * mRadius - Dot3(gap, gap);
    if (!(nearest >= 0) || inside < 0)
    {
        return false;
    }
    outHit.mDistance = std::max(nearest - std::sqrt(inside / square), 0.0f);
    outHit.mPoint = origin + outHit.mDistance * direction;
    outHit.mNormal = Normalised(outHit.mPoint - mCentre);
    outHit.mStartsInside = false;
    return true;
}

Bounds VolumeSphere::GetBounds() const
{
    return MoveBounds(MakeCentredBounds({mRadius, mRadius, mRadius}), mCentre);
}

void VolumeSphere::Shrink(f32 amount)
{
    mRadius = std::max(mRadius - amount, 0.0f);
}

void VolumeSphere::LoadFields(Stream &stream)
{
    mCentre = ReadVector3(stream);
    mRadius = ReadStreamF32(stream);
}

void VolumeSphere::SaveFields(Stream &stream) const
{
    WriteStreamVector3(stream, mCentre);
    WriteStreamF32(stream, mRadius);
}

// Cylinder

bool VolumeCylinder::Contains(const Vector3 &point) const
{
    const Vector3 local = ToLocalPoint(point) - mBase;
    return local.y <= 0 && local.y >= -mHeight && local.x * local.x + local.z * local.z < mRadius * mRadius;
}

bool VolumeCylinder::OverlapsBounds(const Bounds &bounds) const
{
    const Vector3 centre = bounds.GetCentre();
    return DoesCapsuleMeetBox(mBase - centre, GetTop() - centre, mRadius, bounds.GetHalfExtents());
}

bool VolumeCylinder::OverlapsOrientedBox(const OrientedBox &box) const
{
    const Vector3 base = ToLocal(box.mAxes, mBase - box.mCentre), top = ToLocal(box.mAxes, GetTop() - box.mCentre);
    return DoesCapsuleMeetBox(base, top, mRadius, box.mHalfExtents);
}

f32 VolumeCylinder::DistanceTo(const Vector3 &point) const
{
    // The nearest part lies on the point's own side of the axis: on the line up the side, or on the radius of the end
    // that is nearer.
    const Vector3 local = ToLocalPoint(point) - mBase;
    const f32 aside = std::sqrt(local.x * local.x + local.z * local.z);
    const Vector3 rim =
        aside > 0 ? Vector3{local.x * mRadius / aside, 0, local.z * mRadius / aside} : Vector3{mRadius, 0, 0};
    const Vector3 up{0, -mHeight, 0};
    const Vector3 end = local.y < -mHeight / 2 ? up : Vector3();
    const f32 toSide = Length3(local - ClosestPointOnSegmentClamped(rim, rim + up, local));
    return std::min(toSide, Length3(local - ClosestPointOnSegmentClamped(end, end + rim, local)));
}

bool VolumeCylinder::UpdateNearestDistance(const Vector3 &point, f32 &distance) const
{
    const f32 fromAxis = Length3(point - ClosestPointOnSegmentClamped(mBase, GetTop(), point));
    return LowerDistance(std::max(fromAxis - mRadius, 0.0f), distance);
}

bool VolumeCylinder::IntersectRay(const Vector3 &origin, const Vector3 &direction, VolumeRayHit &outHit) const
{
    const Vector3 axis = RotateVector3ByQuaternion(mOrientation, kWorldUp);
    CylinderHit span;
    if (!RayTestCylinder(origin, direction, {mBase, axis, mRadius, mHeight}, span))
    {
        return false;
    }
    outHit = {span.mEnter, origin + span.mEnter * direction, -direction, span.mEnter == 0};
    if (outHit.mStartsInside)
    {
        return true;
    }
    // It entered through that of the three surfaces which the point is nearest to.
    const Vector3 fromBase = outHit.mPoint - mBase;
    const f32 height = Dot3(fromBase, axis);
    const Vector3 aside = fromBase - height * axis;
    const f32 toBase = std::fabs(height), toTop = std::fabs(mHeight - height);
    const f32 toSide = std::fabs(mRadius - Length3(aside));
    outHit.mNormal = toSide < toBase && toSide < toTop ? Normalised(aside) : toTop < toBase ? axis : -axis;
    return true;
}

Bounds VolumeCylinder::GetBounds() const
{
    const Bounds upright{{-mRadius, mRadius}, {-mHeight, 0}, {-mRadius, mRadius}};
    return MoveBounds(TransformBoxBounds(upright, MatrixFromQuaternion(mOrientation), false), mBase);
}

void VolumeCylinder::Shrink(f32 amount)
{
    mHeight = std::max(mHeight - amount, 0.0f);
    mRadius = std::max(mRadius - 2 * amount, 0.0f);
    mBase.y -= amount / 2;
}

void VolumeCylinder::LoadFields(Stream &stream)
{
    mBase = ReadVector3(stream);
    mRadius = ReadStreamF32(stream);
    mHeight = ReadStreamF32(stream);
}

void VolumeCylinder::SaveFields(Stream &stream) const
{
    WriteStreamVector3(stream, mBase);
    WriteStreamF32(stream, mRadius);
    WriteStreamF32(stream, mHeight);
}

// Tree

void QuantisedBoxTree::Read(Stream &stream)
{
    mInnerCount = ReadStreamCount(stream, sizeof(Node));
    mBounds = ReadBounds(stream);
    const u32 stored = (mInnerCount + 1) / 2 * 2; // nodes stand in pairs
    mNodes.TruncateArray(0);
    if (!mNodes.ReserveArray(stored))
    {
        stream.Fail("no memory for the tree of a volume");
        return;
    }
    while (mNodes.GetCount() < stored)
    {
        Node node;
        ReadStreamBytes(stream, sizeof(node), &node);
        mNodes.AppendToArray(node);
    }
}

void QuantisedBoxTree::Write(Stream &stream) const
{
    WriteStreamU32(stream, mInnerCount);
    WriteBounds(stream, mBounds);
    WriteStreamBytes(stream, mNodes.GetCount() * sizeof(Node), mNodes.GetData());
}

static Bounds GetChildBounds(Bounds bounds, const i8 (&moves)[3])
{
    for (u32 axis = 0; axis < 3; ++axis)
    {
        Bounds::Range &range = bounds[axis];
        const f32 distance = static_cast<f32>(moves[axis]) * (range.mMax - range.mMin) / 127;
        (moves[axis] < 0 ? range.mMax : range.mMin) += distance;
    }
    return bounds;
}

/// Calls visit(leaf) for the leaves below a node whose boxes meet the given one, until it gives true. The tree is as
/// flat as it can be, so the calls don't nest deep.
template <class Visit>
static bool VisitLeaves(const QuantisedBoxTree &tree, u32 node, const Bounds &bounds, const Bounds &box, Visit &&visit)
{
    for (u32 side = 0; side < 2; ++side)
    {
        const u32 child = 2 * node + 1 + side;
        const Bounds childBounds = GetChildBounds(bounds, tree.mNodes[node].mChildren[side]);
        if (!childBounds.Overlaps(box))
        {
            continue;
        }
        if (child < tree.mInnerCount ? VisitLeaves(tree, child, childBounds, box, visit)
                                     : visit(child - tree.mInnerCount))
        {
            return true;
        }
    }
    return false;
}

// Set

void VolumeShapeSet::FreeTree()
{
    delete mTree;
    mTree = nullptr;
}

void VolumeShapeSet::Clear()
{
    FreeTree();
    for (VolumeShape *shape : mShapes)
    {
        delete shape;
    }
    mShapes.ClearBuffer();
}

bool VolumeShapeSet::AddShape(VolumeShape *shape)
{
    FreeTree();
    if (shape && mShapes.GrowArray())
    {
        return mShapes.AppendToArray(shape);
    }
    delete shape;
    return false;
}

/// Whether test(shape) is true for a shape. Only those that may meet the bounds are asked.
template <class Test>
bool VolumeShapeSet::TestShapes(const Bounds &bounds, Test &&test) const
{
    if (mTree && mTree->mInnerCount != 0)
    {
        return mTree->mBounds.Overlaps(bounds) &&
               VisitLeaves(
                   *mTree, 0, mTree->mBounds, bounds, [&](u32 leaf) { return mShapes[leaf] && test(*mShapes[leaf]); });
    }
    for (const VolumeShape *shape : mShapes)
    {
        if (shape && test(*shape))
        {
            return true;
        }
    }
    return false;
}

bool VolumeShapeSet::ContainsPoint(const Vector3 &point) const
{
    Bounds bounds;
    bounds.IncludePoint(point);
    return TestShapes(bounds, [&](const VolumeShape &shape) { return shape.Contains(point); });
}

bool VolumeShapeSet::OverlapsOrientedBox(const OrientedBox &box) const
{
    const Matrix3 rotation = StoreMatrix3Transposed(box.mAxes);
    const Bounds around = TransformBoxBounds(MakeCentredBounds(box.mHalfExtents), rotation, false);
    const Bounds bounds = MoveBounds(around, box.mCentre);
    return TestShapes(bounds, [&](const VolumeShape &shape) { return shape.OverlapsOrientedBox(box); });
}

bool VolumeShapeSet::OverlapsBounds(const Bounds &bounds) const
{
    return TestShapes(bounds, [&](const VolumeShape &shape) { return shape.OverlapsBounds(bounds); });
}

Bounds VolumeShapeSet::GetBounds() const
{
    Bounds bounds;
    for (const VolumeShape *shape : mShapes)
    {
        if (shape)
        {
            bounds.IncludeBounds(shape->GetBounds());
        }
    }
    return bounds;
}

f32 VolumeShapeSet::GetDistance(const Vector3 &point) const
{
    f32 depth = -1, distance = 1e30f;
    for (const VolumeShape *shape : mShapes)
    {
        if (!shape)
        {
            continue;
        }
        if (shape->Contains(point))
        {
            depth = std::max(depth, shape->DistanceTo(point));
        }
        else
        {
            distance = std::min(distance, shape->DistanceTo(point));
        }
    }
    return depth >= 0 ? -depth : distance;
}

bool VolumeShapeSet::IntersectRay(const Vector3 &origin, const Vector3 &direction, VolumeRayHit &outHit) const
{
    bool hasHit = false;
    for (const VolumeShape *shape : mShapes)
    {
        VolumeRayHit hit;
        if (shape && shape->IntersectRay(origin, direction, hit) && (!hasHit || hit.mDistance < outHit.mDistance))
        {
            outHit = hit;
            hasHit = true;
        }
    }
    return hasHit;
}

void VolumeShapeSet::Translate(const Vector3 &offset)
{
    Transform({}, offset);
}

void VolumeShapeSet::Transform(const Quaternion &rotation, const Vector3 &translation)
{
    FreeTree();
    for (VolumeShape *shape : mShapes)
    {
        if (shape)
        {
            shape->Transform(rotation, translation);
        }
    }
}

static VolumeShape *CreateShape(VolumeKind kind)
{
    switch (kind)
    {
    case VolumeKind::Box:
        return new (std::nothrow) VolumeBox;
    case VolumeKind::Sphere:
        return new (std::nothrow) VolumeSphere;
    case VolumeKind::Cylinder:
        return new (std::nothrow) VolumeCylinder;
    case VolumeKind::None:
        break;
    }
    return nullptr;
}

void VolumeShapeSet::Read(Stream &stream)
{
    Clear();
    const u32 version = ReadStreamU32(stream);
    if (version > 1)
    {
        stream.Fail("a volume is of a newer version");
        return;
    }
    const bool hasTree = version == 1 && ReadStreamU32(stream) != 0;
    const u32 count = ReadStreamCount(stream, sizeof(VolumeKind));
    if (!mShapes.ReserveArray(count))
    {
        stream.Fail("no memory for a volume");
    }
    while (mShapes.GetCount() < count && !stream.HasFailed())
    {
        const VolumeKind kind = static_cast<VolumeKind>(ReadStreamU32(stream));
        VolumeShape *shape = CreateShape(kind);
        mShapes.AppendToArray(shape);
        if (shape)
        {
            shape->Load(stream);
        }
        else if (kind != VolumeKind::None)
        {
            stream.Fail("a volume has a shape of an unknown kind");
        }
    }
    if (hasTree && !stream.HasFailed())
    {
        mTree = new (std::nothrow) QuantisedBoxTree;
        if (mTree)
        {
            mTree->Read(stream);
        }
        if (!mTree || mTree->mInnerCount + 1 != count)
        {
            stream.Fail("the tree of a volume doesn't fit its shapes");
            FreeTree();
        }
    }
}

void VolumeShapeSet::Write(Stream &stream) const
{
    WriteStreamU32(stream, 1);
    WriteStreamU32(stream, mTree != nullptr);
    WriteStreamU32(stream, mShapes.GetCount());
    for (const VolumeShape *shape : mShapes)
    {
        WriteStreamU32(stream, static_cast<u32>(shape ? shape->GetKind() : VolumeKind::None));
        if (shape)
        {
            shape->Save(stream);
        }
    }
    if (mTree)
    {
        mTree->Write(stream);
    }
}
}
