#pragma once

// The triangles of a thing that moves, in its own space: a vehicle, a door, a bone's armour.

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

/// Brings the quads into the order that rays want. False when there is no memory.
[[nodiscard]] bool BuildCollisionMeshTree(CollisionMesh &mesh);

/// An unknown version leaves the mesh empty and is no failure. Data that would lead a query astray is one: the stream
/// fails, and the mesh is empty.
void ReadCollisionMesh(CollisionMesh &mesh, Stream &stream);
void WriteCollisionMesh(const CollisionMesh &mesh, Stream &stream);

/// The quad's flags and its material's.
u16 GetCollisionQuadFlags(const CollisionMesh &mesh, u32 quad);
NameHash GetCollisionQuadSurface(const CollisionMesh &mesh, u32 quad);

/// The nearest hit that is nearer than the one in `hit`, from any side. The query and the normal are in the mesh's
/// space; what was hit is for the caller to enter.
bool RayTestCollisionMesh(const CollisionMesh &mesh, const RayQuery &query, RayHit &hit);
}
