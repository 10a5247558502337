#include "physics/collision/instance_meshes.h"

#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "physics/collision/quad_ray.h"

namespace Kovra
{
static PlacedMeshes sPlaced;

Matrix3 MeshInstance::GetMatrix() const
{
    Matrix3 matrix;
    for (u32 i = 0; i < 9; ++i)
    {
        matrix.m[i / 3][i % 3] = HalfToFloat(mRows[i / 3][i % 3]);
    }
    return matrix;
}

template <class T>
static void ReadArray(DynamicArray<T> &array, Stream &stream, u32 count)
{
    if (!array.ReserveArray(count))
    {
        return stream.Fail("no memory for the triangles of a mesh");
    }
    for (u32 i = 0; i < count; ++i)
    {
        array.AppendToArray(ReadStreamValue<T>(stream));
    }
}

static bool ReadBody(InstanceMeshCollision &mesh, Stream &stream)
{
    using Quad = InstanceMeshCollision::Quad;
    const u32 quadCount = ReadStreamCount(stream, sizeof(Quad) + sizeof(u16));
    const u32 vertexCount = ReadStreamCount(stream, sizeof(Vector3));
    ReadArray(mesh.mFlags, stream, quadCount);
    ReadArray(mesh.mQuads, stream, quadCount);
    if (!mesh.mVertices.ReserveArray(vertexCount))
    {
        return false;
    }
    for (u32 i = 0; i < vertexCount; ++i)
    {
        const Vector3 vertex = ReadVector3(stream);
        mesh.mVertices.AppendToArray({vertex.x, vertex.y, vertex.z, 0});
    }
    for (const Quad &quad : mesh.mQuads)
    {
        for (u32 corner = 0; corner < 4; ++corner)
        {
            if (quad.mCorners[corner] >= vertexCount && (corner < 3 || quad.mCorners[corner] != Quad::kNoCorner))
            {
                return false;
            }
        }
    }
    return ReadWorldTreeNodes(mesh.mTree, stream, quadCount) && !stream.HasFailed();
}

bool ReadMeshCollision(InstanceMeshCollision &mesh, Stream &stream)
{
    mesh = InstanceMeshCollision();
    if (!ReadBody(mesh, stream))
    {
        mesh = InstanceMeshCollision();
        stream.Fail("the triangles of a mesh are damaged");
        return false;
    }
    return true;
}

void WriteMeshCollision(const InstanceMeshCollision &mesh, Stream &stream)
{
    WriteStreamU32(stream, mesh.mQuads.GetCount());
    WriteStreamU32(stream, mesh.mVertices.GetCount());
    WriteStreamBytes(stream, mesh.mFlags.GetCount() * u32(sizeof(u16)), mesh.mFlags.GetData());
    WriteStreamBytes(stream, mesh.mQuads.GetCount() * u32(sizeof(InstanceMeshCollision::Quad)), mesh.mQuads.GetData());
    for (const Vector4 &vertex : mesh.mVertices)
    {
        WriteStreamVector3(stream, vertex);
    }
    WriteWorldTreeNodes(mesh.mTree, stream);
}

void SetPlacedMeshes(const PlacedMeshes &placed)
{
    sPlaced = placed;
}

static const Vector4 &GetCorner(const InstanceMeshCollision &mesh, u32 quad, u32 corner)
{
    const u16(&corners)[4] = mesh.mQuads[quad].mCorners;
    return mesh.mVertices[corners[corner] == InstanceMeshCollision::Quad::kNoCorner ? corners[0] : corners[corner]];
}

namespace
{
/// From the world into the space of an instance, which may be scaled and, as its numbers are coarse, a little skewed.
struct InstanceSpace
{
    explicit InstanceSpace(const MeshInstance &instance) : mPosition(instance.mPosition)
    {
        const Matrix3 matrix = instance.GetMatrix();
        const Vector3 x = matrix.GetAxis(0), y = matrix.GetAxis(1), z = matrix.GetAxis(2);
        const f32 scale = 1 / Dot3(x, Cross3(y, z));
        mInverse = MatrixFromAxes(Cross3(y, z) * scale, Cross3(z, x) * scale, Cross3(x, y) * scale);
    }

    Vector3 mPosition;
    Matrix3 mInverse; // with ToLocal; with ToWorld it turns normals from the instance's space
};
}

static bool RayTestInstance(const RayQuery &query, const MeshInstance &instance, RayHit &hit)
{
    if (instance.GetMesh() >= sPlaced.mMeshes.mCount)
    {
        return false;
    }
    const InstanceMeshCollision &mesh = sPlaced.mMeshes[instance.GetMesh()];
    const InstanceSpace space(instance);
    const auto test = [&](const QuadRay &ray, u32 index, f32 limit, QuadRayHit &quadHit)
    {
        return HitQuad(ray,
                       GetCorner(mesh, index, 0),
                       GetCorner(mesh, index, 1),
                       GetCorner(mesh, index, 2),
                       GetCorner(mesh, index, 3),
                       limit,
                       quadHit) &&
               quadHit.Filter(query, mesh.mFlags[index]);
    };
    const u32 triangle = FindNearestTriangle(mesh.mTree,
                                             ToLocal(space.mInverse, query.mStart - space.mPosition),
                                             ToLocal(space.mInverse, query.mDirection),
                                             hit.mDistance,
                                             test);
    if (triangle == RayHit::kNoTriangle)
    {
        return false;
    }
    const u32 quad = triangle / 2, first = triangle & 1 ? 2 : 0;
    const Vector3 corner = GetCorner(mesh, quad, first);
    const Vector3 normal =
        Cross3(GetCorner(mesh, quad, first + 1) - corner, GetCorner(mesh, quad, (first + 2) & 3) - corner);
    hit.mHitWorld = true;
    hit.mTriangle = triangle;
    hit.mSurface = mesh.mQuads[quad].mSurface;
    hit.mSurfaceFlags = mesh.mFlags[quad];
    hit.mNormal = Normalised(ToWorld(space.mInverse, normal));
    if (hit.mSurfaceFlags & SurfaceDoubleSided && Dot3(hit.mNormal, query.mDirection) > 0)
    {
        hit.mNormal = -hit.mNormal;
    }
    return true;
}

bool RayTestInstanceMeshes(const RayQuery &query, RayHit &hit)
{
    if (!sPlaced.mTree)
    {
        return false;
    }
    bool isHit = false;
    const auto test = [&](u32 index) { isHit |= RayTestInstance(query, sPlaced.mInstances[index], hit); };
    RayWalkWorldTree(*sPlaced.mTree, RaySetup4(query.mStart, query.mDirection), hit.mDistance, test);
    return isHit;
}
}
