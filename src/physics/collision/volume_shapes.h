#pragma once

// Volumes of triggers, zones and effects: boxes, spheres and upright cylinders, each turned as the level wants it, and
// sets of them. They aren't bodies: nothing collides with them.
//
//     VolumeShapeSet volume;
//     volume.AddShape(new (std::nothrow) VolumeSphere({0, -1, 0}, 5));
//     volume.ContainsPoint(position);
//
// Shapes and sets belong to one thread at a time. Any thread may query them while they don't change.

#include "core/containers/dynamic_array.h"
#include "core/maths/quaternion.h"
#include "physics/collision/oriented_box.h"
#include "physics/collision/quantised_box_tree.h"

#include <new>
#include <utility>

namespace Kovra
{
class RecordFields;

/// A ray's hit on any shape, as on a box.
using VolumeRayHit = RayBoxHit;

/// As in data files.
enum class VolumeKind : u32
{
    None,
    Box,
    Sphere,
    Cylinder,
};

class VolumeShape
{
public:
    virtual ~VolumeShape() = default;
    VolumeShape &operator=(const VolumeShape &) = delete;

    virtual VolumeKind GetKind() const = 0;
    /// Returns null if out of memory.
    [[nodiscard]] virtual VolumeShape *Clone() const = 0;

    virtual bool Contains(const Vector3 &point) const = 0;
    virtual bool OverlapsBounds(const Bounds &bounds) const = 0;
    virtual bool OverlapsOrientedBox(const OrientedBox &box) const = 0;
    /// Distance from the point to the nearest part of the surface, also from inside.
    virtual f32 DistanceTo(const Vector3 &point) const = 0;
    /// Lowers `distance` to that of the shape, 0 inside. Returns false if the shape is further away.
    virtual bool UpdateNearestDistance(const Vector3 &point, f32 &distance) const = 0;
    /// The ray has no end.
    virtual bool IntersectRay(const Vector3 &origin, const Vector3 &direction, VolumeRayHit &outHit) const = 0;
    virtual Bounds GetBounds() const = 0;

    const Quaternion &GetOrientation() const { return mOrientation; }
    /// The shape's own pivot: the centre of a box or sphere, the base of a cylinder.
    virtual Vector3 GetPosition() const = 0;
    virtual void SetPosition(const Vector3 &position) = 0;
    virtual void Translate(const Vector3 &offset) { SetPosition(GetPosition() + offset); }
    void RotateAbout(const Vector3 &pivot, const Matrix3 &rotation);
    /// Turns the shape about the world's origin, then moves it.
    void Transform(const Quaternion &rotation, const Vector3 &translation);
    /// Moves the surface inwards, until nothing is left.
    virtual void Shrink(f32 amount) = 0;

    void TransferFields(RecordFields &fields) const;

protected:
    explicit VolumeShape(const Quaternion &orientation = {}) : mOrientation(orientation) {}
    VolumeShape(const VolumeShape &) = default;

    /// Ignores w, which is 1 for small rotations too.
    static bool IsTurn(const Quaternion &q) { return q.x != 0 || q.y != 0 || q.z != 0; }
    bool IsTurned() const { return IsTurn(mOrientation); }
    /// Turns the point back about the shape's position, so that the shape can be treated as not turned.
    Vector3 ToLocalPoint(const Vector3 &point) const;
    virtual void TransferForm(RecordFields &fields) const = 0;

    Quaternion mOrientation;
};

class VolumeBox : public VolumeShape
{
public:
    VolumeBox() = default;
    /// Turned about the centre of the bounds.
    explicit VolumeBox(const Bounds &bounds, const Quaternion &orientation = {})
        : VolumeShape(orientation), mBounds(bounds)
    {
    }

    const Bounds &GetBoxBounds() const { return mBounds; }

    VolumeKind GetKind() const override { return VolumeKind::Box; }
    VolumeShape *Clone() const override { return new (std::nothrow) VolumeBox(*this); }
    bool Contains(const Vector3 &point) const override;
    bool OverlapsBounds(const Bounds &bounds) const override;
    bool OverlapsOrientedBox(const OrientedBox &box) const override;
    f32 DistanceTo(const Vector3 &point) const override;
    bool UpdateNearestDistance(const Vector3 &point, f32 &distance) const override;
    bool IntersectRay(const Vector3 &origin, const Vector3 &direction, VolumeRayHit &outHit) const override;
    Bounds GetBounds() const override;
    Vector3 GetPosition() const override { return mBounds.GetCentre(); }
    void SetPosition(const Vector3 &position) override { Translate(position - GetPosition()); }
    void Translate(const Vector3 &offset) override;
    void Shrink(f32 amount) override;

protected:
    void TransferForm(RecordFields &fields) const override;

private:
    Bounds mBounds{{-1.5f, 1.5f}, {-1.5f, 1.5f}, {-1.5f, 1.5f}};
};

class VolumeSphere : public VolumeShape
{
public:
    VolumeSphere() = default;
    VolumeSphere(const Vector3 &centre, f32 radius) : mCentre(centre), mRadius(radius) {}

