#include "render/world/world_geometry.h"

#include "core/containers/resize_array.h"
#include "core/streams/primitives.h"
#include "platform/graphics/texture_reading.h"
#include "render/materials/material_table.h"
#include "render/world/lamp_layers.h"
#include "render/world/world_culling.h"
#include "resources/stores/resource_chunks.h"
#include "resources/textures/streaming.h"

#include <algorithm>
#include <cstddef>
#include <cstring>

namespace Kovra
{
static constexpr u32 kResourceType = 11;
static constexpr u32 kVersion = 8;
static constexpr u32 kFlags = 1;

static WorldInstanceSet sSet;

WorldInstanceSet &GetWorldInstances()
{
    return sSet;
}

InstanceGroup GetInstanceGroup(const MaterialRecord &material)
{
    return material.mIsWater                                    ? InstanceGroup::Water
           : material.IsTranslucent()                           ? InstanceGroup::Forward
           : material.IsDecal()                                 ? InstanceGroup::GBufferBlended
           : material.HasTexture(MaterialTexture::Transparency) ? InstanceGroup::AlphaTested
                                                                : InstanceGroup::Plain;
}

void ClassifyWorldInstances()
{
    if (sSet.mMaterialRevision == GetMaterialRevision())
    {
        return;
    }
    sSet.mMaterialRevision = GetMaterialRevision();
    std::fill(sSet.mRanges, sSet.mRanges + kInstanceGroups, WorldInstanceSet::Range{~0u, 0});
    NameHash hash = 0;
    const MaterialRecord *material = FindMaterial(hash);
    for (u32 index = 0; index < sSet.mInstances.GetCount(); ++index)
    {
        if (sSet.mInstances[index].mMaterial != hash)
        {
            hash = sSet.mInstances[index].mMaterial;
            material = FindMaterial(hash);
        }
        const InstanceGroup group = material ? GetInstanceGroup(*material) : InstanceGroup::Plain;
        WorldInstanceSet::Range &range = sSet.mRanges[static_cast<u32>(group)];
        range = {std::min(range.mFirst, index), index + 1};
        sSet.mGroups[index] = group;
    }
}

void UnloadWorldGeometry()
{
    WaitForWorldCulling();
    WaitForTextureStreaming();
    UnloadLampLayers();
    sSet = WorldInstanceSet();
}

void SetWorldColourSlot()
{
    u32 stride = 0, offset = 0;
    GraphicsBuffer *vertices = gContext->GetVertexBuffer(0, stride, offset);
    gContext->SetVertexBuffer(1, vertices, sizeof(WorldVertex), offset + offsetof(WorldVertex, mColour));
}

void SetWorldColours(Span<const u32> colours)
{
    WorldBuffer &buffer = sSet.mVertexBuffers[0];
    if (colours.mCount == 0)
    {
        buffer.mOtherColours = {};
        return;
    }
    const u32 size = colours.mCount * u32(sizeof(u32));
    if (buffer.mBuffer && !buffer.mOtherColours)
    {
        buffer.mOtherColours = GraphicsDevice::CreateBuffer(size, kBindVertex, BufferUsage::Default);
    }
    if (buffer.mOtherColours)
    {
        gContext->Update(buffer.mOtherColours, colours.mData, size);
    }
}

void WorldInstanceBatch::Add(const WorldInstance &instance)
{
    const WorldBuffer &vertices = sSet.mVertexBuffers[instance.mVertexBuffer];
    const WorldBuffer &indices = sSet.mIndexBuffers[instance.mIndexBuffer];
    if (mCount && mVertices == &vertices && mIndices == &indices && mBaseVertex == instance.mBaseVertex &&
        mFirst + mCount == instance.mFirstIndex)
    {
        mCount += instance.mIndexCount;
        return;
    }
    Flush();
    if (mVertices != &vertices)
    {
        mVertices = &vertices;
        gContext->SetVertexBuffer(0, vertices.mBuffer, sizeof(WorldVertex));
        vertices.mOtherColours ? gContext->SetVertexBuffer(1, vertices.mOtherColours, sizeof(u32))
                               : SetWorldColourSlot();
    }
    if (mIndices != &indices)
    {
        mIndices = &indices;
        gContext->SetIndexBuffer(indices.mBuffer);
    }
    mFirst = instance.mFirstIndex;
    mCount = instance.mIndexCount;
    mBaseVertex = instance.mBaseVertex;
}

void WorldInstanceBatch::Flush()
{
    if (mCount)
    {
        gContext->DrawIndexed(mCount, mFirst, mBaseVertex);
        mCount = 0;
    }
}

/// Also returns false if a number isn't finite.
static bool IsSoundBox(const Bounds &box)
{
    constexpr f32 kFarthest = 1e9f;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        if (!(box[axis].mMin <= box[axis].mMax && box[axis].mMin >= -kFarthest && box[axis].mMax <= kFarthest))
        {
            return false;
        }
    }
    return true;
}

