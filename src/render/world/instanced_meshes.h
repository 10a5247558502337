#pragma once

// Small things that a level has thousands of: grass, stones, debris. All copies share a few meshes; each copy is a
// record that goes to the graphics card as it is. Copies of plants bend before the wind and before whoever walks
// through them.
//
//   instanced_meshes.h    the data, its readers and its writer; which copies the current view sees
//   instanced_drawing.h   the pass that draws them
//
// StartInstancedMeshes enters the readers, which fill the store on the loader thread while no world is drawn.

#include "core/containers/dynamic_array.h"
#include "physics/collision/instance_meshes.h"
#include "platform/graphics/graphics.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;
struct Resource;

/// As in data files and in the vertex buffer.
struct InstancedVertex
{
    Half mPosition[4]; // w: how far it bends, 0 at the foot to 1 at the tip
    Half mUv[4];
    Half mNormal[4];  // w: how bright it is, 1 as the light makes it
    Half mTangent[4]; // w: -1 where the picture is mirrored
};
static_assert(sizeof(InstancedVertex) == 32);

/// As in data files.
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

/// What is drawn of a mesh between two distances. As in data files.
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

/// Of an instance's mMeshAndFlags.
inline constexpr u32 kNoSunShadow = 1 << 24;
inline constexpr u32 kNoLampShadow = 1 << 25;

struct InstanceEntry
{
    u32 mKey; // its distance
    u32 mInstance;
};

/// What the view sees of a mesh, near copies first.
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

    DynamicArray<u8> mShadowLayers; // of each instance: a bit for each map into which it throws its shadow
    DynamicArray<InstanceEntry> mShadowEntries;
    DynamicArray<InstanceList> mShadowLists; // of the map that is drawn
};

/// The level's; empty without one. Its lists are those of the last culling.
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

/// Something that walks through plants, for this frame. Main thread.
void AddMeshPusher(const Vector3 &centre, f32 radius, f32 strength);
/// The wind's force at a place. Entered by its owner; null: it is still. Any thread.
extern Vector3 (*gGetWindAt)(const Vector3 &place);

/// An update task. The job goes on until FinishInstanceCulling.
void KickInstanceCulling();
void WaitForInstanceCulling();
void FinishInstanceCulling();

/// Of each instance. Main thread.
Span<u8> GetInstanceShadowLayers();
/// Fills them: getLayers(box) has a bit for each shadow map that the box reaches. excluded: kNoSunShadow or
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
/// Fills the shadow lists with those that have one of these bits and are near enough to be drawn. False: none.
bool ListInstanceShadows(u8 layers);

struct InstancedModel
{
    Span<const InstancedVertex> mVertices;
    Span<const u16> mIndices;
    Span<const InstancedPart> mParts; // vertices and indices count from the model's own
    InstancedMesh mMesh;              // counts are filled in
};

/// Both chunks. The instances name their models by number, in any order. False without memory.
[[nodiscard]] bool WriteInstancedMeshes(Stream &file, Span<const InstancedModel> models,
                                        Span<const MeshInstance> instances);
bool ReadInstanceGeometry(const Resource &resource, Stream &stream);
bool ReadInstanceChunk(const ChunkHeader &header, Stream &stream);

/// Turn, scale and light of an instance.
MeshInstance MakeMeshInstance(u32 model, const Vector3 &position, const Matrix3 &turnAndScale,
                              const struct AmbientLight &light);

void StartInstancedMeshes();
/// When a level goes.
void UnloadInstancedMeshes();
void ShutdownInstancedMeshes();
}
