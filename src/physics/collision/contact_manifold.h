#pragma once

// Where a body touches the static world. Points that share a normal lie in one manifold; the solver makes a row of
// each.

#include "core/containers/dynamic_array.h"
#include "physics/collision/oriented_box.h"

namespace Kovra
{
struct TriangleCache;

struct ContactManifold
{
    static constexpr u32 kMostPoints = 15;

    /// False when the manifold is full or has another normal. A point that is there already only deepens it.
    bool AddManifoldPoint(const Vector3 &bodyPosition, const Vector3 &point, const Vector3 &normal, f32 depth);

    u32 mCount = 0;
    /// How far along the normal the body's centre would have to be to touch nothing, from the world's origin.
    f32 mPlaneOffset = -1e30f;
    Vector3 mNormal; // towards the body, of unit length
    Vector3 mPoints[kMostPoints];
};

/// Adds the point to the first manifold that takes it, or to a new one. False when there is no memory.
bool AddContactToManifolds(DynamicArray<ContactManifold> &manifolds, const Vector3 &bodyPosition, const Vector3 &point,
                           const Vector3 &normal, f32 depth);

struct ContactPoint
{
    Vector3 mPoint;  // of the body
    Vector3 mNormal; // towards the body, of unit length
    f32 mDepth = 0;
};

/// Where edges of a box cross outer edges of the static world, which no triangle or corner shows. Returns their number;
/// what finds no more room is left out.
u32 FindEdgeContacts(const OrientedBox &box, const TriangleCache &cache, Span<ContactPoint> contacts);
}
