#pragma once

// Shaders and constants of the world, the sky and the fog. Created with the renderer.

#include "core/maths/matrix.h"
#include "platform/graphics/graphics.h"

#include <cstddef>

namespace Kovra
{
struct WorldShaderSet
{
    Ref<VertexLayout> mLayout; // of the world's vertices, 72 bytes each
    Ref<Shader> mVertex;       // gives materials what they need: MaterialInput in shaders/shared.hlsli

    // For shadow maps: with the map's view and projection at vertex slot 11. Alpha tests also take
    // mShadowTextureConstants at slot 12, and the transparency map at pixel slot 7.
    Ref<Shader> mShadowVertex;
    Ref<Shader> mShadowTexturedVertex;
    Ref<Shader> mShadowAlphaTestPixel;
    Ref<GraphicsBuffer> mShadowTextureConstants; // 16 bytes: offsets (u, v) of the first and the second material

    // WaterConstants at slot 1 of both stages.
    Ref<Shader> mWaterVertex;
    Ref<Shader> mWaterPixel;
    Ref<GraphicsBuffer> mWaterConstants;
};

// World and models: corners run counter-clockwise.
inline constexpr RasterState kWorldRaster = {.mFrontCounterClockwise = true};
inline constexpr RasterState kWorldDecalRaster = {.mFrontCounterClockwise = true, .mBias = -192, .mSlopeBias = -1.3f};
inline constexpr RasterState kWaterRaster = {.mCull = CullMode::None, .mFrontCounterClockwise = true};
inline constexpr DepthState kWaterDepth = {.mWrite = false};

/// Colours of 0.5 leave reflection and refraction as they are.
struct WaterConstants
{
    Vector3 mScroll1 = {0, 0, 1}; // offset of the ripples, their scale
    f32 mUnused1 = 0;
    Vector3 mScroll2 = {0, 0, 1};
    f32 mUnused2 = 0;
    Vector4 mFogColour = {0.25f, 0.25f, 0.25f, 0.25f};
    Vector4 mReflectionColour = {0.5f, 0.5f, 0.5f, 0.5f};
    Vector4 mRefractionColour = {0.5f, 0.5f, 0.5f, 0.5f};
    f32 mFogScale = 1;
    f32 mDepthScale = 5; // 5 / metres of water through which one can't see
    f32 mRippleScale = 1;
    f32 mDistortionScale = 1;
    Vector3 mWavesX = {0, 1, 0}; // height in metres, waves along x, their movement
    u32 mUseNormalMap = 0;
    u32 mDualNormalMap = 0;
    Vector3 mWavesZ = {0, 1, 0};
    u32 mUseTransparencyMap = 0;
};
static_assert(offsetof(WaterConstants, mWavesZ) == 116 && offsetof(WaterConstants, mUseTransparencyMap) == 128);

/// The constants are at slot 12 and the table at slot 30 of every pixel shader. Restore these slots if you change them.
struct FogShaderSet
{
    Ref<Shader> mPixel; // over the picture: the depth view at slot 0, blended by alpha
    Ref<GraphicsBuffer> mConstants;
    Ref<Texture> mTable; // 128 amounts from the near distance to the far one
    Ref<TextureView> mTableView;
};

struct FogConstants
{
    Vector3 mColour;
    f32 mNear = 0; // metres
    f32 mInverseDepth = 1;
    f32 mFarClip = 2000;
    u32 mEnabled = 0;
    u32 mUnused = 0;
    Vector4 mGlowDirections[2]; // direction in which a sun's light travels; w: how narrow its glow is
    Vector4 mGlowColours[2];    // w: 0 to 1, how much of it shows
};
static_assert(offsetof(FogConstants, mGlowDirections) == 32 && sizeof(FogConstants) == 96);

struct SkyShaderSet
{
    Ref<Shader> mVertex; // three vertices without a buffer, just before the far end of the depth range
    Ref<Shader> mPixel;
    Ref<GraphicsBuffer> mConstants; // slot 3 of both stages
};

/// Marks the sky's pixels with the stencil reference, which must be kSkyStencil.
inline constexpr u8 kSkyStencil = 4;
inline constexpr StencilFace kReplaceStencil = {.mPass = StencilOp::Replace};
inline constexpr DepthState kSkyDepth = {.mWrite = false,
                                         .mCompare = CompareTest::LessEqual,
                                         .mStencil = true,
                                         .mReadMask = kSkyStencil,
                                         .mWriteMask = kSkyStencil,
                                         .mFront = kReplaceStencil,
                                         .mBack = kReplaceStencil};

/// The defaults are a black sky without haze and suns.
struct SkyboxConstants
{
    Matrix4 mFrustumToCamera; // inverse of view without position * projection
    Vector4 mColour;
    Vector4 mHazeColour1;
    Vector4 mHazeColour2;
    Vector4 mSunDirection1; // direction in which its light travels
    Vector4 mSunColour1;
    Vector4 mSunDirection2;
    Vector4 mSunColour2;
    f32 mHazePower1 = 1;
    f32 mHazePower2 = 1;
    f32 mSunPower1 = 1;
    f32 mSunPower2 = 1;
    f32 mDistance = 2500; // metres
    u32 mDisableHaze = 1;
    u32 mDisableHaze2 = 1;
    u32 mMirrorBelowHorizon = 0;
    u32 mMirrorBelowHorizon2 = 0;
    u32 mDisableSun = 1;
    u32 mDisableSun2 = 1;
    u32 mUnused = 0;
};
static_assert(offsetof(SkyboxConstants, mDistance) == 192 && sizeof(SkyboxConstants) == 224);

const WorldShaderSet &GetWorldShaderSet();
const FogShaderSet &GetFogShaderSet();
const SkyShaderSet &GetSkyShaderSet();

void CreateWorldShaderSet();
void CreateFogShaderSet();
void CreateSkyShaderSet();
void ReleaseWorldShaderSet();
void ReleaseFogShaderSet();
void ReleaseSkyShaderSet();
}
