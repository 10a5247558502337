#pragma once

// Ray tests against rocks, plants and debris that a level places many times. The code that loads them registers them
// with SetPlacedMeshes, and removes them there before it frees them.

#include "core/containers/dynamic_array.h"
#include "core/maths/half.h"
#include "physics/collision/ray_query.h"
#include "physics/collision/world_tree.h"

namespace Kovra
{
/// One placed copy, as in data files and for the GPU.
struct MeshInstance
{
    static constexpr u32 kMeshMask = 0xffffff;

    Vector3 mPosition;
    Half mRows[3][4]; // turn and scale of column vectors; the last number of each row is how far it bends
    Half mLighting[3][4];
    u32 mMeshAndFlags;

    u32 GetMesh() const { return mMeshAndFlags & kMeshMask; }
    Matrix3 GetMatrix() const;
};
static_assert(sizeof(MeshInstance) == 64);

/// The triangles of one mesh, in its own space.
struct InstanceMeshCollision
{
    /// Corners 0, 1, 2 and 2, 3, 0. As in data files.
    struct Quad
    {
        static constexpr u16 kNoCorner = 0xffff;
        u16 mCorners[4]; // the last one may be kNoCorner
        NameHash mSurface;
    };

    DynamicArray<Quad> mQuads;
    DynamicArray<u16> mFlags; // SurfaceFlag of each quad
    DynamicArray<Vector4> mVertices;
    WorldTree mTree;
};
static_assert(sizeof(InstanceMeshCollision::Quad) == 12);

/// Returns false, and leaves the mesh empty, for invalid data.
bool ReadMeshCollision(InstanceMeshCollision &mesh, Stream &stream);
void WriteMeshCollision(const InstanceMeshCollision &mesh, Stream &stream);

struct PlacedMeshes
{
    const WorldTree *mTree = nullptr; // over mInstances
    Span<const MeshInstance> mInstances;
    Span<const InstanceMeshCollision> mMeshes; // an instance of a mesh beyond them is never hit
};

/// Main thread, while no query runs. A default value removes them.
void SetPlacedMeshes(const PlacedMeshes &placed);

/// Calls visit(argument, corners, surface) for the triangles of placed meshes in and around the box, in world space.
using InstanceTriangleVisit = void (*)(void *argument, const Vector3 (&corners)[3], NameHash surface);
void VisitInstanceTriangles(const Bounds &box, InstanceTriangleVisit visit, void *argument);

/// Finds the nearest hit that is nearer than the one in `hit`. mPlacedMesh is the instance, and mTriangle one of its
/// mesh.
bool RayTestInstanceMeshes(const RayQuery &query, RayHit &hit);
}