/// Checks the ranges only: the graphics card checks each vertex.
static bool IsSoundInstance(const WorldInstanceSet &set, const WorldInstance &instance)
{
    if (instance.mVertexBuffer >= set.mVertexBuffers.GetCount() ||
        instance.mIndexBuffer >= set.mIndexBuffers.GetCount() || !IsSoundBox(instance.mBox))
    {
        return false;
    }
    const u32 vertices = set.mVertexBuffers[instance.mVertexBuffer].mCount;
    const u32 indices = set.mIndexBuffers[instance.mIndexBuffer].mCount;
    return static_cast<u32>(instance.mBaseVertex) < vertices && instance.mFirstIndex < indices &&
           instance.mIndexCount <= indices - instance.mFirstIndex;
}

static bool ReadBufferCounts(Stream &stream, DynamicArray<WorldBuffer> &buffers)
{
    const u32 count = ReadStreamCount(stream, 4);
    if (!buffers.ReserveArray(count))
    {
        return false;
    }
    while (buffers.GetCount() < count)
    {
        WorldBuffer buffer;
        buffer.mCount = ReadStreamU32(stream);
        buffers.AppendToArray(std::move(buffer));
    }
    return true;
}

/// Skips instances with invalid indices.
static bool ReadInstances(Stream &stream, WorldInstanceSet &set)
{
    const u32 count = ReadStreamCount(stream, sizeof(WorldInstance));
    if (!set.mInstances.ReserveArray(count))
    {
        return false;
    }
    for (u32 i = 0; i < count; ++i)
    {
        const auto instance = ReadStreamValue<WorldInstance>(stream);
        if (IsSoundInstance(set, instance))
        {
            set.mInstances.AppendToArray(instance);
        }
    }
    return true;
}

namespace
{
/// Hands a buffer of the file on in small pieces: the largest take tens of megabytes.
class BufferReader final : public LevelReader
{
public:
    /// outColours: gets those of all vertices, which lamps that go out change. Null for indices.
    BufferReader(Stream &stream, DynamicArray<u32> *outColours) : mStream(stream), mColours(outColours) {}

    /// Null only reads the colours.
    bool ReadLevel(void *memory, u32 size) override
    {
        mIsDone = true;
        u8 piece[256 * sizeof(WorldVertex)];
        for (u32 done = 0, count; done < size; done += count)
        {
            count = std::min(size - done, u32(sizeof(piece)));
            if (!ReadStreamBytes(mStream, count, piece))
            {
                return false;
            }
            for (u32 vertex = 0; mColours && vertex < count; vertex += sizeof(WorldVertex))
            {
                u32 colour;
                std::memcpy(&colour, piece + vertex + offsetof(WorldVertex, mColour), sizeof(colour));
                mColours->AppendToArray(colour);
            }
            if (memory)
            {
                std::memcpy(static_cast<u8 *>(memory) + done, piece, count);
            }
        }
        return true;
    }

    bool mIsDone = false;

private:
    Stream &mStream;
    DynamicArray<u32> *mColours;
};
}

