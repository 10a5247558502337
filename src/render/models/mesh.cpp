#include "render/models/mesh.h"

#include "animation/pose.h"
#include "core/console/print.h"
#include "core/containers/resize_array.h"
#include "core/maths/matrix.h"
#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "resources/stores/load_set_store.h"
#include "resources/stores/resource_chunks.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr u32 kResourceType = 15;
static constexpr u32 kVersion = 4;
static constexpr u32 kIsFarLevel = 1; // flag of the resource

static LoadSetStore<MeshRecord> sMeshes;

MeshRecord *FindMesh(u32 id)
{
    return sMeshes.FindStoreEntry(id);
}

u32 ListMeshMaterials(const MeshRecord &mesh, Span<NameHash> outMaterials)
{
    u32 count = 0;
    for (const MeshGroup &group : mesh.mGroups)
    {
        for (const NameHash material : {group.mMaterial, group.mSecondMaterial})
        {
            if (material != 0 && count < outMaterials.mCount)
            {
                outMaterials[count++] = material;
            }
        }
    }
    return count;
}

template <class T>
static bool ReadElements(Stream &stream, DynamicArray<T> &array, u32 stored)
{
    const u32 count = CheckStreamCount(stream, stored, sizeof(T));
    return ResizeArray(array, count) && ReadStreamBytes(stream, count * sizeof(T), array.GetData());
}

/// Checks what draws and decals rely on. Returns the first fault, or null.
static const char *FindMeshFault(const MeshRecord &mesh, const DynamicArray<ModelVertex> &vertices)
{
    u64 indices = 0;
    for (const MeshGroup &group : mesh.mGroups)
    {
        indices += group.mIndexCount;
    }
    if (indices > mesh.mIndices.GetCount())
    {
        return "its groups have more indices than there are";
    }
    const auto hasNoBone = [](const ModelVertex &vertex)
    { return std::any_of(vertex.mBones, vertex.mBones + 4, [](u8 bone) { return bone >= kMaxBones; }); };
    if (std::any_of(vertices.begin(), vertices.end(), hasNoBone))
    {
        return "a vertex follows a bone that no model can have";
    }
    const u32 count = vertices.GetCount();
    const auto isOutside = [count](u16 index) { return index >= count; };
    return std::any_of(mesh.mIndices.begin(), mesh.mIndices.end(), isOutside) ? "an index leads to no vertex" : nullptr;
}

static bool ReadGeometry(Stream &stream, MeshRecord &mesh, DynamicArray<ModelVertex> &vertices)
{
    const u32 groups = ReadStreamU32(stream);
    const u32 vertexCount = ReadStreamU32(stream);
    const u32 indices = ReadStreamU32(stream);
    ReadStreamU32(stream);
    const u32 extras = ReadStreamU32(stream);
    if (groups == 0)
    {
        return !stream.HasFailed();
    }
    if (!ReadElements(stream, mesh.mGroups, groups) || !ReadElements(stream, vertices, vertexCount) ||
        !ReadElements(stream, mesh.mIndices, indices))
    {
        return false;
    }
    for (u32 i = 0; i < extras && !stream.HasFailed(); ++i)
    {
        SkipStreamBytes(stream, ReadStreamCount(stream, 4) * 4);
    }
    return !stream.HasFailed();
}

static bool KeepForDecals(const DynamicArray<ModelVertex> &vertices, DynamicArray<SkinVertex> &outVertices)
{
    if (!ResizeArray(outVertices, vertices.GetCount()))
    {
        return false;
    }
    for (u32 i = 0; i < vertices.GetCount(); ++i)
    {
        const ModelVertex &from = vertices[i];
        SkinVertex &to = outVertices[i];
        std::copy_n(from.mPosition, 3, to.mPosition);
        std::copy_n(from.mTangent, 3, to.mTangent);
        std::copy_n(from.mBinormal, 3, to.mBinormal);
        std::copy_n(from.mNormal, 3, to.mNormal);
        std::copy_n(from.mWeights, 4, to.mWeights);
        std::copy_n(from.mBones, 4, to.mBones);
    }
    return true;
}

