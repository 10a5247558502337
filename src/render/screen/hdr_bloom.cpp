#include "render/screen/hdr_bloom.h"

#include "render/core/display.h"
#include "render/core/render_lock.h"
#include "render/core/states.h"
#include "render/core/targets.h"
#include "render/core/view.h"
#include "render/screen/effects.h"
#include "render/screen/tone_mapping.h"
#include "shaders/render.h"

#include <algorithm>

namespace Kovra
{
namespace
{
/// As the shaders have it.
struct HDRBloomConstants
{
    Vector4 mQuarterSize;
    Vector4 mBloomSize;
    Vector4 mSceneSize;
    Vector4 mBlur;
    Vector4 mScale;
};

struct BloomResources
{
    Ref<Shader> mBrightPixel;
    Ref<Shader> mDownSamplePixel;
    Ref<Shader> mIterationPixel;
    Ref<GraphicsBuffer> mConstants;
    Ref<GraphicsBuffer> mIterationConstants;
    TextureViews mQuarter; // made when they are first needed
    TextureViews mBloom[2];
};
}

static constexpr u32 kBloomHeight = 180;
static constexpr u32 kMostPasses = 32; // level data says how many

static BloomResources sBloom;

static void ResetHdrBloomTargets()
{
    sBloom.mQuarter = {};
    sBloom.mBloom[0] = {};
    sBloom.mBloom[1] = {};
}

void CreateHdrBloomResources()
{
    const RenderLockScope lock;
    sBloom.mBrightPixel = GraphicsDevice::CreateShader(Shaders::BloomBrightPixel);
    sBloom.mDownSamplePixel = GraphicsDevice::CreateShader(Shaders::BloomDownSamplePixel);
    sBloom.mIterationPixel = GraphicsDevice::CreateShader(Shaders::BloomIterationPixel);
    sBloom.mConstants = GraphicsDevice::CreateBuffer(sizeof(HDRBloomConstants), kBindConstant, BufferUsage::Default);
    sBloom.mIterationConstants = GraphicsDevice::CreateBuffer(sizeof(f32), kBindConstant, BufferUsage::Default);
    AddResizeListener(ResetHdrBloomTargets);
}

void ReleaseHdrBloomResources()
{
    const RenderLockScope lock;
    RemoveResizeListener(ResetHdrBloomTargets);
    sBloom = {};
}

static void CreateTarget(TextureViews &views, i32 width, i32 height)
{
    CreateTextureViews(views,
                       {.mWidth = static_cast<u32>(std::max(width, 1)),
                        .mHeight = static_cast<u32>(std::max(height, 1)),
                        .mFormat = PixelFormat::RGBA16Float,
                        .mBind = kBindTexture | kBindTarget});
}

/// False without memory.
static bool CreateHdrBloomTargets()
{
    const FrameSize &size = GetFrameSize();
    const i32 height = static_cast<i32>(kBloomHeight);
    CreateTarget(sBloom.mQuarter, size.mWidth / 4, size.mHeight / 4);
    CreateTarget(sBloom.mBloom[0], size.mWidth * height / size.mHeight, height);
    CreateTarget(sBloom.mBloom[1], size.mWidth * height / size.mHeight, height);
    return sBloom.mQuarter.mTargetView && sBloom.mBloom[0].mTargetView && sBloom.mBloom[1].mTargetView;
}

static void DrawStep(Shader *shader, const TextureViews &target, u32 slot, TextureView *source)
{
    const TextureDesc &size = target.mTexture->GetDesc();
    gContext->SetTarget(target.mTargetView);
    gContext->SetViewport({.mWidth = static_cast<f32>(size.mWidth), .mHeight = static_cast<f32>(size.mHeight)});
    gContext->SetTexture(ShaderStage::Pixel, slot, source);
    DrawFullScreenTriangle(shader);
    gContext->SetTexture(ShaderStage::Pixel, slot, nullptr);
}

static void BindBloomConstants(const ViewTuningBlock &tuning)
{
    const HDRBloomConstants constants = {.mQuarterSize = MakeSizeConstants(sBloom.mQuarter.mTexture),
                                         .mBloomSize = MakeSizeConstants(sBloom.mBloom[0].mTexture),
                                         .mSceneSize = MakeSizeConstants(GetGBufferView(0)->GetTexture()),
                                         .mBlur = {tuning.mBloomParam0, tuning.mBloomParam1, tuning.mBloomParam2, 0},
                                         .mScale = {1 / kBloomScale,
                                                    tuning.mBloomIntensity * kBloomScale,
                                                    tuning.mKeyValue,
                                                    tuning.mDynamicExposure ? 0 : tuning.mFixedLuminance}};
    gContext->Update(sBloom.mConstants, &constants, sizeof(constants));
    gContext->SetConstants(ShaderStage::Pixel, 1, sBloom.mConstants);
    gContext->SetConstants(ShaderStage::Pixel, 2, sBloom.mIterationConstants);
}

void DrawHdrBloom()
{
    const ViewTuningBlock &tuning = GetCurrentView().mTuning;
    if (!sBloom.mIterationPixel || !tuning.mBloomEnabled || tuning.mBloomIntensity == 0 ||
        (!sBloom.mQuarter.mTexture && !CreateHdrBloomTargets()))
    {
        return;
    }
    const TargetScope targets;
    BindBloomConstants(tuning);
    SetBlendMode(BlendMode::Off);
    gContext->SetTexture(ShaderStage::Pixel, 3, GetAdaptedLuminance());
    DrawStep(sBloom.mBrightPixel, sBloom.mQuarter, 0, GetGBufferView(0));
    gContext->SetTexture(ShaderStage::Pixel, 3, nullptr);
    DrawStep(sBloom.mDownSamplePixel, sBloom.mBloom[0], 2, sBloom.mQuarter.mShaderView);
    u32 last = 0;
    for (u32 pass = 0; pass < std::min(tuning.mBloomPasses, kMostPasses); ++pass)
    {
        const f32 step = static_cast<f32>(pass + 1);
        gContext->Update(sBloom.mIterationConstants, &step, sizeof(step));
        DrawStep(sBloom.mIterationPixel, sBloom.mBloom[1 - last], 1, sBloom.mBloom[last].mShaderView);
        last = 1 - last;
    }
    SetBloomPicture(sBloom.mBloom[last].mShaderView);
}
}
