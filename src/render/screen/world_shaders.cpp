#include "render/screen/world_shaders.h"

#include "shaders/render.h"

namespace Kovra
{
static WorldShaderSet sWorld;
static FogShaderSet sFog;
static SkyShaderSet sSky;

const WorldShaderSet &GetWorldShaderSet()
{
    return sWorld;
}

const FogShaderSet &GetFogShaderSet()
{
    return sFog;
}

const SkyShaderSet &GetSkyShaderSet()
{
    return sSky;
}

template <class Constants>
static Ref<GraphicsBuffer> CreateConstants(const Constants &initial)
{
    return GraphicsDevice::CreateBuffer(sizeof(Constants), kBindConstant, BufferUsage::Dynamic, &initial);
}

void CreateWorldShaderSet()
{
    static constexpr VertexElement kElements[] = {
        {"POSITION", 0, PixelFormat::RGB32Float},
        {"COLOR", 1, PixelFormat::RGBA8Unorm}, // as it was stored
        {"NORMAL", 0, PixelFormat::RGBA16Snorm},
        {"TANGENT", 0, PixelFormat::RGBA16Snorm},
        {"TANGENT", 1, PixelFormat::RGBA16Snorm},
        {"TEXCOORD", 0, PixelFormat::RGBA32Float},
        {"TEXCOORD", 1, PixelFormat::RGBA32Float},
        {"COLOR", 0, PixelFormat::RGBA8Unorm, 1}, // as it is now: see WorldBuffer
    };
    sWorld.mLayout = GraphicsDevice::CreateLayout(kElements, sizeof(kElements) / sizeof(VertexElement));
    sWorld.mVertex = GraphicsDevice::CreateShader(Shaders::WorldVertex);
    sWorld.mShadowVertex = GraphicsDevice::CreateShader(Shaders::WorldShadowVertex);
    sWorld.mShadowTexturedVertex = GraphicsDevice::CreateShader(Shaders::WorldShadowTexturedVertex);
    sWorld.mShadowAlphaTestPixel = GraphicsDevice::CreateShader(Shaders::ShadowAlphaTestPixel);
    sWorld.mShadowTextureConstants = CreateConstants(Vector4());
    sWorld.mWaterVertex = GraphicsDevice::CreateShader(Shaders::WaterVertex);
    sWorld.mWaterPixel = GraphicsDevice::CreateShader(Shaders::WaterPixel);
    sWorld.mWaterConstants = CreateConstants(WaterConstants());
}

void CreateFogShaderSet()
{
    constexpr u32 kTableSize = 128;
    sFog.mPixel = GraphicsDevice::CreateShader(Shaders::FogPixel);
    sFog.mConstants = CreateConstants(FogConstants());
    sFog.mTable =
        GraphicsDevice::CreateTexture({.mWidth = kTableSize, .mFormat = PixelFormat::R16Unorm, .mDimension = 1});
    if (sFog.mTable)
    {
        sFog.mTableView = GraphicsDevice::CreateView(sFog.mTable);
    }
    gContext->SetConstants(ShaderStage::Pixel, 12, sFog.mConstants);
    gContext->SetTexture(ShaderStage::Pixel, 30, sFog.mTableView);
}

void CreateSkyShaderSet()
{
    sSky.mVertex = GraphicsDevice::CreateShader(Shaders::SkyVertex);
    sSky.mPixel = GraphicsDevice::CreateShader(Shaders::SkyPixel);
    sSky.mConstants = CreateConstants(SkyboxConstants());
}

void ReleaseWorldShaderSet()
{
    sWorld = {};
}

void ReleaseFogShaderSet()
{
    sFog = {};
}

void ReleaseSkyShaderSet()
{
    sSky = {};
}
}