bool ReadMeshBlock(const Resource &resource, Stream &stream)
{
    const u32 id = HashName(resource.mName);
    if (resource.mVersion != kVersion)
    {
        return false;
    }
    if (sMeshes.ShareStoreEntry(id))
    {
        SkipStreamBytes(stream, stream.GetReadableBytes());
        return true;
    }
    MeshRecord *mesh = new MeshRecord;
    DynamicArray<ModelVertex> vertices;
    const bool isFarLevel = resource.mFlags & kIsFarLevel;
    const char *fault = !ReadGeometry(stream, *mesh, vertices)                     ? "it is cut off"
                        : !isFarLevel && !KeepForDecals(vertices, mesh->mVertices) ? "no memory"
                                                                                   : FindMeshFault(*mesh, vertices);
    if (fault)
    {
        ConsolePrint(u"The mesh %s is refused: %s", resource.mName, fault);
        delete mesh;
        return false;
    }
    mesh->mVertexBuffer = GraphicsDevice::CreateBuffer(
        vertices.GetCount() * sizeof(ModelVertex), kBindVertex, BufferUsage::Immutable, vertices.GetData());
    mesh->mIndexBuffer = GraphicsDevice::CreateBuffer(
        mesh->mIndices.GetCount() * sizeof(u16), kBindIndex, BufferUsage::Immutable, mesh->mIndices.GetData());
    if (isFarLevel)
    {
        mesh->mIndices.ClearBuffer();
    }
    return sMeshes.InsertStoreEntry(id, mesh) != nullptr;
}

void WriteMeshBlock(Stream &stream, const char *name, Span<const ModelVertex> vertices, Span<const u16> indices,
                    Span<const MeshGroup> groups, bool isFarLevel)
{
    const u32 body = BeginResource(stream,
                                   {.mKind = ResourceKind::World,
                                    .mType = kResourceType,
                                    .mName = name,
                                    .mFlags = isFarLevel ? kIsFarLevel : 0,
                                    .mVersion = kVersion});
    for (const u32 word : {groups.mCount, vertices.mCount, indices.mCount, 0u, 0u})
    {
        WriteStreamU32(stream, word);
    }
    if (groups.mCount != 0)
    {
        WriteStreamBytes(stream, groups.mCount * sizeof(MeshGroup), groups.mData);
        WriteStreamBytes(stream, vertices.mCount * sizeof(ModelVertex), vertices.mData);
        WriteStreamBytes(stream, indices.mCount * sizeof(u16), indices.mData);
    }
    EndResource(stream, body);
}

namespace
{
struct PictureAxes
{
    Vector3 mU, mV;
};
}

/// Adds to each vertex which way its pictures grow on the triangles around it.
static void AddPictureAxes(const MeshDesc &mesh, DynamicArray<PictureAxes> &axes)
{
    for (u32 i = 0; i + 2 < mesh.mIndices.mCount; i += 3)
    {
        const MeshVertex &a = mesh.mVertices[mesh.mIndices[i]];
        const MeshVertex &b = mesh.mVertices[mesh.mIndices[i + 1]];
        const MeshVertex &c = mesh.mVertices[mesh.mIndices[i + 2]];
        const Vector3 side1 = b.mPosition - a.mPosition, side2 = c.mPosition - a.mPosition;
        const Vector2 uv1 = b.mUv - a.mUv, uv2 = c.mUv - a.mUv;
        const f32 area = uv1.x * uv2.y - uv2.x * uv1.y;
        if (std::abs(area) < 1e-12f)
        {
            continue;
        }
        const f32 sign = area < 0 ? -1.0f : 1.0f;
        const Vector3 u = sign * (side1 * uv2.y - side2 * uv1.y);
        const Vector3 v = sign * (side2 * uv1.x - side1 * uv2.x);
        for (u32 corner = 0; corner < 3; ++corner)
        {
            PictureAxes &sum = axes[mesh.mIndices[i + corner]];
            sum.mU += u;
            sum.mV += v;
        }
    }
}

