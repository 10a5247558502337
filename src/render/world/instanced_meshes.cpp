#include "render/world/instanced_meshes.h"

#include "core/console/print.h"
#include "core/containers/resize_array.h"
#include "core/streams/primitives.h"
#include "core/threads/task_system.h"
#include "core/time/frame_timer.h"
#include "render/core/options.h"
#include "render/core/passes.h"
#include "render/core/view.h"
#include "render/materials/material_drawing.h"
#include "render/world/occlusion.h"
#include "render/world/visibility.h"
#include "resources/chunks/chunk_file.h"
#include "resources/stores/resource_chunks.h"
#include "resources/textures/streaming.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace Kovra
{
namespace
{
constexpr u32 kResourceType = 16;
constexpr u32 kVersion = 1; // of the instances
constexpr u32 kInstanceStride = 60;
constexpr u32 kMostPushers = 64;
constexpr u32 kPushersAtOnce = 16;
constexpr f32 kLongestStep = 1.0f / 30; // seconds: springs break in longer ones

struct Pusher
{
    Vector3 mCentre;
    f32 mRadius;
    f32 mStrength;
};

/// The view for which meshes were last culled.
struct CullingFrame
{
    ViewPlanes mPlanes;
    Vector3 mEye;
    f32 mLodScale = 1; // of distances
    f32 mTimeStep = 0;
    u32 mFrame = ~0u;
    Pusher mPushers[kMostPushers];
    u32 mPusherCount = 0;
};
}

Vector3 (*gGetWindAt)(const Vector3 &place) = nullptr;

static InstancedMeshSet sSet;
static InstancedGeometry sGeometry;
static CullingFrame sFrame;
static Pusher sPushers[kMostPushers]; // for the next culling
static u32 sPusherCount = 0;
static SingleCallJob *sJob = nullptr;

const InstancedMeshSet &GetInstancedMeshes()
{
    return sSet;
}

const InstancedGeometry &GetInstancedGeometry()
{
    return sGeometry;
}

void AddMeshPusher(const Vector3 &centre, f32 radius, f32 strength)
{
    if (sPusherCount < kMostPushers)
    {
        sPushers[sPusherCount++] = {centre, radius, strength};
    }
}

/// Adds up everything that pushes at a place. Each pusher pushes away from itself, and weaker with distance.
static Vector3 SumPushers(const Vector3 &place)
{
    constexpr f32 kReach = 1; // metres beyond its radius
    Vector3 sum;
    u32 count = 0;
    for (u32 i = 0; i < sFrame.mPusherCount && count < kPushersAtOnce; ++i)
    {
        const Pusher &pusher = sFrame.mPushers[i];
        const f32 reach = pusher.mRadius + kReach;
        Vector3 way = place - pusher.mCentre;
        const f32 distance = NormaliseVector3(way);
        if (distance < reach)
        {
            sum += way * (pusher.mStrength * (1 - distance / reach));
            ++count;
        }
    }
    return sum;
}

/// Moves the tip like a mass on a spring, at a constant distance from its foot.
static void BendInstance(u32 index)
{
    const f32 dt = sFrame.mTimeStep;
    MeshInstance &instance = sSet.mInstances[index];
    const InstancedMesh &mesh = sSet.mMeshes[instance.GetMesh()];
    if (dt < 1e-4f || !(mesh.mMass > 0))
    {
        return;
    }
    InstancedMeshSet::Bend &bend = sSet.mBends[index];
    const Vector3 wind = gGetWindAt ? gGetWindAt(instance.mPosition) : Vector3();
    const Vector3 spring = bend.mOffset * (0.5f * mesh.mStiffness * Length3(bend.mOffset));
    const Vector3 pull = (SumPushers(instance.mPosition) + wind - spring - bend.mVelocity * mesh.mDamping) / mesh.mMass;
    Vector3 tip = mesh.mTip + bend.mOffset + bend.mVelocity * dt + pull * (dt * dt / 2);
    NormaliseVector3(tip);
    Vector3 offset = tip * Length3(mesh.mTip) - mesh.mTip;
    const f32 length = Length3(offset);
    if (length > mesh.mMostBend)
    {
        offset *= mesh.mMostBend / length;
    }
    bend.mVelocity = (offset - bend.mOffset) / dt;
    bend.mOffset = offset;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        instance.mRows[axis][3] = FloatToHalf(offset[axis]);
    }
}

