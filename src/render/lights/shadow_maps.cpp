#include "render/lights/shadow_maps.h"

#include "render/core/options.h"
#include "render/core/states.h"
#include "render/models/model_shadows.h"
#include "render/world/instanced_drawing.h"
#include "render/world/world_shadows.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
namespace
{
/// The layout in shaders/render/lights.hlsli.
struct ShadowReadConstants
{
    u32 mSamples;
    f32 mSpread;
};
}

static Ref<Sampler> sSampler;
static Ref<GraphicsBuffer> sReadConstants;

void ShadowMaps::Create(Maps &maps) const
{
    maps = {};
    maps.mTexture = GraphicsDevice::CreateTexture({.mWidth = mSize,
                                                   .mHeight = mSize,
                                                   .mLayers = mLayers,
                                                   .mFormat = PixelFormat::R32Typeless,
                                                   .mBind = kBindTexture | kBindDepth,
                                                   .mCube = mIsCube});
    if (!maps.mTexture)
    {
        return;
    }
    for (u32 layer = 0; layer < mLayers; ++layer)
    {
        maps.mDepthViews[layer] = GraphicsDevice::CreateView(
            maps.mTexture, {.mUse = kBindDepth, .mFormat = PixelFormat::D32Float, .mFirstLayer = layer, .mLayers = 1});
    }
    maps.mView = GraphicsDevice::CreateView(maps.mTexture, {.mUse = kBindTexture, .mFormat = PixelFormat::R32Float});
}

bool ShadowMaps::Prepare(u32 size, u32 layers, bool isCube)
{
    if (size == mSize && layers == mLayers && isCube == mIsCube)
    {
        return false;
    }
    mSize = size;
    mLayers = layers;
    mIsCube = isCube;
    mAll = {};
    Create(mWorld);
    return true;
}

void ShadowMaps::Begin(const Maps &maps, u32 layer) const
{
    const f32 size = static_cast<f32>(mSize);
    gContext->SetTargets(nullptr, 0, maps.mDepthViews[layer]);
    gContext->SetViewport({.mWidth = size, .mHeight = size});
    SetBlendMode(BlendMode::Off);
    gContext->SetDepth();
    gContext->SetRaster(mRasters[layer]);
}

void ShadowMaps::DrawWorld(u32 layer, const Matrix4 &viewProjection, const RasterState &raster)
{
    mViewProjections[layer] = viewProjection;
    mRasters[layer] = raster;
    Begin(mWorld, layer);
    gContext->ClearDepth(mWorld.mDepthViews[layer], 1, 0);
    DrawWorldShadows(viewProjection, static_cast<u8>(1 << layer));
    DrawInstanceShadows(viewProjection, static_cast<u8>(1 << layer));
}

void ShadowMaps::PrepareDraws()
{
    Begin(mWorld, 0);
    PrepareWorldShadowDraws();
    PrepareInstanceShadowDraws();
    BeginModelShadows({});
    gContext->PrepareDraws();
}

/// Returns false if there is no memory for the copy.
bool ShadowMaps::CopyWorld()
{
    if (!mAll.mTexture)
    {
        Create(mAll);
    }
    gContext->Copy(mAll.mTexture, mWorld.mTexture);
    return mAll.mView != nullptr;
}

void ShadowMaps::DrawCaster(u32 layer, ModelInstance &model, bool isFirst) const
{
    if (isFirst)
    {
        Begin(mAll, layer);
        BeginModelShadows(mViewProjections[layer]);
    }
    SubmitModelShadow(model);
}

void BindShadowReadState()
{
    constexpr u32 kSamplerSlot = 9;
    constexpr u32 kConstantSlot = 5;
    static constexpr ShadowReadConstants kFilters[] = {{0, 0}, {8, 2.5f}, {12, 4}, {20, 6}, {32, 9}};
    const auto level = std::min(static_cast<u32>(GetEffectiveShadowFiltering()), u32(std::size(kFilters)) - 1);
    gContext->Update(sReadConstants, &kFilters[level], sizeof(ShadowReadConstants));
    gContext->SetConstants(ShaderStage::Pixel, kConstantSlot, sReadConstants);
    gContext->SetSampler(ShaderStage::Pixel, kSamplerSlot, sSampler);
}

void CreateShadowMapResources()
{
    sSampler = GraphicsDevice::CreateSampler({.mCompare = CompareTest::LessEqual});
    sReadConstants =
        GraphicsDevice::CreateBuffer(sizeof(ShadowReadConstants), kBindConstant, BufferUsage::Default, nullptr, 2);
    CreateWorldShadowResources();
}

void ReleaseShadowMapResources()
{
    ReleaseWorldShadowResources();
    sSampler = {};
    sReadConstants = {};
}
}
