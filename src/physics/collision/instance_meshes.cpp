#include "physics/collision/instance_meshes.h"

#include "physics/collision/mesh_io.h"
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

static bool ReadBody(InstanceMeshCollision &mesh, Stream &stream)
{
    const u32 quadCount = ReadStreamCount(stream, sizeof(InstanceMeshCollision::Quad) + sizeof(u16));
    const u32 vertexCount = ReadStreamCount(stream, sizeof(Vector3));
    ReadMeshArray(mesh.mFlags, stream, quadCount);
    ReadMeshArray(mesh.mQuads, stream, quadCount);
    ReadMeshVertices(mesh.mVertices, stream, vertexCount);
    return ReadWorldTreeNodes(mesh.mTree, stream, quadCount) && !stream.HasFailed() &&
           CheckMeshCorners(mesh.mQuads, vertexCount);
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
    WriteMeshArray(mesh.mFlags, stream);
    WriteMeshArray(mesh.mQuads, stream);
    WriteMeshVertices(mesh.mVertices, stream);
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
/// Transforms from the world into the space of an instance. An instance may be scaled, and a little skewed because its
/// numbers are coarse.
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

void VisitInstanceTriangles(const Bounds &box, InstanceTriangleVisit visit, void *argument)
{
    const auto visitInstance = [&](u32 place)
    {
        const MeshInstance &instance = sPlaced.mInstances[place];
        const u32 number = instance.GetMesh();
        const u32 quads = number < sPlaced.mMeshes.mCount ? sPlaced.mMeshes[number].mQuads.GetCount() : 0;
        const Matrix3 matrix = instance.GetMatrix();
        const bool isMirrored = Dot3(matrix.GetAxis(0), Cross3(matrix.GetAxis(1), matrix.GetAxis(2))) < 0;
        for (u32 triangle = 0; triangle < 2 * quads; ++triangle)
        {
            const InstanceMeshCollision &mesh = sPlaced.mMeshes[number];
            const InstanceMeshCollision::Quad &quad = mesh.mQuads[triangle / 2];
            if (triangle % 2 == 1 && quad.mCorners[3] == InstanceMeshCollision::Quad::kNoCorner)
            {
                continue;
            }
            Vector3 corners[3];
            for (u32 i = 0; i < 3; ++i)
            {
                const Vector4 &corner = GetCorner(mesh, triangle / 2, ((triangle & 1) * 2 + i) % 4);
                corners[isMirrored ? 2 - i : i] = instance.mPosition + ToWorld(matrix, {corner.x, corner.y, corner.z});
            }
            visit(argument, corners, quad.mSurface);
        }
    };
    if (sPlaced.mTree)
    {
        BoxWalkWorldTree(*sPlaced.mTree, box, visitInstance);
    }
}

static bool RayTestInstance(const RayQuery &query, u32 place, RayHit &hit)
{
    const MeshInstance &instance = sPlaced.mInstances[place];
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
    hit.mPlacedMesh = place;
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
    const auto test = [&](u32 index) { isHit |= RayTestInstance(query, index, hit); };
    RayWalkWorldTree(*sPlaced.mTree, RaySetup4(query.mStart, query.mDirection), hit.mDistance, test);
    return isHit;
}
}
