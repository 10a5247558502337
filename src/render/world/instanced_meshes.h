#pragma once

// Small things that a level has thousands of: grass, stones, debris. All copies share a few meshes; each copy is a
// record that goes to the graphics card as it is. Copies of plants bend in the wind and when somebody walks through
// them.
//
//   instanced_meshes.h    the data, its readers and its writer; which copies the current view sees
//   instanced_drawing.h   the pass that draws them
//
// StartInstancedMeshes registers the readers, which fill the store on the loader thread while no world is drawn.

#include "core/containers/dynamic_array.h"
#include "physics/collision/instance_meshes.h"
#include "platform/graphics/graphics.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;
struct Resource;

/// Same layout as in data files and in the vertex buffer.
struct InstancedVertex
{
    Half mPosition[4]; // w: how far it bends, 0 at the foot to 1 at the tip
    Half mUv[4];
    Half mNormal[4];  // w: how bright it is, 1 as the light makes it
    Half mTangent[4]; // w: -1 where the picture is mirrored
};
static_assert(sizeof(InstancedVertex) == 32);

/// Same layout as in data files.
struct InstancedMesh
{
    static constexpr u32 kBends = 1;

    u32 mInstanceCount = 0;
    u32 mPartCount = 0;
    u32 mFirstPart = 0;
    u32 mFlags = 0;
    f32 mDrawDistance = 100;
    Vector3 mTip{0, -1, 0}; // from the foot, at rest
    f32 mMass = 1;
    f32 mDamping = 4;
    f32 mStiffness = 40;
    f32 mMostBend = 0.5f; // metres
};
static_assert(sizeof(InstancedMesh) == 48);

/// Part of a mesh that is drawn between two distances. Same layout as in data files.
struct InstancedPart
{
    static constexpr f32 kKeysPerMetre = 128;
    enum Flag : u32
    {
        TurnsToCamera = 1,
        IsTwoSided = 2,
    };

    NameHash mMaterial = 0;
    u32 mUnused1 = 0;
    u32 mIndexCount = 0;
    u32 mUnused2 = 0;
    i32 mBaseVertex = 0;
    u32 mUnused3 = 0;
    u32 mFirstIndex = 0;
    u32 mNearKey = 0; // distances x kKeysPerMetre
    u32 mFarKey = ~0u;
    u32 mFlags = 0;
};
static_assert(sizeof(InstancedPart) == 40);

/// Flags in an instance's mMeshAndFlags.
inline constexpr u32 kNoSunShadow = 1 << 24;
inline constexpr u32 kNoLampShadow = 1 << 25;

struct InstanceEntry
{
    u32 mKey; // its distance
    u32 mInstance;
};

/// Visible instances of a mesh, near ones first.
struct InstanceList
{
    InstanceEntry *mEntries = nullptr; // room for all of the mesh
    u32 mCount = 0;
};

struct InstancedMeshSet
{
    DynamicArray<MeshInstance> mInstances;
    DynamicArray<InstancedMesh> mMeshes;
    DynamicArray<InstancedPart> mParts;
    DynamicArray<InstanceMeshCollision> mCollisions; // of each mesh
    WorldTree mTree;                                 // its items are the instances

    DynamicArray<InstanceEntry> mEntries; // of all lists
    DynamicArray<InstanceList> mLists;    // of each mesh
    struct Bend
    {
        Vector3 mOffset, mVelocity;
    };
    DynamicArray<Bend> mBends; // of each instance
    u32 mVisibleCount = 0;

    DynamicArray<u8> mShadowLayers; // of each instance: a bit for each map into which it casts its shadow
    DynamicArray<InstanceEntry> mShadowEntries;
    DynamicArray<InstanceList> mShadowLists; // of the map that is drawn
};

/// Returns the level's meshes; empty without a level. The lists are those of the last culling.
const InstancedMeshSet &GetInstancedMeshes();

struct InstancedGeometry
{
    Ref<GraphicsBuffer> mVertices;
    Ref<GraphicsBuffer> mIndices;
    Ref<GraphicsBuffer> mInstances; // 60 bytes each, filled for each frame
    Ref<GraphicsBuffer> mShadowInstances;
    u32 mIndexCount = 0;
    u32 mCapacity = 0; // of instances
};
const InstancedGeometry &GetInstancedGeometry();

/// Adds something that walks through plants in this frame. Main thread.
void AddMeshPusher(const Vector3 &centre, f32 radius, f32 strength);
/// Returns the wind's force at a position. Set by its owner; null: no wind. Any thread.
extern Vector3 (*gGetWindAt)(const Vector3 &place);

/// Update task. The job goes on until FinishInstanceCulling.
void KickInstanceCulling();
void WaitForInstanceCulling();
void FinishInstanceCulling();

/// Returns the masks of all instances: a bit for each shadow map. Main thread.
Span<u8> GetInstanceShadowLayers();
/// Fills the masks: getLayers(box) returns a bit for each shadow map that the box reaches. excluded: kNoSunShadow or
/// kNoLampShadow.
template <class GetLayers>
void MarkInstanceShadows(u32 excluded, GetLayers &&getLayers)
{
    const InstancedMeshSet &set = GetInstancedMeshes();
    const Span<u8> marked = GetInstanceShadowLayers();
    for (u32 index = 0; index < set.mTree.mNodeCount; ++index)
    {
        const WorldTreeNode &node = set.mTree.mNodes[index];
        for (u32 child = 0; child < 4; ++child)
        {
            const u32 count = node.mChildren[child] & 255; // 0: another node
            const u8 layers = count ? static_cast<u8>(getLayers(node.GetChildBounds(child))) : u8(0);
            for (u32 i = 0, first = node.mChildren[child] >> 8; i < count; ++i)
            {
                const bool isOut = set.mInstances[first + i].mMeshAndFlags & excluded;
                marked.mData[first + i] = isOut ? u8(0) : layers;
            }
        }
    }
}
/// Fills the shadow lists with instances that have one of these bits and are near enough to be drawn. Returns false if
/// there are none.
bool ListInstanceShadows(u8 layers);

struct InstancedModel
{
    Span<const InstancedVertex> mVertices;
    Span<const u16> mIndices;
    Span<const InstancedPart> mParts; // vertices and indices count from the model's own
    InstancedMesh mMesh;              // counts are filled in
};

/// Writes both chunks. The instances refer to their models by index, in any order. Returns false if out of memory.
[[nodiscard]] bool WriteInstancedMeshes(Stream &file, Span<const InstancedModel> models,
                                        Span<const MeshInstance> instances);
bool ReadInstanceGeometry(const Resource &resource, Stream &stream);
bool ReadInstanceChunk(const ChunkHeader &header, Stream &stream);

/// Makes an instance from its position, rotation and scale, and light.
MeshInstance MakeMeshInstance(u32 model, const Vector3 &position, const Matrix3 &turnAndScale,
                              const struct AmbientLight &light);

void StartInstancedMeshes();
/// Call it when a level is unloaded.
void UnloadInstancedMeshes();
void ShutdownInstancedMeshes();
}
