#pragma once

// The triangles of a moving object, in its own space: a vehicle, a door, a bone's armour.

#include "core/containers/dynamic_array.h"
#include "physics/collision/ray_query.h"
#include "physics/collision/world_tree.h"

namespace Kovra
{
struct CollisionMesh
{
    /// Corners 0, 1, 2 and 2, 3, 0. As in data files.
    struct Quad
    {
        static constexpr u16 kNoCorner = 0xffff;
        u16 mCorners[4]; // the last one may be kNoCorner
    };

    DynamicArray<Quad> mQuads;
    DynamicArray<Vector4> mVertices;
    DynamicArray<u16> mFlags;         // SurfaceFlag of each quad, or empty: then all have mDefaultFlags
    DynamicArray<NameHash> mSurfaces; // likewise
    u16 mDefaultFlags = 0;
    NameHash mDefaultSurface = 0;
    Bounds mBounds;
    WorldTree mTree;
};
static_assert(sizeof(CollisionMesh::Quad) == 8);

/// Builds the tree and sorts the quads into its order. Returns false if out of memory.
[[nodiscard]] bool BuildCollisionMeshTree(CollisionMesh &mesh);

/// An unknown version leaves the mesh empty, which is no failure. Invalid data fails the stream and leaves the mesh
/// empty.
void ReadCollisionMesh(CollisionMesh &mesh, Stream &stream);
void WriteCollisionMesh(const CollisionMesh &mesh, Stream &stream);

/// Returns the flags of the quad and its material.
u16 GetCollisionQuadFlags(const CollisionMesh &mesh, u32 quad);
NameHash GetCollisionQuadSurface(const CollisionMesh &mesh, u32 quad);

/// Finds the nearest hit that is nearer than the one in `hit`, from any side. The query and the normal are in the
/// mesh's space. The caller fills in the object that was hit.
bool RayTestCollisionMesh(const CollisionMesh &mesh, const RayQuery &query, RayHit &hit);
}