/// Returns false if the instance is too far away.
static bool ListInstance(DynamicArray<InstanceList> &lists, u32 index)
{
    const MeshInstance &instance = sSet.mInstances[index];
    const f32 distance = Length3(instance.mPosition - sFrame.mEye) * sFrame.mLodScale;
    if (distance > sSet.mMeshes[instance.GetMesh()].mDrawDistance)
    {
        return false;
    }
    InstanceList &list = lists[instance.GetMesh()];
    list.mEntries[list.mCount++] = {static_cast<u32>(distance * InstancedPart::kKeysPerMetre), index};
    return true;
}

static void SortLists(DynamicArray<InstanceList> &lists)
{
    for (InstanceList &list : lists)
    {
        std::sort(list.mEntries,
                  list.mEntries + list.mCount,
                  [](const InstanceEntry &a, const InstanceEntry &b) { return a.mKey < b.mKey; });
    }
}

static void CullInstance(u32 index)
{
    if (ListInstance(sSet.mLists, index))
    {
        ++sSet.mVisibleCount;
        if (sSet.mMeshes[sSet.mInstances[index].GetMesh()].mFlags & InstancedMesh::kBends)
        {
            BendInstance(index);
        }
    }
}

static void CullInstances()
{
    const auto isVisible = [](const Bounds &box, bool) { return IsBoxVisible(box, false, false); };
    WalkWorldTreeVisible(sSet.mTree, sFrame.mPlanes, sFrame.mFrame, isVisible, CullInstance);
    SortLists(sSet.mLists);
}

static void EmptyLists(DynamicArray<InstanceList> &lists)
{
    for (InstanceList &list : lists)
    {
        list.mCount = 0;
    }
}

/// Returns false if there is nothing to do.
static bool BeginCulling()
{
    const ViewPlanes planes = GetViewPlanes(GetCurrentView());
    const bool isDone =
        sFrame.mFrame == gFrameTimer.mFrameCounter && std::memcmp(&sFrame.mPlanes, &planes, sizeof(planes)) == 0;
    if (isDone)
    {
        return false;
    }
    WaitJob(sJob);
    WaitForTextureStreaming(); // it reads the lists
    sSet.mVisibleCount = 0;
    EmptyLists(sSet.mLists);
    if (sSet.mInstances.IsEmpty() || !IsRenderFeatureOn(RenderFeature::Instances))
    {
        return false;
    }
    KickOcclusionBuffer();
    const bool isNewFrame = sFrame.mFrame != gFrameTimer.mFrameCounter;
    sFrame.mPlanes = planes;
    sFrame.mEye = GetCurrentView().mPosition;
    sFrame.mLodScale = GetCurrentView().mLodFactor / std::max(gGraphicsOptions.mLodMultiplier, 0.01f);
    sFrame.mTimeStep = isNewFrame ? std::min(gFrameTimer.mScaledFrameTime, kLongestStep) : 0;
    sFrame.mFrame = gFrameTimer.mFrameCounter;
    std::copy(sPushers, sPushers + sPusherCount, sFrame.mPushers);
    sFrame.mPusherCount = sPusherCount;
    sPusherCount = 0;
    return true;
}

void KickInstanceCulling()
{
    if (sJob && BeginCulling())
    {
        SubmitJob(sJob);
    }
}

void WaitForInstanceCulling()
{
    WaitJob(sJob);
}

void FinishInstanceCulling()
{
    WaitJob(sJob);
    if (BeginCulling())
    {
        CullInstances();
    }
}

Span<u8> GetInstanceShadowLayers()
{
    return sSet.mShadowLayers;
}

bool ListInstanceShadows(u8 layers)
{
    WaitForInstanceCulling(); // it bends them
    EmptyLists(sSet.mShadowLists);
    bool hasAny = false;
    for (u32 index = 0; index < sSet.mShadowLayers.GetCount(); ++index)
    {
        hasAny |= (sSet.mShadowLayers[index] & layers) && ListInstance(sSet.mShadowLists, index);
    }
    SortLists(sSet.mShadowLists);
    return hasAny;
}

