#include "render/world/instanced_drawing.h"

#include "render/core/passes.h"
#include "render/core/states.h"
#include "render/core/view.h"
#include "render/materials/material_drawing.h"
#include "render/materials/material_table.h"
#include "render/screen/world_shaders.h"
#include "render/world/instanced_meshes.h"
#include "resources/textures/texture_views.h"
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

struct InstanceShadowParams // b11
{
    Matrix4 mViewProjection; // of the light
    Vector4 mDown;
    Vector4 mRight;
};

struct InstanceResources
{
    Ref<VertexLayout> mLayout;
    Ref<Shader> mVertex;
    Ref<Shader> mShadowVertex;
    Ref<Shader> mShadowTexturedVertex;
    Ref<GraphicsBuffer> mParams;
    Ref<GraphicsBuffer> mFlags;
    Ref<GraphicsBuffer> mShadowParams;
};

/// The currently bound state.
struct InstanceDrawState
{
    bool mIsShadow = false;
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
                  .mShadowVertex = GraphicsDevice::CreateShader(Shaders::InstancedShadowVertex),
                  .mShadowTexturedVertex = GraphicsDevice::CreateShader(Shaders::InstancedShadowTexturedVertex),
                  .mParams = createConstants(sizeof(InstanceParams)),
                  .mFlags = createConstants(sizeof(InstanceFlagParams)),
                  .mShadowParams = createConstants(sizeof(InstanceShadowParams))};
}

void ReleaseInstanceResources()
{
    sResources = {};
}

/// Copies what the lists have, mesh by mesh. False when there is no room to write.
static bool FillInstanceBuffer(GraphicsBuffer *buffer, const DynamicArray<InstanceList> &lists)
{
    const InstancedMeshSet &set = GetInstancedMeshes();
    auto *memory = static_cast<u8 *>(buffer ? gContext->MapBuffer(buffer, MapMode::Discard) : nullptr);
    u32 left = memory ? GetInstancedGeometry().mCapacity : 0;
    for (const InstanceList &list : lists)
    {
        for (u32 i = 0; i < list.mCount && left > 0; ++i, --left, memory += kStride)
        {
            std::memcpy(memory, &set.mInstances[list.mEntries[i].mInstance], kStride);
        }
    }
    return memory != nullptr;
}

static Vector4 Widen(const Vector3 &v)
{
    return {v.x, v.y, v.z, 0};
}

static void BindGeometry()
{
    gContext->SetConstants(ShaderStage::Vertex, 5, sResources.mFlags);
    gContext->SetLayout(sResources.mLayout, Topology::Triangles);
    gContext->SetIndexBuffer(GetInstancedGeometry().mIndices);
    gContext->SetVertexBuffer(0, GetInstancedGeometry().mVertices, sizeof(InstancedVertex));
}

static void BeginInstances()
{
    const Matrix3 &view = GetCurrentView().mOrientation;
    const InstanceParams params = {Widen(view.GetForward()), Widen(view.GetDown()), Widen(view.GetRight())};
    gContext->Update(sResources.mParams, &params, sizeof(params));
    gContext->SetConstants(ShaderStage::Vertex, 4, sResources.mParams);
    BindGeometry();
    gContext->SetShader(ShaderStage::Vertex, sResources.mVertex);
    BindMaterialLookupTexture();
    gObjectLighting = {}; // each instance brings its own
}

static void BeginInstanceShadows(const Matrix4 &lightViewProjection)
{
    const f32(&m)[4][4] = lightViewProjection.m;
    const InstanceShadowParams params = {lightViewProjection,
                                         Widen(-Normalised({m[0][1], m[1][1], m[2][1]})),
                                         Widen(Normalised({m[0][0], m[1][0], m[2][0]}))};
    gContext->Update(sResources.mShadowParams, &params, sizeof(params));
    gContext->SetConstants(ShaderStage::Vertex, 11, sResources.mShadowParams);
    BindGeometry();
}

