#pragma once

// Collision shapes for rays and bodies. A model or an item owns an EntityCollisionShape; a PhysicsBody has a
// CollisionShape made from it.

#include "core/maths/bounds.h"
#include "physics/collision/ray_query.h"

namespace Kovra
{
struct CollisionMesh;

/// A box in its owner's space, and perhaps the triangles inside it. A flat box gets a thickness of a millimetre.
class EntityCollisionShape
{
public:
    explicit EntityCollisionShape(const Bounds &bounds);
    /// Doesn't take ownership of the mesh, which must outlive the shape.
    explicit EntityCollisionShape(const CollisionMesh &mesh);

    const Bounds &GetBounds() const { return mBounds; }
    f32 GetBoundingRadius() const { return mRadius; } // around the middle of the bounds
    const CollisionMesh *GetMesh() const { return mMesh; }

    /// Finds the nearest hit that is nearer than the one in `hit`: of the triangles, the box or the sphere around it,
    /// as the query wants. The caller fills in the object that was hit. The owner stands at `position`.
    bool RayTest(const RayQuery &query, const Matrix3 &orientation, const Vector3 &position, RayHit &hit) const;

    u16 mSurfaceFlags = 0; // of a box; rays that exclude one of them pass through. A mesh has its own.
    NameHash mSurface = 0;

private:
    bool TestShapeSphere(const RayQuery &query, const Vector3 &centre, RayHit &hit) const;
    bool TestShapeBox(const RayQuery &local, RayHit &hit) const;

    Bounds mBounds;
    f32 mRadius;
    const CollisionMesh *mMesh = nullptr;
};

/// How a body interprets its half extents. As in data files; other numbers mean a box.
enum class BodyShapeKind : u32
{
    Box,
    Sphere,  // its radius is the largest of them
    Capsule, // along the longest of them; its radius is the larger one of the others
    Mesh,
};

/// The shape of a body, in the body's own axes.
struct CollisionShape
{
    CollisionShape() = default;
    explicit CollisionShape(const EntityCollisionShape &source);

    Vector3 mHalfExtents;
    Vector3 mCentre; // of mass, from where the body's owner stands
    const CollisionMesh *mMesh = nullptr;
};

/// A capsule is a line with a radius.
struct CapsuleSize
{
    u32 mAxis;
    f32 mHalfLength; // of the line
    f32 mRadius;
};

inline CapsuleSize GetCapsuleSize(const Vector3 &halfExtents)
{
    const f32 x = halfExtents.x, y = halfExtents.y, z = halfExtents.z;
    const u32 axis = x > y && x > z ? 0 : y >= x && y > z ? 1 : 2;
    const f32 a = axis == 0 ? y : x, b = axis == 2 ? y : z;
    const f32 radius = a > b ? a : b;
    return {axis, halfExtents[axis] - radius, radius};
}

inline constexpr u32 kBoxCorners = 8;

/// Bit 2 of the index gives the side on x, bit 1 on y, bit 0 on z.
constexpr Vector3 GetBoxCorner(const Vector3 &halfExtents, u32 corner)
{
    return {corner & 4 ? halfExtents.x : -halfExtents.x,
            corner & 2 ? halfExtents.y : -halfExtents.y,
            corner & 1 ? halfExtents.z : -halfExtents.z};
}

struct BoxEdge
{
    u8 mCorners[2];
    Vector3 mOutwards; // unit vector halfway between the sides that meet there
};
extern const BoxEdge kBoxEdges[12];
}
