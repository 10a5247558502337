#include "render/lights/shadow_maps.h"

#include "render/core/states.h"
#include "render/models/model_shadows.h"
#include "render/world/instanced_drawing.h"
#include "render/world/world_shadows.h"

namespace Kovra
{
static Ref<Sampler> sSampler;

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

/// False when there is no memory for the copy.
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

void BindShadowSampler()
{
    constexpr u32 kSlot = 9;
    gContext->SetSampler(ShaderStage::Pixel, kSlot, sSampler);
}

void CreateShadowMapResources()
{
    sSampler = GraphicsDevice::CreateSampler({.mCompare = CompareTest::LessEqual});
    CreateWorldShadowResources();
}

void ReleaseShadowMapResources()
{
    ReleaseWorldShadowResources();
    sSampler = {};
}
}