template <class T>
static bool ReadRecords(Stream &stream, DynamicArray<T> &array)
{
    const u32 count = ReadStreamCount(stream, sizeof(T));
    if (!array.ReserveArray(count))
    {
        return false;
    }
    for (u32 i = 0; i < count; ++i)
    {
        array.AppendToArray(ReadStreamValue<T>(stream));
    }
    return !stream.HasFailed();
}

/// Recounts the instances of each mesh, since the lists rely on it.
static const char *CheckSet(InstancedMeshSet &set)
{
    for (InstancedMesh &mesh : set.mMeshes)
    {
        mesh.mInstanceCount = 0;
        if (mesh.mFirstPart > set.mParts.GetCount() || mesh.mPartCount > set.mParts.GetCount() - mesh.mFirstPart)
        {
            return "a mesh has parts that don't exist";
        }
    }
    for (const MeshInstance &instance : set.mInstances)
    {
        const Vector3 &p = instance.mPosition;
        if (instance.GetMesh() >= set.mMeshes.GetCount() || !(std::abs(p.x) + std::abs(p.y) + std::abs(p.z) < 1e9f))
        {
            return "an instance has no mesh or no place";
        }
        ++set.mMeshes[instance.GetMesh()].mInstanceCount;
    }
    return nullptr;
}

static bool MakeWorkData(InstancedMeshSet &set)
{
    const u32 count = set.mInstances.GetCount();
    const u32 meshes = set.mMeshes.GetCount();
    if (!ResizeArray(set.mEntries, count) || !ResizeArray(set.mBends, count) || !set.mLists.ReserveArray(meshes) ||
        !ResizeArray(set.mShadowLayers, count) || !ResizeArray(set.mShadowEntries, count) ||
        !set.mShadowLists.ReserveArray(meshes))
    {
        return false;
    }
    u32 next = 0;
    for (const InstancedMesh &mesh : set.mMeshes)
    {
        set.mLists.AppendToArray({set.mEntries.GetData() + next, 0});
        set.mShadowLists.AppendToArray({set.mShadowEntries.GetData() + next, 0});
        next += mesh.mInstanceCount;
    }
    return true;
}

static bool ReadCollisions(Stream &stream, InstancedMeshSet &set, u32 version)
{
    if (!set.mCollisions.ReserveArray(set.mMeshes.GetCount()))
    {
        return false;
    }
    for (u32 i = 0; i < set.mMeshes.GetCount(); ++i)
    {
        InstanceMeshCollision collision;
        if (version >= 1 && !ReadMeshCollision(collision, stream))
        {
            return false;
        }
        set.mCollisions.AppendToArray(std::move(collision));
    }
    return true;
}

bool ReadInstanceChunk(const ChunkHeader &header, Stream &stream)
{
    if (header.mVersion > kVersion)
    {
        return false;
    }
    InstancedMeshSet set;
    const bool isRead = ReadRecords(stream, set.mInstances) && ReadRecords(stream, set.mMeshes) &&
                        ReadRecords(stream, set.mParts) &&
                        ReadWorldTreeNodes(set.mTree, stream, set.mInstances.GetCount()) &&
                        ReadCollisions(stream, set, header.mVersion);
    const char *fault = isRead ? CheckSet(set) : "they are cut off";
    if (fault || !MakeWorkData(set))
    {
        ConsolePrint(u"The instanced meshes of %s are refused: %s", GetChunkFileName(), fault ? fault : "no memory");
        return false;
    }
    sSet = std::move(set);
    sFrame.mFrame = ~0u;
    SetPlacedMeshes({&sSet.mTree, sSet.mInstances, sSet.mCollisions});
    return true;
}