    f32 GetRadius() const { return mRadius; }
    VolumeKind GetKind() const override { return VolumeKind::Sphere; }
    VolumeShape *Clone() const override { return new (std::nothrow) VolumeSphere(*this); }
    bool Contains(const Vector3 &point) const override;
    bool OverlapsBounds(const Bounds &bounds) const override;
    bool OverlapsOrientedBox(const OrientedBox &box) const override;
    f32 DistanceTo(const Vector3 &point) const override;
    bool UpdateNearestDistance(const Vector3 &point, f32 &distance) const override;
    bool IntersectRay(const Vector3 &origin, const Vector3 &direction, VolumeRayHit &outHit) const override;
    Bounds GetBounds() const override;
    Vector3 GetPosition() const override { return mCentre; }
    void SetPosition(const Vector3 &position) override { mCentre = position; }
    void Shrink(f32 amount) override;

protected:
    void TransferForm(RecordFields &fields) const override;

private:
    Vector3 mCentre;
    f32 mRadius = 1;
};

/// A cylinder that rises from its base. For boxes and for UpdateNearestDistance its ends are round.
class VolumeCylinder : public VolumeShape
{
public:
    VolumeCylinder() = default;
    VolumeCylinder(const Vector3 &base, f32 radius, f32 height) : mBase(base), mRadius(radius), mHeight(height) {}

    f32 GetRadius() const { return mRadius; }
    f32 GetHeight() const { return mHeight; }
    VolumeKind GetKind() const override { return VolumeKind::Cylinder; }
    VolumeShape *Clone() const override { return new (std::nothrow) VolumeCylinder(*this); }
    bool Contains(const Vector3 &point) const override;
    bool OverlapsBounds(const Bounds &bounds) const override;
    bool OverlapsOrientedBox(const OrientedBox &box) const override;
    f32 DistanceTo(const Vector3 &point) const override;
    bool UpdateNearestDistance(const Vector3 &point, f32 &distance) const override;
    bool IntersectRay(const Vector3 &origin, const Vector3 &direction, VolumeRayHit &outHit) const override;
    Bounds GetBounds() const override;
    Vector3 GetPosition() const override { return mBase; }
    void SetPosition(const Vector3 &position) override { mBase = position; }
    void Shrink(f32 amount) override;

protected:
    void TransferForm(RecordFields &fields) const override;

private:
    Vector3 GetTop() const { return mBase + RotateVector3ByQuaternion(mOrientation, kWorldUp * mHeight); }

    Vector3 mBase;
    f32 mRadius = 1;
    f32 mHeight = 1;
};

class VolumeShapeSet
{
public:
    VolumeShapeSet() = default;
    ~VolumeShapeSet() { Clear(); }
    VolumeShapeSet(const VolumeShapeSet &) = delete;
    VolumeShapeSet &operator=(const VolumeShapeSet &) = delete;
    VolumeShapeSet &operator=(VolumeShapeSet &&other) noexcept
    {
        std::swap(mShapes, other.mShapes);
        std::swap(mTree, other.mTree);
        return *this;
    }

    void Clear();
    /// Takes ownership. Returns false, and deletes the shape, if out of memory. Also returns false for null.
    bool AddShape(VolumeShape *shape);
    /// Some may be null.
    Span<VolumeShape *const> GetShapes() const { return mShapes; }

    // Return whether any of the shapes does.
    bool ContainsPoint(const Vector3 &point) const;
    bool OverlapsOrientedBox(const OrientedBox &box) const;
    bool OverlapsBounds(const Bounds &bounds) const;

    /// Bounds of all shapes; empty without any.
    Bounds GetBounds() const;
    /// Distance to the nearest shape; inside, the depth as a negative number. 1e30 without shapes.
    f32 GetDistance(const Vector3 &point) const;
    /// Finds the nearest hit.
    bool IntersectRay(const Vector3 &origin, const Vector3 &direction, VolumeRayHit &outHit) const;

    void Translate(const Vector3 &offset);
    /// Turns all shapes about the world's origin, then moves them.
    void Transform(const Quaternion &rotation, const Vector3 &translation);

    void TransferFields(RecordFields &fields) const;

    /// For large sets in the data builder: sorts the shapes into the order of a tree, which is written with them and
    /// makes queries faster. Any change deletes the tree. Returns false if out of memory.
    bool BuildTree();

private:
    template <class Test>
    bool TestShapes(const Bounds &bounds, Test &&test) const;
    void FreeTree();

    DynamicArray<VolumeShape *> mShapes;
    QuantisedBoxTree *mTree = nullptr; // over the shapes in their order; null for small sets
};
}
