#pragma once

// The static world: everything visible in a level that never moves. It consists of a few large buffers and a list of
// instances, each a run of triangles with one material or two and a box.
//
//   world_geometry.h   the data, its reader and its writer
//   world_culling.h    which instances the current view sees
//   world_drawing.h    the passes that draw them
//   world_mesh.h       builds all this from boxes and quads, for the data builder
//   visibility.h       the same test for boxes in general, and for moving objects
//
// StartWorldGeometry registers the reader. It fills the world on the loader thread, while no world is drawn.
// UnloadWorldGeometry empties it when the level is unloaded.

#include "core/containers/dynamic_array.h"
#include "physics/collision/world_tree.h"
#include "platform/graphics/graphics.h"

namespace Kovra
{
class Stream;
struct MaterialRecord;
struct Resource;

/// Same layout as in data files and in the vertex buffers. Directions are four numbers from -32767 to 32767, the last
/// unused.
struct WorldVertex
{
    Vector3 mPosition;
    u32 mColour; // red in the low byte: baked light; alpha: the first material's share, or opacity where there is one
    i16 mNormal[4];
    i16 mTangent[4];  // direction in which u grows
    i16 mBinormal[4]; // direction in which v grows
    f32 mUv[8];       // of the first and of the second material; four unused
};
static_assert(sizeof(WorldVertex) == 72);

/// Same layout as in data files.
struct WorldInstance
{
    u32 mVertexBuffer;
    u32 mIndexBuffer;
    u32 mUnused1;
    u32 mIndexCount;
    i32 mBaseVertex;
    u32 mFirstIndex;
    NameHash mMaterial;       // 0: the default one
    NameHash mSecondMaterial; // blended with the first; 0 or the first itself: none
    u32 mUnused2[2];
    Bounds mBox;
};
static_assert(sizeof(WorldInstance) == 64);

/// How an instance is drawn, by its first material.
enum class InstanceGroup : u8
{
    Plain,
    AlphaTested,
    GBufferBlended, // decals
    Water,
    Forward, // translucent, after the lights
    Count,
};
inline constexpr u32 kInstanceGroups = static_cast<u32>(InstanceGroup::Count);

InstanceGroup GetInstanceGroup(const MaterialRecord &material);

struct WorldBuffer
{
    Ref<GraphicsBuffer> mBuffer;       // null when it is empty, and without a device
    u32 mCount = 0;                    // vertices or indices
    DynamicArray<u32> mColours;        // of vertices, as the data has them
    Ref<GraphicsBuffer> mOtherColours; // current ones; null: the same
};

struct WorldInstanceSet
{
    /// Contains all instances of a group. The data has them sorted, but nothing relies on that.
    struct Range
    {
        u32 mFirst = 0;
        u32 mEnd = 0;
    };

    DynamicArray<WorldBuffer> mVertexBuffers;
    DynamicArray<WorldBuffer> mIndexBuffers;
    DynamicArray<WorldInstance> mInstances;
    WorldTree mTree; // its items are the instances

    // For each instance.
    DynamicArray<InstanceGroup> mGroups;
    DynamicArray<u8> mVisible;      // not 0: in the current view. See world_culling.h.
    DynamicArray<u8> mCascadeMasks; // for the sun's shadows: a bit for each cascade that it lies in

    Range mRanges[kInstanceGroups];
    u32 mMaterialRevision = ~0u; // to which the groups belong
};

void StartWorldGeometry();

/// Returns the level's instances; empty without a level. Main thread, and jobs that it waits for.
WorldInstanceSet &GetWorldInstances();

/// Binds the vertices of slot 0 at slot 1 as well, from which the layout of the world reads the colours.
void SetWorldColourSlot();
/// Replaces the colours of the first vertex buffer; empty: restores its own. Within a frame, main thread.
void SetWorldColours(Span<const u32> colours);

/// Updates the groups after changes of materials. Main thread, before the groups are used in a frame.
void ClassifyWorldInstances();

/// Calls visit(instance, index) for instances of a group that are set in `marks`: mVisible, or mCascadeMasks with a
/// bit.
template <class Visit>
void VisitWorldInstances(InstanceGroup group, const DynamicArray<u8> &marks, u8 mask, Visit &&visit)
{
    const WorldInstanceSet &set = GetWorldInstances();
    const WorldInstanceSet::Range range = set.mRanges[static_cast<u32>(group)];
    for (u32 index = range.mFirst; index < range.mEnd; ++index)
    {
        if ((marks[index] & mask) && set.mGroups[index] == group)
        {
            visit(set.mInstances[index], index);
        }
    }
}

/// Main thread, while no job uses the world.
void UnloadWorldGeometry();

/// Draws instances one after the other. Neighbours in the buffers are merged into one draw.
class WorldInstanceBatch
{
public:
    ~WorldInstanceBatch() { Flush(); }

    void Add(const WorldInstance &instance);

    /// Call it before you change any state.
    void Flush();

private:
    const WorldBuffer *mVertices = nullptr; // that are bound
    const WorldBuffer *mIndices = nullptr;
    u32 mFirst = 0;
    u32 mCount = 0; // of pending indices
    i32 mBaseVertex = 0;
};

struct WorldGeometryDesc
{
    Span<const WorldVertex> mVertices; // one buffer
    Span<const u16> mIndices;
    Span<const WorldInstance> mInstances; // sorted by groups
};

bool ReadWorldInstances(const Resource &resource, Stream &stream);
void WriteWorldGeometry(Stream &stream, const WorldGeometryDesc &geometry);
}