static Ref<GraphicsBuffer> ReadBuffer(Stream &stream, u32 stored, u32 elementSize, u32 bind)
{
    const u32 size = CheckStreamCount(stream, stored, elementSize) * elementSize;
    DynamicArray<u8> data;
    if (!data.ReserveArray(size) || !ReadStreamBytes(stream, size, data.GetData()))
    {
        stream.Fail("no memory");
        return nullptr;
    }
    return GraphicsDevice::CreateBuffer(size, bind, BufferUsage::Immutable, data.GetData());
}

bool ReadInstanceGeometry(const Resource &resource, Stream &stream)
{
    if (resource.mVersion != 0)
    {
        return false;
    }
    constexpr u32 kMostInstances = 1u << 20;
    const u32 vertices = ReadStreamU32(stream);
    InstancedGeometry geometry;
    geometry.mIndexCount = ReadStreamU32(stream);
    geometry.mCapacity = std::min(ReadStreamU32(stream), kMostInstances);
    geometry.mVertices = ReadBuffer(stream, vertices, sizeof(InstancedVertex), kBindVertex);
    geometry.mIndices = ReadBuffer(stream, geometry.mIndexCount, sizeof(u16), kBindIndex);
    if (stream.HasFailed())
    {
        return false;
    }
    constexpr u32 kShadowMaps = 4; // redrawn in two frames of a usual walk
    const u32 size = geometry.mCapacity * kInstanceStride;
    geometry.mInstances = GraphicsDevice::CreateBuffer(size, kBindVertex, BufferUsage::Dynamic);
    geometry.mShadowInstances =
        GraphicsDevice::CreateBuffer(size, kBindVertex, BufferUsage::Dynamic, nullptr, kShadowMaps);
    sGeometry = std::move(geometry);
    return true;
}

MeshInstance MakeMeshInstance(u32 model, const Vector3 &position, const Matrix3 &turnAndScale,
                              const AmbientLight &light)
{
    MeshInstance instance = {.mPosition = position, .mMeshAndFlags = model};
    const Vector4 *colours[] = {&light.mRed, &light.mGreen, &light.mBlue};
    for (u32 row = 0; row < 3; ++row)
    {
        const Vector4 &colour = *colours[row];
        const f32 terms[] = {colour.x, colour.y, colour.z, colour.w};
        std::transform(turnAndScale.m[row], turnAndScale.m[row] + 3, instance.mRows[row], FloatToHalf);
        instance.mRows[row][3] = 0;
        std::transform(terms, terms + 4, instance.mLighting[row], FloatToHalf);
    }
    return instance;
}

namespace
{
/// All models in one.
struct JoinedModels
{
    DynamicArray<InstancedVertex> mVertices;
    DynamicArray<u16> mIndices;
    DynamicArray<InstancedPart> mParts;
    DynamicArray<InstancedMesh> mMeshes;
    DynamicArray<f32> mRadii; // of each, from its foot
};
}

static bool JoinModels(Span<const InstancedModel> models, JoinedModels &joined)
{
    for (const InstancedModel &model : models)
    {
        InstancedMesh mesh = model.mMesh;
        mesh.mFirstPart = joined.mParts.GetCount();
        mesh.mPartCount = model.mParts.mCount;
        for (InstancedPart part : model.mParts)
        {
            part.mBaseVertex += static_cast<i32>(joined.mVertices.GetCount());
            part.mFirstIndex += joined.mIndices.GetCount();
            joined.mParts.GrowAndAppend(part);
        }
        f32 radius = 0;
        for (const InstancedVertex &vertex : model.mVertices)
        {
            joined.mVertices.GrowAndAppend(vertex);
            radius = std::max(radius,
                              Length3({HalfToFloat(vertex.mPosition[0]),
                                       HalfToFloat(vertex.mPosition[1]),
                                       HalfToFloat(vertex.mPosition[2])}));
        }
        for (const u16 index : model.mIndices)
        {
            joined.mIndices.GrowAndAppend(index);
        }
        joined.mMeshes.GrowAndAppend(mesh);
        joined.mRadii.GrowAndAppend(radius + (mesh.mFlags & InstancedMesh::kBends ? mesh.mMostBend : 0));
    }
    return joined.mMeshes.GetCount() == models.mCount;
}

