#include "render/lights/deferred_lighting.h"

#include "render/core/material_states.h"
#include "render/core/passes.h"
#include "render/core/states.h"
#include "render/core/targets.h"
#include "render/core/view.h"
#include "render/lights/lamp_shadows.h"
#include "render/lights/light_culling.h"
#include "render/lights/light_volumes.h"
#include "render/lights/shadow_cascades.h"
#include "render/lights/shadow_casters.h"
#include "render/lights/shadow_maps.h"
#include "render/screen/world_shaders.h"
#include "resources/textures/texture_views.h"
#include "shaders/render.h"

#include <cstddef>

namespace Kovra
{
namespace
{
// Constants, as shaders/render/point_light.hlsl, projected_light.hlsl and sunlight.hlsl have them.

/// From a pixel to its ray.
struct ScreenParams
{
    Vector2 mTanHalfFov;
    Vector2 mTwoOverSize;
};

struct PointParams
{
    ScreenParams mScreen;
    Vector3 mPosition;
    f32 mRadius;
    Matrix4 mOrientation;
    Matrix4 mClipBox; // from a cube of -1 to 1
    Vector3 mBackwards;
    f32 mInverseRadius;
    f32 mFalloffScale;
    f32 mFalloffPower;
    f32 mConeOffset;
    f32 mConeScale;
    Vector3 mColour;
    u32 mHasCone;
    f32 mMeshHalfAngle;
    f32 mInverseCubeLerpDistance;
    u32 mHasCube;
    u32 mHasSecondCube;
    f32 mMeshRadius;
    Vector2 mShadowDepthProjection;
    f32 mShadowStrength;
};
static_assert(sizeof(PointParams) == 240 && offsetof(PointParams, mColour) == 192);

struct ProjectorParams
{
    ScreenParams mScreen;
    Matrix4 mViewToPicture;
    Vector4 mDirection;
    Vector2 mDetailOffset;
    Vector2 mDetailScale;
    Vector3 mPosition;
    u32 mHasTexture;
    Vector3 mColour;
    f32 mDistanceFade;
    f32 mFalloffScale;
    f32 mFalloffPower;
    f32 mConeOffset;
    f32 mConeScale;
    f32 mNear;
    f32 mInverseDepth;
    f32 mShadowStrength;
    u32 mHasDetailTexture;
};
static_assert(sizeof(ProjectorParams) == 176 && offsetof(ProjectorParams, mColour) == 128);

struct SunlightParams
{
    Vector4 mTowardsSun;
    Vector4 mColour; // and the mean of the sun's three channels
    ScreenParams mScreen;
    f32 mShadowStrength;
    f32 mUnused[3] = {};
    SunShadowParams mShadow;
};
static_assert(offsetof(SunlightParams, mShadow) == 64);

struct LightingResources
{
    Ref<GraphicsBuffer> mPointParams;
    Ref<GraphicsBuffer> mProjectorParams;
    Ref<GraphicsBuffer> mSunlightParams;
    Ref<Shader> mPlainPointPixel;
    Ref<Shader> mCubePointPixel;
    Ref<Shader> mProjectorPixel;
    Ref<Shader> mSpotPixel;
    Ref<Shader> mSunPixel;
};

constexpr u32 kParamsSlot = 4;
constexpr u32 kProjectorTextureSlot = 1; // and the next
constexpr u32 kDepthSlot = 28;
constexpr u32 kGBufferSlot = 24;     // and the next
constexpr u32 kCubeTextureSlot = 26; // and the next
constexpr u32 kSunShadowSlot = 26;
constexpr u32 kCubeShadowSlot = 29;
constexpr u32 kProjectorShadowSlot = 3;

/// The material lookup texture holds halves, so that it reaches up to 2.
constexpr f32 kLookupScale = 2;

constexpr u8 kSunStencil = 2;
constexpr StencilFace kWhereUnmarked = {.mCompare = CompareTest::Equal};
/// All that is neither sky nor lit by a shadow cascade.
constexpr DepthState kCascadeRestState = {.mTest = false,
                                          .mWrite = false,
                                          .mStencil = true,
                                          .mReadMask = kSunStencil | kSkyStencil,
                                          .mWriteMask = 0,
                                          .mFront = kWhereUnmarked,
                                          .mBack = kWhereUnmarked};
}

static LightingResources sResources;

static ScreenParams GetScreenParams()
{
    const RenderView &view = GetCurrentView();
    const FrameSize &size = GetFrameSize();
    return {{view.mHorizontal.mTangent, view.mVertical.mTangent}, {1 / size.mHalfWidth, 1 / size.mHalfHeight}};
}

template <class Params>
static void BindParams(GraphicsBuffer *buffer, const Params &params)
{
    gContext->Update(buffer, &params, sizeof(params));
    gContext->SetConstants(ShaderStage::Vertex, kParamsSlot, buffer);
    gContext->SetConstants(ShaderStage::Pixel, kParamsSlot, buffer);
}

static void BindTexturePair(u32 slot, TextureView *first, TextureView *second)
{
    gContext->SetTexture(ShaderStage::Pixel, slot, first);
    gContext->SetTexture(ShaderStage::Pixel, slot + 1, second);
}

/// Returns null if there is no texture, or if it is of the other kind, such as the white one that replaces a missing
/// cube.
static TextureView *FindLightTexture(i32 texture, bool isCube)
{
    TextureView *view = texture == kNoTexture ? nullptr : GetTexture(texture);
    return view && view->GetTexture()->GetDesc().mCube == isCube ? view : nullptr;
}

static Matrix4 GetClipBoxMatrix(const RenderLight &light)
{
    const Matrix3 axes = MatrixFromQuaternion(light.mClipRotation);
    const Vector3 half = light.mClipBox.GetHalfExtents();
    return MakeTransform(MatrixFromAxes(axes.GetRight() * half.x, axes.GetDown() * half.y, axes.GetForward() * half.z),
                         light.mClipBox.GetCentre());
}

static void DrawPointLight(const VisibleLight &visible)
{
    const RenderLight &light = *visible.mLight;
    const LightVolume volume = ChooseLightVolume(light, GetCurrentView());
    const LampShadow shadow = GetLampShadow(light);
    TextureView *cube = FindLightTexture(light.mCubeTexture, true);
    TextureView *secondCube = FindLightTexture(light.mCubeTexture2, true);
    const PointParams params = {
        .mScreen = GetScreenParams(),
        .mPosition = light.mPosition,
        .mRadius = light.mRange,
        .mOrientation = MakeTransform(light.mOrientation, {}),
        .mClipBox = light.Has(RenderLight::ClipBox) ? GetClipBoxMatrix(light) : Matrix4(),
        .mBackwards = -light.GetDirection(),
        .mInverseRadius = 1 / light.mRange,
        .mFalloffScale = light.mFalloffScale,
        .mFalloffPower = light.mFalloffPower,
        .mConeOffset = light.mConeOffset,
        .mConeScale = light.mConeScale,
        .mColour = light.mColour * (kLookupScale * visible.mDistanceFade * GetLampGlow(light)),
        .mHasCone = light.Has(RenderLight::LimitCone),
        .mMeshHalfAngle = volume.mHalfAngle,
        .mInverseCubeLerpDistance = 1 / light.mCubeLerpDistance,
        .mHasCube = cube != nullptr,
        .mHasSecondCube = secondCube != nullptr,
        .mMeshRadius = volume.mRadius,
        .mShadowDepthProjection = shadow.mDepthProjection,
        .mShadowStrength = shadow.mStrength,
    };
    BindParams(sResources.mPointParams, params);
    BindTexturePair(kCubeTextureSlot, cube, secondCube);
    gContext->SetTexture(ShaderStage::Pixel, kCubeShadowSlot, shadow.mMap);
    DrawLightVolume(light, volume, cube ? sResources.mCubePointPixel : sResources.mPlainPointPixel);
}

static void DrawProjectedLight(const VisibleLight &visible)
{
    const RenderLight &light = *visible.mLight;
    const Vector3 direction = light.GetDirection();
    const LampShadow shadow = GetLampShadow(light);
    TextureView *picture = FindLightTexture(light.mProjectorTexture, false);
    TextureView *detail = FindLightTexture(light.mDetailTexture, false);
    const ProjectorParams params = {
        .mScreen = GetScreenParams(),
        .mViewToPicture = GetViewWorldMatrix(GetCurrentView()) * GetWorldToPicture(light),
        .mDirection = {direction.x, direction.y, direction.z, 0},
        .mDetailOffset = {light.mDetailOffset.x, -light.mDetailOffset.y},
        .mDetailScale = light.mDetailScale,
        .mPosition = light.mPosition,
        .mHasTexture = picture != nullptr,
        .mColour = light.GetShownColour(),
        .mDistanceFade = kLookupScale * visible.mDistanceFade * GetLampGlow(light),
        .mFalloffScale = light.mFalloffScale,
        .mFalloffPower = light.mFalloffPower,
        .mConeOffset = light.mConeOffset,
        .mConeScale = light.mConeScale,
        .mNear = light.mNearDistance,
        .mInverseDepth = GetInverseLightDepth(light),
        .mShadowStrength = shadow.mStrength,
        .mHasDetailTexture = detail != nullptr,
    };
    BindParams(sResources.mProjectorParams, params);
    BindTexturePair(kProjectorTextureSlot, picture, detail);
    gContext->SetTexture(ShaderStage::Pixel, kProjectorShadowSlot, shadow.mMap);
    DrawLightVolume(light,
                    ChooseLightVolume(light, GetCurrentView()),
                    light.Has(RenderLight::SpotCone) ? sResources.mSpotPixel : sResources.mProjectorPixel);
}

static void DrawDirectionalLight(const RenderLight &sun)
{
    const Vector3 towards = -sun.GetDirection();
    const Vector3 colour = sun.mColour * kLookupScale;
    const SunlightParams params = {
        .mTowardsSun = {towards.x, towards.y, towards.z, 0},
        .mColour = {colour.x, colour.y, colour.z, Dot3(sun.mColour, {1, 1, 1}) / 3},
        .mScreen = GetScreenParams(),
        .mShadowStrength = GetSunShadowStrength(sun),
        .mShadow = GetSunShadowParams(),
    };
    BindParams(sResources.mSunlightParams, params);
    gContext->SetTexture(ShaderStage::Pixel, kSunShadowSlot, GetSunShadowMaps());
    BindFullScreenTriangle();
    gContext->SetDepth(kCascadeRestState, 0);
    gContext->SetShader(ShaderStage::Pixel, sResources.mSunPixel);
    gContext->Draw(3);
}

static void BeginLightDraws()
{
    SetBlendMode(BlendMode::Additive);
    BindMaterialLookupTexture();
    gContext->SetTarget(GetGBufferTarget(0), GetReadOnlyDepthTarget());
    gContext->SetTexture(ShaderStage::Pixel, kDepthSlot, GetDepthView());
    BindTexturePair(kGBufferSlot, GetGBuffer1View(), GetGBuffer2View());
    BindShadowReadState();
}

static void EndLightDraws()
{
    for (const u32 slot : {kProjectorTextureSlot, kGBufferSlot, kCubeTextureSlot})
    {
        BindTexturePair(slot, nullptr, nullptr);
    }
    for (const u32 slot : {kDepthSlot, kCubeShadowSlot, kProjectorShadowSlot})
    {
        gContext->SetTexture(ShaderStage::Pixel, slot, nullptr);
    }
    gContext->SetDepth();
    gContext->SetRaster();
    BindLightTargetPass();
}

void BindLightTargetPass()
{
    gContext->SetTarget(GetGBufferTarget(0), GetDepthTarget());
}

void DeferredLightingPass()
{
    const VisibleLights &visible = GetVisibleLights();
    BeginLightDraws();
    for (const VisibleLight &light : visible.mPointLights)
    {
        DrawPointLight(light);
    }
    for (const VisibleLight &light : visible.mProjectedLights)
    {
        DrawProjectedLight(light);
    }
    if (visible.mSun && IsRenderFeatureOn(RenderFeature::CSM))
    {
        DrawDirectionalLight(*visible.mSun);
    }
    EndLightDraws();
    FreeVisibleLights();
    ForgetShadowCasters();
}

void CreateLightingResources()
{
    const auto makeConstants = [](u32 size)
    {
        constexpr u32 kLamps = 32; // in two frames
        return GraphicsDevice::CreateBuffer(size, kBindConstant, BufferUsage::Default, nullptr, kLamps);
    };
    sResources = {
        .mPointParams = makeConstants(sizeof(PointParams)),
        .mProjectorParams = makeConstants(sizeof(ProjectorParams)),
        .mSunlightParams = makeConstants(sizeof(SunlightParams)),
        .mPlainPointPixel = GraphicsDevice::CreateShader(Shaders::PointLightPixel),
        .mCubePointPixel = GraphicsDevice::CreateShader(Shaders::CubePointLightPixel),
        .mProjectorPixel = GraphicsDevice::CreateShader(Shaders::ProjectorPixel),
        .mSpotPixel = GraphicsDevice::CreateShader(Shaders::SpotLightPixel),
        .mSunPixel = GraphicsDevice::CreateShader(Shaders::SunlightPixel),
    };
    CreateLightVolumes();
    CreateShadowMapResources();
}

void ReleaseLightingResources()
{
    FreeLampShadows();
    FreeSunShadows();
    ReleaseShadowMapResources();
    ReleaseLightVolumes();
    sResources = {};
}
}