/// Binds the transparency texture if there is one, so that holes throw no shadow.
static void BindShadowMaterial(const MaterialRecord &material)
{
    const bool hasHoles = material.HasTexture(MaterialTexture::Transparency);
    gContext->SetShader(ShaderStage::Vertex, hasHoles ? sResources.mShadowTexturedVertex : sResources.mShadowVertex);
    gContext->SetShader(ShaderStage::Pixel, hasHoles ? GetWorldShaderSet().mShadowAlphaTestPixel.Get() : nullptr);
    if (hasHoles)
    {
        gContext->SetTexture(ShaderStage::Pixel, 7, GetTexture(material.GetTexture(MaterialTexture::Transparency)));
    }
}

static void BindPart(InstanceDrawState &state, const InstancedPart &part, const MaterialRecord &material, bool bends)
{
    if (&material != state.mMaterial)
    {
        state.mMaterial = &material;
        if (state.mIsShadow)
        {
            BindShadowMaterial(material);
        }
        else
        {
            MaterialRecord drawn = material;
            drawn.mBlend =
                material.IsTranslucent() ? MaterialBlend::Opaque : material.mBlend; // they have no later pass
            BindMaterialPair(ComputeShaderKey(&drawn, nullptr, false), &drawn, nullptr);
            ApplyDrawBlendState(&drawn);
        }
    }
    const u32 flags = part.mFlags | (bends ? 1u << 31 : 0);
    if (flags != state.mFlags)
    {
        state.mFlags = flags;
        const InstanceFlagParams params = {(part.mFlags & InstancedPart::TurnsToCamera) != 0, bends};
        gContext->Update(sResources.mFlags, &params, sizeof(params));
        RasterState raster = kWorldRaster;
        raster.mCull = part.mFlags & InstancedPart::IsTwoSided ? CullMode::None : CullMode::Back;
        if (!state.mIsShadow)
        {
            gContext->SetRaster(raster);
        }
    }
}

static bool IsPartDrawn(const MaterialRecord *material, bool isShadow)
{
    return material && (isShadow ? !MaterialExcludedFromShadows(*material) : !IsMaterialHidden(*material));
}

/// Returns the number of instances within the part's distances. first: the first of them.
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
        if (count == 0 || !isInBuffer || !IsPartDrawn(material, state.mIsShadow))
        {
            continue;
        }
        BindPart(state, part, *material, mesh.mFlags & InstancedMesh::kBends);
        gContext->SetVertexBuffer(
            1, state.mIsShadow ? geometry.mShadowInstances : geometry.mInstances, kStride, first * kStride);
        gContext->DrawIndexed(part.mIndexCount, part.mFirstIndex, part.mBaseVertex, count);
    }
}

static void DrawMeshLists(const DynamicArray<InstanceList> &lists, InstanceDrawState state)
{
    u32 start = 0;
    for (u32 mesh = 0; mesh < lists.GetCount(); ++mesh)
    {
        DrawMeshList(state, GetInstancedMeshes().mMeshes[mesh], lists[mesh], start);
        start += lists[mesh].mCount;
    }
}

void InstancesPass()
{
    FinishInstanceCulling();
    const InstancedMeshSet &set = GetInstancedMeshes();
    if (set.mVisibleCount > 0 && FillInstanceBuffer(GetInstancedGeometry().mInstances, set.mLists))
    {
        BeginInstances();
        DrawMeshLists(set.mLists, {});
    }
}

void PrepareInstanceShadowDraws()
{
    BeginInstanceShadows({});
    gContext->SetShader(ShaderStage::Vertex, sResources.mShadowVertex);
    gContext->SetShader(ShaderStage::Pixel, nullptr);
    gContext->PrepareDraws();
    gContext->SetShader(ShaderStage::Vertex, sResources.mShadowTexturedVertex);
    gContext->SetShader(ShaderStage::Pixel, GetWorldShaderSet().mShadowAlphaTestPixel);
    gContext->PrepareDraws();
}

void DrawInstanceShadows(const Matrix4 &lightViewProjection, u8 layers)
{
    const InstancedMeshSet &set = GetInstancedMeshes();
    if (IsRenderFeatureOn(RenderFeature::Instances) && ListInstanceShadows(layers) &&
        FillInstanceBuffer(GetInstancedGeometry().mShadowInstances, set.mShadowLists))
    {
        BeginInstanceShadows(lightViewProjection);
        DrawMeshLists(set.mShadowLists, {.mIsShadow = true});
    }
}
}