static bool MakeInstanceTree(WorldTree &tree, Span<const MeshInstance> instances, JoinedModels &joined)
{
    DynamicArray<Bounds> boxes;
    for (const MeshInstance &instance : instances)
    {
        if (instance.GetMesh() >= joined.mMeshes.GetCount())
        {
            return false;
        }
        const Matrix3 matrix = instance.GetMatrix();
        const f32 scale =
            std::max({Length3(matrix.GetAxis(0)), Length3(matrix.GetAxis(1)), Length3(matrix.GetAxis(2))});
        const f32 r = joined.mRadii[instance.GetMesh()] * scale;
        const Vector3 &p = instance.mPosition;
        boxes.GrowAndAppend({{p.x - r, p.x + r}, {p.y - r, p.y + r}, {p.z - r, p.z + r}});
        ++joined.mMeshes[instance.GetMesh()].mInstanceCount;
    }
    return boxes.GetCount() == instances.mCount && BuildWorldTree(tree, boxes);
}

template <class T>
static void WriteRecords(Stream &file, Span<const T> records)
{
    WriteStreamU32(file, records.mCount);
    WriteStreamBytes(file, records.mCount * sizeof(T), records.mData);
}

bool WriteInstancedMeshes(Stream &file, Span<const InstancedModel> models, Span<const MeshInstance> instances)
{
    JoinedModels joined;
    WorldTree tree;
    if (!JoinModels(models, joined) || !MakeInstanceTree(tree, instances, joined))
    {
        return false;
    }
    const u32 body = BeginResource(file, {.mKind = ResourceKind::World, .mType = kResourceType});
    for (const u32 count : {joined.mVertices.GetCount(), joined.mIndices.GetCount(), instances.mCount})
    {
        WriteStreamU32(file, count);
    }
    WriteStreamBytes(file, joined.mVertices.GetCount() * sizeof(InstancedVertex), joined.mVertices.GetData());
    WriteStreamBytes(file, joined.mIndices.GetCount() * sizeof(u16), joined.mIndices.GetData());
    EndResource(file, body);

    BeginChunk(file, ChunkCode("INST"), kVersion, 0);
    WriteRecords(file, instances);
    WriteRecords<InstancedMesh>(file, joined.mMeshes);
    WriteRecords<InstancedPart>(file, joined.mParts);
    WriteWorldTreeNodes(tree, file);
    for (u32 i = 0; i < models.mCount; ++i)
    {
        WriteMeshCollision(InstanceMeshCollision(), file); // rays pass through all of them
    }
    EndChunk(file);
    return true;
}

/// Runs on a task worker, or on the main thread while a level loads. The lists are complete, and don't change before it
/// returns.
static void RequestInstanceStreaming(const StreamingView &view)
{
    for (u32 mesh = 0; mesh < sSet.mLists.GetCount(); ++mesh)
    {
        const InstanceList &list = sSet.mLists[mesh];
        if (list.mCount == 0)
        {
            continue;
        }
        Bounds box;
        box.IncludePoint(sSet.mInstances[list.mEntries[0].mInstance].mPosition);
        const u32 priority = GetStreamingPriority(view, box);
        const u32 first = sSet.mMeshes[mesh].mFirstPart;
        for (u32 part = first; priority && part < first + sSet.mMeshes[mesh].mPartCount; ++part)
        {
            RequestMaterialStreaming(sSet.mParts[part].mMaterial, priority, true);
        }
    }
}

void StartInstancedMeshes()
{
    SetResourceReader(ResourceKind::World, kResourceType, ReadInstanceGeometry);
    SetChunkReader(ChunkCode("INST"), ReadInstanceChunk);
    SetStreamingSource(StreamingSource::InstancedMeshes, RequestInstanceStreaming);
    sJob = sJob ? sJob : new SingleCallJob(CullInstances);
}

void UnloadInstancedMeshes()
{
    WaitJob(sJob);
    WaitForTextureStreaming();
    SetPlacedMeshes({});
    sSet = InstancedMeshSet();
    sGeometry = {};
    sFrame.mFrame = ~0u;
    sPusherCount = 0;
}

void ShutdownInstancedMeshes()
{
    UnloadInstancedMeshes();
    delete sJob;
    sJob = nullptr;
}
}
