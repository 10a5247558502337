#include "physics/collision/volume_shapes.h"

#include "core/containers/resize_array.h"
#include "core/maths/geometry.h"
#include "core/streams/record_fields.h"
#include "physics/collision/convex.h"
#include "physics/collision/navigation_rays.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static Bounds MoveBounds(Bounds bounds, const Vector3 &offset)
{
    for (u32 axis = 0; axis < 3; ++axis)
    {
        bounds[axis].mMin += offset[axis];
        bounds[axis].mMax += offset[axis];
    }
    return bounds;
}

// All shapes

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
    if (!IsTurn(rotation))
    {
        Translate(translation);
        return;
    }
    SetPosition(translation + RotateVector3ByQuaternion(rotation, GetPosition()));
    mOrientation = NormalisedQuaternion(rotation * mOrientation);
}

void VolumeShape::TransferFields(RecordFields &fields) const
{
    fields.Version(0);
    TransferForm(fields);
    fields(mOrientation);
}

// Box

bool VolumeBox::Contains(const Vector3 &point) const
{
    return BoundsSeparation(mBounds, ToLocalPoint(point)) == Vector3();
}

bool VolumeBox::OverlapsBounds(const Bounds &bounds) const
{
    return IsTurned() ? OverlapsOrientedBox(MakeOrientedBox(bounds)) : mBounds.Overlaps(bounds);
}

bool VolumeBox::OverlapsOrientedBox(const OrientedBox &box) const
{
    const OrientedBox ours{mBounds.GetHalfExtents(), mBounds.GetCentre(), QuaternionToRows(mOrientation)};
    return IntersectOrientedBoxes(ours, box);
}

f32 VolumeBox::DistanceTo(const Vector3 &point) const
{
    const Vector3 local = ToLocalPoint(point);
    const f32 outside = Length3(BoundsSeparation(mBounds, local));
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
    const bool isWithin = found <= distance;
    distance = isWithin ? found : distance;
    return isWithin;
}

bool VolumeBox::UpdateNearestDistance(const Vector3 &point, f32 &distance) const
{
    return LowerDistance(Length3(BoundsSeparation(mBounds, ToLocalPoint(point))), distance);
}

