/*
 * Reads, writes and ray-tests meshes whose quads share one vertex array and are found through a
 * tree. The tree knows quads by index, so building it sorts the quads, flags and surfaces alike,
 * and they must stay in step from then on. Reading loads the arrays, checks the corners, and only
 * then takes the tree from the stream or builds it. A ray gets back a triangle number, from which
 * the quad, its surface and its normal follow.
 */
#include "physics/collision/collision_mesh.h"

#include "core/containers/resize_array.h"
#include "core/streams/maths_io.h"
#include "core/streams/record_fields.h"
#include "physics/collision/mesh_io.h"
#include "physics/collision/quad_ray.h"
#include "physics/collision/quantised_box_tree.h"

namespace Kovra
{
static constexpr u32 kOldest = 10;
static constexpr u32 kWithOldTree = 12; // beside the one that is being rebuilt
static constexpr u32 kWithTree = 13;

u16 GetCollisionQuadFlags(const CollisionMesh &mesh, u32 quad)
{
    return (mesh.mFlags.IsEmpty() ? mesh.mDefaultFlags : mesh.mFlags[quad]) |
           GetSurfaceFlags(GetCollisionQuadSurface(mesh, quad));
}

NameHash GetCollisionQuadSurface(const CollisionMesh &mesh, u32 quad)
{
    return mesh.mSurfaces.IsEmpty() ? mesh.mDefaultSurface : mesh.mSurfaces[quad];
}

// A quad with three corners gets its first again as the fourth, so its second triangle, 2, 3, 0,
// has no area.
static const Vector4 &GetCorner(const CollisionMesh &mesh, const CollisionMesh::Quad &quad, u32 corner)
{
    const u16 index = quad.mCorners[corner];
    return mesh.mVertices[index == CollisionMesh::Quad::kNoCorner ? quad.mCorners[0] : index];
}

// order[i] is the old index of the element that moves to i. The sorted copy replaces the array
// only when it is complete, so running out of memory leaves the array as it was. An empty array
// stands for a default and stays empty.
template <class T>
static bool Reorder(DynamicArray<T> &array, const DynamicArray<u32> &order)
{
    DynamicArray<T> sorted;
    if (array.IsEmpty())
    {
        return true;
    }
    if (!sorted.ReserveArray(order.GetCount()))
    {
        return false;
    }
    for (const u32 index : order)
    {
        sorted.AppendToArray(array[index]);
    }
    array = std::move(sorted);
    return true;
}

bool BuildCollisionMeshTree(CollisionMesh &mesh)
{
    const u32 count = mesh.mQuads.GetCount();
    DynamicArray<Bounds> boxes;
    DynamicArray<u32> order;
    if (!boxes.ReserveArray(count) || !ResizeArray(order, count))
    {
        return false;
    }
    for (const CollisionMesh::Quad &quad : mesh.mQuads)
    {
        Bounds box;
        for (u32 corner = 0; corner < 4; ++corner)
        {
            box.IncludePoint(GetCorner(mesh, quad, corner));
        }
        boxes.AppendToArray(box);
    }
    // The order is filled in by BuildWorldTree, so the sorting has to follow it. If a later array
    // can't be sorted, the earlier ones already are and no longer match it: after a failure the
    // mesh must be discarded, as ReadCollisionMesh does.
    return BuildWorldTree(mesh.mTree, {boxes.GetData(), count}, order.GetData()) && Reorder(mesh.mQuads, order) &&
           Reorder(mesh.mFlags, order) && Reorder(mesh.mSurfaces, order);
}

// Takes the fields in exactly the order in which WriteCollisionMesh puts them. On failure the mesh
// is left half filled, for the caller to clear.
static bool ReadBody(CollisionMesh &mesh, Stream &stream, u32 version)
{
    const u32 vertexCount = ReadStreamCount(stream, sizeof(Vector3));
    const u32 quadCount = ReadStreamCount(stream, sizeof(CollisionMesh::Quad));
    const bool hasFlags = ReadStreamU32(stream) != 0;
    const bool hasWords = ReadStreamU32(stream) != 0;
    const bool hasSurfaces = ReadStreamU32(stream) != 0;
    mesh.mDefaultFlags = ReadStreamU16(stream);
    ReadStreamU16(stream);
    mesh.mDefaultSurface = ReadStreamU32(stream);
    mesh.mBounds = ReadBounds(stream);
    for (u32 axis = 0; axis < 3; ++axis)
    {
        if (mesh.mBounds[axis].mMin == mesh.mBounds[axis].mMax)
        {
            // Gives a flat mesh some thickness, so that its box has a volume: 2 to 2 becomes 2 to
            // 2.001.
            mesh.mBounds[axis].mMax += 0.001f;
        }
    }
    ReadStreamU32(stream);
    ReadMeshVertices(mesh.mVertices, stream, vertexCount);
    ReadMeshArray(mesh.mQuads, stream, quadCount);
    if (hasFlags)
    {
        ReadMeshArray(mesh.mFlags, stream, quadCount);
    }
    // Two bytes for each quad that aren't kept, but must be passed over to reach the surfaces: 200
    // bytes for 100 quads.
    SkipStreamBytes(stream, hasWords ? 2 * quadCount : 0);
    if (hasSurfaces)
    {
        ReadMeshArray(mesh.mSurfaces, stream, quadCount);
    }
    ReadStreamU32(stream);
    SkipStreamBytes(stream, ReadStreamU32(stream) ? 4 * quadCount : 0);
    if (version == kWithOldTree)
    {
        // Read only to move the stream past it; a new tree is built below.
        QuantisedBoxTree unused;
        ReadRecord(stream, unused);
    }
    // Must come before the tree is built, because GetCorner looks up vertices by these corners
    // without a check of its own.
    if (stream.HasFailed() || !CheckMeshCorners(mesh.mQuads, vertexCount))
    {
        return false;
    }
    // Quads of the newest version were written in the order of their tree, so they need no
    // sorting. Versions 10 to 12 get a tree here, which reorders them.
    return version == kWithTree ? ReadWorldTreeNodes(mesh.mTree, stream, quadCount) : BuildCollisionMeshTree(mesh);
}

void ReadCollisionMesh(CollisionMesh &mesh, Stream &stream)
{
    mesh = CollisionMesh();
    const u32 version = ReadStreamU32(stream);
    // With an unknown version ReadBody isn't called, and the stream stays just behind the version
    // number.
    if (version >= kOldest && version <= kWithTree && !ReadBody(mesh, stream, version))
    {
        mesh = CollisionMesh();
        stream.Fail("a collision mesh is damaged");
    }
}

void WriteCollisionMesh(const CollisionMesh &mesh, Stream &stream)
{
    // Older versions are never written, so a mesh that was read from one is saved along with the
    // tree built for it.
    WriteStreamU32(stream, kWithTree);
    WriteStreamU32(stream, mesh.mVertices.GetCount());
    WriteStreamU32(stream, mesh.mQuads.GetCount());
    WriteStreamU32(stream, !mesh.mFlags.IsEmpty());
    WriteStreamU32(stream, 0);
    WriteStreamU32(stream, !mesh.mSurfaces.IsEmpty());
    WriteStreamU16(stream, mesh.mDefaultFlags);
    WriteStreamU16(stream, 0);
    WriteStreamU32(stream, mesh.mDefaultSurface);
    WriteBounds(stream, mesh.mBounds);
    WriteStreamU32(stream, 0);
    WriteMeshVertices(mesh.mVertices, stream);
    WriteMeshArray(mesh.mQuads, stream);
    WriteMeshArray(mesh.mFlags, stream);
    WriteMeshArray(mesh.mSurfaces, stream);
    // ReadBody ignores the first of these; the second, being 0, tells it that no block of four
    // bytes per quad follows.
    WriteStreamU32(stream, 0);
    WriteStreamU32(stream, 0);
    WriteWorldTreeNodes(mesh.mTree, stream);
}

bool RayTestCollisionMesh(const CollisionMesh &mesh, const RayQuery &query, RayHit &hit)
{
    const auto test = [&](const QuadRay &ray, u32 index, f32 limit, QuadRayHit &quadHit)
    {
        // The flags are looked up only for quads that the ray meets. An excluded quad reports a
        // miss.
        const CollisionMesh::Quad &quad = mesh.mQuads[index];
        return HitQuad(ray,
                       GetCorner(mesh, quad, 0),
                       GetCorner(mesh, quad, 1),
                       GetCorner(mesh, quad, 2),
                       GetCorner(mesh, quad, 3),
                       limit,
                       quadHit) &&
               !(GetCollisionQuadFlags(mesh, index) & query.mExcludeMask);
    };
    const u32 triangle = FindNearestTriangle(mesh.mTree, query.mStart, query.mDirection, hit.mDistance, test);
    if (triangle == RayHit::kNoTriangle)
    {
        return false;
    }
    const CollisionMesh::Quad &quad = mesh.mQuads[triangle / 2];
    // Triangle 7 is the second one of quad 3: first is 2, and the corners are 2, 3 and, through
    // the mask, 0.
    const u32 first = triangle & 1 ? 2 : 0;
    const Vector3 corner = GetCorner(mesh, quad, first);
    hit.mTriangle = triangle;
    hit.mSurface = GetCollisionQuadSurface(mesh, triangle / 2);
    hit.mSurfaceFlags = GetCollisionQuadFlags(mesh, triangle / 2);
    // Follows the winding of the corners, whichever side the ray comes from.
    hit.mNormal =
        Normalised(Cross3(GetCorner(mesh, quad, first + 1) - corner, GetCorner(mesh, quad, (first + 2) & 3) - corner));
    return true;
}
}
