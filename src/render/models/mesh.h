#pragma once

// The geometry of models: vertices that follow up to four bones each, and groups of triangles with a material. A model
// and each of its levels of detail have a mesh of the same name.
//
// To make data, fill a MeshDesc; model_resource.h writes it with the model.

#include "core/containers/dynamic_array.h"
#include "core/maths/half.h"
#include "core/maths/vector.h"
#include "platform/graphics/graphics.h"

namespace Kovra
{
class Stream;
struct MaterialRecord;
struct Resource;

/// Same layout as in data files and in the vertex buffers.
struct ModelVertex
{
    Half mPosition[4];
    Half mTangent[4];  // direction in which u grows
    Half mBinormal[4]; // direction in which v grows
    Half mNormal[4];   // w: the first material's share of two, or opacity
    Half mUv[4];       // of the first and of the second material
    u8 mWeights[4];    // of 255
    u8 mUnused[4];
    u8 mBones[4];
};
static_assert(sizeof(ModelVertex) == 52);

/// The part of a vertex that decals need.
struct SkinVertex
{
    Half mPosition[3];
    Half mTangent[3];
    Half mBinormal[3];
    Half mNormal[3];
    u8 mWeights[4];
    u8 mBones[4];
};
static_assert(sizeof(SkinVertex) == 32);

/// Same layout as in data files. The groups follow each other in the indices.
struct MeshGroup
{
    NameHash mMaterial = 0;       // 0: the default one
    NameHash mSecondMaterial = 0; // blended with the first; 0: none
    u32 mIndexCount = 0;
    i32 mVisibilitySlot = 0; // instances show and hide groups by it: see ModelInstance::SetGroupShown
    u32 mUnused[2] = {};
};
static_assert(sizeof(MeshGroup) == 24);

struct MeshRecord
{
    Ref<GraphicsBuffer> mIndexBuffer; // null without a device
    Ref<GraphicsBuffer> mVertexBuffer;
    // Copies for decals, which only the finest level has; others keep none.
    DynamicArray<SkinVertex> mVertices;
    DynamicArray<u16> mIndices;
    DynamicArray<MeshGroup> mGroups;
};

/// A vertex of new data, in model space in the bind pose.
struct MeshVertex
{
    Vector3 mPosition;
    Vector3 mNormal;  // out of the solid
    Vector3 mTangent; // direction in which u grows; zero: computed from the triangles
    Vector3 mBinormal;
    Vector2 mUv;
    Vector2 mSecondUv;
    f32 mOpacity = 1; // or the first material's share of two
    u8 mBones[4] = {};
    f32 mWeights[4] = {1, 0, 0, 0}; // of any sum
};

/// Triangles run counter-clockwise where they are seen from. At most 65,536 vertices.
struct MeshDesc
{
    Span<const MeshVertex> mVertices;
    Span<const u16> mIndices;
    Span<const MeshGroup> mGroups; // their counts add up to all indices
};

/// Returns null if there is none. Any thread.
MeshRecord *FindMesh(u32 id);

/// The non-zero materials of the groups, the first then the second of each. Returns how many were written.
u32 ListMeshMaterials(const MeshRecord &mesh, Span<NameHash> outMaterials);

bool ReadMeshBlock(const Resource &resource, Stream &stream);
void WriteMeshBlock(Stream &stream, const char *name, Span<const ModelVertex> vertices, Span<const u16> indices,
                    Span<const MeshGroup> groups, bool isFarLevel = false);

/// Packs the vertices and computes missing tangents. Returns false if out of memory, and for invalid indices.
[[nodiscard]] bool PackMeshVertices(const MeshDesc &mesh, DynamicArray<ModelVertex> &outVertices);

/// Start-up: registers the reader.
void StartMeshes();
/// Shut-down, while there is still a device.
void ClearMeshes();
}