static bool ReadBuffers(Stream &stream, DynamicArray<WorldBuffer> &buffers, u32 bind, u32 elementSize)
{
    for (WorldBuffer &buffer : buffers)
    {
        const u32 count = CheckStreamCount(stream, buffer.mCount, elementSize);
        const bool hasColours = bind == kBindVertex;
        if (hasColours && !buffer.mColours.ReserveArray(count))
        {
            return false;
        }
        BufferReader reader(stream, hasColours ? &buffer.mColours : nullptr);
        buffer.mBuffer = GraphicsDevice::CreateBuffer(count * elementSize, bind, reader);
        if (!reader.mIsDone && !reader.ReadLevel(nullptr, count * elementSize))
        {
            return false;
        }
    }
    return !stream.HasFailed();
}

static bool BuildWorldInstanceTree(WorldInstanceSet &set)
{
    const u32 count = set.mInstances.GetCount();
    DynamicArray<Bounds> boxes;
    if (!boxes.ReserveArray(count) || !ResizeArray(set.mGroups, count) || !ResizeArray(set.mVisible, count) ||
        !ResizeArray(set.mCascadeMasks, count))
    {
        return false;
    }
    for (const WorldInstance &instance : set.mInstances)
    {
        boxes.AppendToArray(instance.mBox);
    }
    return BuildWorldTree(set.mTree, {boxes.GetData(), count});
}

bool ReadWorldInstances(const Resource &resource, Stream &stream)
{
    if (resource.mVersion != kVersion || !(resource.mFlags & kFlags))
    {
        return false;
    }
    WorldInstanceSet set;
    if (!ReadBufferCounts(stream, set.mVertexBuffers) || !ReadBufferCounts(stream, set.mIndexBuffers) ||
        !ReadInstances(stream, set) || !ReadBuffers(stream, set.mVertexBuffers, kBindVertex, sizeof(WorldVertex)) ||
        !ReadBuffers(stream, set.mIndexBuffers, kBindIndex, sizeof(u16)) || !BuildWorldInstanceTree(set))
    {
        return false;
    }
    sSet = std::move(set);
    return true;
}

void WriteWorldGeometry(Stream &stream, const WorldGeometryDesc &geometry)
{
    const u32 body = BeginResource(
        stream, {.mKind = ResourceKind::World, .mType = kResourceType, .mFlags = kFlags, .mVersion = kVersion});
    for (const u32 count : {geometry.mVertices.mCount, geometry.mIndices.mCount})
    {
        WriteStreamU32(stream, 1);
        WriteStreamU32(stream, count);
    }
    WriteStreamU32(stream, geometry.mInstances.mCount);
    WriteStreamBytes(stream, geometry.mInstances.mCount * sizeof(WorldInstance), geometry.mInstances.mData);
    WriteStreamBytes(stream, geometry.mVertices.mCount * sizeof(WorldVertex), geometry.mVertices.mData);
    WriteStreamBytes(stream, geometry.mIndices.mCount * sizeof(u16), geometry.mIndices.mData);
    EndResource(stream, body);
}

/// On a task worker, while the main thread draws.
static void RequestWorldStreaming(const StreamingView &view)
{
    const auto request = [&view](u32 index)
    {
        const WorldInstance &instance = sSet.mInstances[index];
        if (const u32 priority = GetStreamingPriority(view, instance.mBox))
        {
            RequestMaterialStreaming(instance.mMaterial, priority, true);
            if (instance.mSecondMaterial != 0)
            {
                RequestMaterialStreaming(instance.mSecondMaterial, priority, true);
            }
        }
    };
    const Vector3 &eye = view.mPosition;
    const f32 range = GetStreamingRange(view);
    const Bounds near = {
        {eye.x - range, eye.x + range}, {eye.y - range, eye.y + range}, {eye.z - range, eye.z + range}};
    BoxWalkWorldTree(sSet.mTree, near, request);
}

void StartWorldGeometry()
{
    SetStreamingSource(StreamingSource::World, RequestWorldStreaming);
    CreateWorldCullingJob();
    InitLampLayers();
    SetResourceReader(ResourceKind::World, kResourceType, ReadWorldInstances);
}
}