/// Returns tangents at right angles to the normal: the vertex's own, or those that were found.
static PictureAxes MakeTangents(const MeshVertex &vertex, const PictureAxes &found)
{
    const Vector3 &normal = vertex.mNormal;
    const bool isGiven = Dot3(vertex.mTangent, vertex.mTangent) > 0;
    PictureAxes axes = isGiven ? PictureAxes{vertex.mTangent, vertex.mBinormal} : found;
    axes.mU = axes.mU - normal * Dot3(normal, axes.mU);
    if (NormaliseVector3(axes.mU) < 1e-12f)
    {
        axes.mU = BasisFromAxis(normal).GetRight();
    }
    const Vector3 across = Cross3(normal, axes.mU);
    axes.mV = Dot3(across, axes.mV) < 0 ? -across : across;
    return axes;
}

static void PackDirection(Half (&out)[4], const Vector3 &v, f32 w)
{
    const f32 values[4] = {v.x, v.y, v.z, w};
    std::transform(values, values + 4, out, FloatToHalf);
}

/// Packs the weights so that their bytes add up to 255. Otherwise the vertex would drift off its bones.
static void PackWeights(ModelVertex &out, const MeshVertex &vertex)
{
    f32 sum = 0;
    for (const f32 weight : vertex.mWeights)
    {
        sum += std::max(weight, 0.0f);
    }
    i32 rest = 255;
    u32 strongest = 0;
    for (u32 i = 0; i < 4; ++i)
    {
        const f32 share = sum > 0 ? std::max(vertex.mWeights[i], 0.0f) / sum : i == 0;
        out.mWeights[i] = static_cast<u8>(std::lround(share * 255));
        out.mBones[i] = out.mWeights[i] ? vertex.mBones[i] : 0;
        rest -= out.mWeights[i];
        strongest = out.mWeights[i] > out.mWeights[strongest] ? i : strongest;
    }
    out.mWeights[strongest] = static_cast<u8>(out.mWeights[strongest] + rest);
}

bool PackMeshVertices(const MeshDesc &mesh, DynamicArray<ModelVertex> &outVertices)
{
    const u32 count = mesh.mVertices.mCount;
    const auto isOutside = [count](u16 index) { return index >= count; };
    DynamicArray<PictureAxes> axes;
    if (count > 65536 || std::any_of(mesh.mIndices.begin(), mesh.mIndices.end(), isOutside) ||
        !ResizeArray(axes, count) || !outVertices.ReserveArray(outVertices.GetCount() + count))
    {
        return false;
    }
    AddPictureAxes(mesh, axes);
    for (u32 i = 0; i < count; ++i)
    {
        const MeshVertex &vertex = mesh.mVertices[i];
        const PictureAxes tangents = MakeTangents(vertex, axes[i]);
        ModelVertex packed = {};
        PackDirection(packed.mPosition, vertex.mPosition, 1);
        PackDirection(packed.mTangent, tangents.mU, 0);
        PackDirection(packed.mBinormal, tangents.mV, 0);
        PackDirection(packed.mNormal, vertex.mNormal, vertex.mOpacity);
        PackDirection(packed.mUv, {vertex.mUv.x, vertex.mUv.y, vertex.mSecondUv.x}, vertex.mSecondUv.y);
        PackWeights(packed, vertex);
        outVertices.AppendToArray(packed);
    }
    return true;
}

void StartMeshes()
{
    SetResourceReader(ResourceKind::World, kResourceType, ReadMeshBlock);
}

void ClearMeshes()
{
    sMeshes.ClearStore();
}
}
