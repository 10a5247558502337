#include "render/world/instanced_drawing.h"

#include "render/core/states.h"
#include "render/core/view.h"
#include "render/materials/material_drawing.h"
#include "render/materials/material_table.h"
#include "render/screen/world_shaders.h"
#include "render/world/instanced_meshes.h"
#include "shaders/render.h"

#include <algorithm>
#include <cstring>

namespace Kovra
{
namespace
{
constexpr u32 kStride = 60; // of an instance: all but its flags
constexpr u32 kMostDrawn = 10000;

struct InstanceParams // b4
{
    Vector4 mForward;
    Vector4 mUp; // down on the screen, as all orientations have it
    Vector4 mRight;
};

struct InstanceFlagParams // b5
{
    u32 mTurnsToCamera = 0;
    u32 mBends = 0;
    u32 mUnused[2] = {};
};

struct InstanceResources
{
    Ref<VertexLayout> mLayout;
    Ref<Shader> mVertex;
    Ref<GraphicsBuffer> mParams;
    Ref<GraphicsBuffer> mFlags;
};

/// What is bound.
struct InstanceDrawState
{
    const MaterialRecord *mMaterial = nullptr;
    u32 mFlags = ~0u;
};
}

static InstanceResources sResources;

void CreateInstanceResources()
{
    static constexpr VertexElement kElements[] = {
        {"POSITION", 0, PixelFormat::RGBA16Float},
        {"TEXCOORD", 0, PixelFormat::RGBA16Float},
        {"TEXCOORD", 1, PixelFormat::RGBA16Float},
        {"TEXCOORD", 2, PixelFormat::RGBA16Float},
        {"POSITION", 1, PixelFormat::RGB32Float, 1, true},
        {"POSITION", 2, PixelFormat::RGBA16Float, 1, true},
        {"POSITION", 3, PixelFormat::RGBA16Float, 1, true},
        {"POSITION", 4, PixelFormat::RGBA16Float, 1, true},
        {"COLOR", 0, PixelFormat::RGBA16Float, 1, true},
        {"COLOR", 1, PixelFormat::RGBA16Float, 1, true},
        {"COLOR", 2, PixelFormat::RGBA16Float, 1, true},
    };
    const auto createConstants = [](u32 size)
    { return GraphicsDevice::CreateBuffer(size, kBindConstant, BufferUsage::Default); };
    sResources = {.mLayout = GraphicsDevice::CreateLayout(kElements, sizeof(kElements) / sizeof(VertexElement)),
                  .mVertex = GraphicsDevice::CreateShader(Shaders::InstancedVertex),
                  .mParams = createConstants(sizeof(InstanceParams)),
                  .mFlags = createConstants(sizeof(InstanceFlagParams))};
}

void ReleaseInstanceResources()
{
    sResources = {};
}

/// Copies what is seen, mesh by mesh. False when there is no room to write.
static bool FillMainInstanceBuffer()
{
    const InstancedMeshSet &set = GetInstancedMeshes();
    const InstancedGeometry &geometry = GetInstancedGeometry();
    auto *memory =
        static_cast<u8 *>(geometry.mInstances ? gContext->MapBuffer(geometry.mInstances, MapMode::Discard) : nullptr);
    u32 left = memory ? geometry.mCapacity : 0;
    for (const InstanceList &list : set.mLists)
    {
        for (u32 i = 0; i < list.mCount && left > 0; ++i, --left, memory += kStride)
        {
            std::memcpy(memory, &set.mInstances[list.mEntries[i].mInstance], kStride);
        }
    }
    return memory != nullptr;
}

static void BeginInstances()
{
    const Matrix3 &view = GetCurrentView().mOrientation;
    const auto widen = [](const Vector3 &v) -> Vector4 { return {v.x, v.y, v.z, 0}; };
    const InstanceParams params = {widen(view.GetForward()), widen(view.GetDown()), widen(view.GetRight())};
    gContext->Update(sResources.mParams, &params, sizeof(params));
    gContext->SetConstants(ShaderStage::Vertex, 4, sResources.mParams);
    gContext->SetConstants(ShaderStage::Vertex, 5, sResources.mFlags);
    gContext->SetLayout(sResources.mLayout, Topology::Triangles);
    gContext->SetShader(ShaderStage::Vertex, sResources.mVertex);
    gContext->SetIndexBuffer(GetInstancedGeometry().mIndices);
    gContext->SetVertexBuffer(0, GetInstancedGeometry().mVertices, sizeof(InstancedVertex));
    BindMaterialLookupTexture();
    gObjectLighting = {}; // each instance brings its own
}

static void BindPart(InstanceDrawState &state, const InstancedPart &part, const MaterialRecord &material, bool bends)
{
    if (&material != state.mMaterial)
    {
        state.mMaterial = &material;
        BindMaterialPair(ComputeShaderKey(&material, nullptr, false), &material, nullptr);
        ApplyDrawBlendState(&material);
    }
    const u32 flags = part.mFlags | (bends ? 1u << 31 : 0);
    if (flags != state.mFlags)
    {
        state.mFlags = flags;
        const InstanceFlagParams params = {(part.mFlags & InstancedPart::TurnsToCamera) != 0, bends};
        gContext->Update(sResources.mFlags, &params, sizeof(params));
        RasterState raster = kWorldRaster;
        raster.mCull = part.mFlags & InstancedPart::IsTwoSided ? CullMode::None : CullMode::Back;
        gContext->SetRaster(raster);
    }
}

/// The entries whose distances are the part's. `first` is the first of them.
static u32 CountPartRange(const InstanceList &list, const InstancedPart &part, u32 &first)
{
    const InstanceEntry *begin = list.mEntries;
    const InstanceEntry *end = begin + std::min(list.mCount, kMostDrawn);
    const InstanceEntry *from = std::lower_bound(
        begin, end, part.mNearKey, [](const InstanceEntry &entry, u32 key) { return entry.mKey < key; });
    const InstanceEntry *to =
        std::upper_bound(from, end, part.mFarKey, [](u32 key, const InstanceEntry &entry) { return key < entry.mKey; });
    first = static_cast<u32>(from - begin);
    return static_cast<u32>(to - from);
}

static void DrawMeshList(InstanceDrawState &state, const InstancedMesh &mesh, const InstanceList &list, u32 start)
{
    const InstancedMeshSet &set = GetInstancedMeshes();
    const InstancedGeometry &geometry = GetInstancedGeometry();
    for (u32 i = 0; i < mesh.mPartCount; ++i)
    {
        const InstancedPart &part = set.mParts[mesh.mFirstPart + i];
        const MaterialRecord *material = FindMaterial(part.mMaterial);
        u32 first;
        u32 count = CountPartRange(list, part, first);
        first += start;
        count = first < geometry.mCapacity ? std::min(count, geometry.mCapacity - first) : 0;
        const bool isInBuffer =
            part.mFirstIndex <= geometry.mIndexCount && part.mIndexCount <= geometry.mIndexCount - part.mFirstIndex;
        if (count == 0 || !isInBuffer || !material || IsMaterialHidden(*material) || material->IsTranslucent())
        {
            continue;
        }
        BindPart(state, part, *material, mesh.mFlags & InstancedMesh::kBends);
        gContext->SetVertexBuffer(1, geometry.mInstances, kStride, first * kStride);
        gContext->DrawIndexed(part.mIndexCount, part.mFirstIndex, part.mBaseVertex, count);
    }
}

void InstancesPass()
{
    FinishInstanceCulling();
    const InstancedMeshSet &set = GetInstancedMeshes();
    if (set.mVisibleCount == 0 || !FillMainInstanceBuffer())
    {
        return;
    }
    BeginInstances();
    InstanceDrawState state;
    u32 start = 0;
    for (u32 mesh = 0; mesh < set.mLists.GetCount(); ++mesh)
    {
        DrawMeshList(state, set.mMeshes[mesh], set.mLists[mesh], start);
        start += set.mLists[mesh].mCount;
    }
}
}