bool VolumeBox::IntersectRay(const Vector3 &origin, const Vector3 &direction, VolumeRayHit &outHit) const
{
    if (!IsTurned())
    {
        return IntersectRayBox(origin, direction, mBounds, outHit);
    }
    const Vector3 localDirection = RotateVector3ByQuaternion(ConjugateQuaternion(mOrientation), direction);
    if (!IntersectRayBox(ToLocalPoint(origin), localDirection, mBounds, outHit))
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

void VolumeBox::TransferForm(RecordFields &fields) const
{
    fields(mBounds);
}

// Sphere

bool VolumeSphere::Contains(const Vector3 &point) const
{
    const Vector3 gap = point - mCentre;
    return Dot3(gap, gap) < mRadius * mRadius;
}

bool VolumeSphere::OverlapsBounds(const Bounds &bounds) const
{
    const Vector3 gap = BoundsSeparation(bounds, mCentre);
    return Dot3(gap, gap) <= mRadius * mRadius;
}

bool VolumeSphere::OverlapsOrientedBox(const OrientedBox &box) const
{
    return OverlapsOrientedBoxSphere(box, mCentre, mRadius);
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
    outHit = {0, origin, -direction, Contains(origin)};
    if (outHit.mStartsInside)
    {
        return true;
    }
    if (!IntersectRaySphere(origin, direction, mCentre, mRadius, outHit.mDistance))
    {
        return false;
    }
    outHit.mPoint = origin + outHit.mDistance * direction;
    outHit.mNormal = Normalised(outHit.mPoint - mCentre);
    return true;
}

Bounds VolumeSphere::GetBounds() const
{
    return MoveBounds({{-mRadius, mRadius}, {-mRadius, mRadius}, {-mRadius, mRadius}}, mCentre);
}

void VolumeSphere::Shrink(f32 amount)
{
    mRadius = std::max(mRadius - amount, 0.0f);
}

void VolumeSphere::TransferForm(RecordFields &fields) const
{
    fields(mCentre, mRadius);
}

// Cylinder

bool VolumeCylinder::Contains(const Vector3 &point) const
{
    const Vector3 local = ToLocalPoint(point) - mBase;
    return local.y <= 0 && local.y >= -mHeight && local.x * local.x + local.z * local.z < mRadius * mRadius;
}

bool VolumeCylinder::OverlapsBounds(const Bounds &bounds) const
{
    return OverlapsOrientedBox(MakeOrientedBox(bounds));
}

bool VolumeCylinder::OverlapsOrientedBox(const OrientedBox &box) const
{
    SupportProxy capsule;
    capsule.mRadius = mRadius;
    capsule.mArms[0] = (GetTop() - mBase) / 2;
    capsule.mStart = capsule.mCentre = mBase + capsule.mArms[0];
    return IntersectProxies(capsule, ProxyFromBox(box));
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

void VolumeCylinder::TransferForm(RecordFields &fields) const
{
    fields(mBase, mRadius, mHeight);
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

/// Returns true if test(shape) is true for any shape. Skips shapes that can't meet the bounds.
template <class Test>
bool VolumeShapeSet::TestShapes(const Bounds &bounds, Test &&test) const
{
    if (mTree)
    {
        return QueryQuantisedTree(*mTree, bounds, [&](u32 leaf) { return mShapes[leaf] && test(*mShapes[leaf]); });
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
    return TestShapes(GetOrientedBoxBounds(box),
                      [&](const VolumeShape &shape) { return shape.OverlapsOrientedBox(box); });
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

bool VolumeShapeSet::BuildTree()
{
    FreeTree();
    DynamicArray<Bounds> boxes;
    DynamicArray<u32> order;
    DynamicArray<VolumeShape *> sorted;
    const u32 room = mShapes.GetCount();
    if (!boxes.ReserveArray(room) || !ResizeArray(order, room) || !sorted.ReserveArray(room))
    {
        return false;
    }
    for (const VolumeShape *shape : mShapes)
    {
        boxes.AppendToArray(shape ? shape->GetBounds() : Bounds());
    }
    QuantisedBoxTree *tree = new (std::nothrow) QuantisedBoxTree;
    if (!tree || !BuildQuantisedTree(*tree, boxes, order.GetData()))
    {
        delete tree;
        return false;
    }
    for (const u32 index : order)
    {
        sorted.AppendToArray(mShapes[index]);
    }
    mShapes = std::move(sorted);
    mTree = tree;
    return true;
}

void VolumeShapeSet::TransferFields(RecordFields &fields) const
{
    if (fields.IsReading())
    {
        fields.Edit(*this).Clear();
    }
    const u32 version = fields.Version(1);
    const bool hasTree = version == 1 && fields.Value(u32(mTree != nullptr)) != 0;
    const auto transferShape = [&](VolumeShape *const &shape)
    {
        const VolumeKind kind = fields.Value(shape ? shape->GetKind() : VolumeKind::None);
        if (fields.IsReading())
        {
            fields.Edit(shape) = CreateShape(kind);
        }
        if (shape)
        {
            fields(*shape);
        }
        else if (kind != VolumeKind::None)
        {
            fields.Fail("a volume has a shape of an unknown kind");
        }
    };
    fields.List(mShapes, transferShape);
    if (hasTree && fields.IsReading())
    {
        fields.Edit(mTree) = new (std::nothrow) QuantisedBoxTree;
    }
    if (mTree)
    {
        fields(*mTree);
    }
    if (hasTree && (fields.HasFailed() || !mTree || mTree->mInnerCount + 1 != mShapes.GetCount()))
    {
        fields.Fail("the tree of a volume doesn't fit its shapes");
        if (fields.IsReading())
        {
            fields.Edit(*this).FreeTree();
        }
    }
}
}
