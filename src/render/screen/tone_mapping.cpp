#include "render/screen/tone_mapping.h"

#include "core/time/frame_timer.h"
#include "render/core/display.h"
#include "render/core/passes.h"
#include "render/core/states.h"
#include "render/core/targets.h"
#include "render/core/view.h"
#include "shaders/render.h"

#include <algorithm>
#include <cstddef>

namespace Kovra
{
namespace
{
/// The shaders' layout.
struct ToneMapConstants
{
    MeteringWindow mWindow;
    Vector2 mLevels; // factor and offset that turn black level and white point into 0 and white point
    f32 mAdaptation = 1;
    f32 mMinLuminance = 0;
    f32 mMaxLuminance = 0;
    f32 mKeyValue = 0;
    f32 mSquaredWhitePoint = 0;
    f32 mFixedLuminance = 0;
    u32 mDynamicExposure = 0;
    f32 mBloom = 0;
};
static_assert(offsetof(ToneMapConstants, mMaxLuminance) == 32 && offsetof(ToneMapConstants, mBloom) == 52);

constexpr u32 kLargeSize = 64; // of the steps from the scene to one value
constexpr u32 kSmallSize = 16;

struct ToneMapResources
{
    Ref<Shader> mQuarterPixel;
    Ref<Shader> mMeasurePixel;
    Ref<Shader> mReducePixel;
    Ref<Shader> mAveragePixel;
    Ref<Shader> mAdaptPixel;
    Ref<Shader> mToneMapPixel;
    Ref<GraphicsBuffer> mConstants;
    TextureViews mQuarter; // of the scene's width and height
    TextureViews mLarge;
    TextureViews mSmall;
    TextureViews mAdapted[2]; // of this frame and of the one before
    u32 mCurrent = 0;         // the one that is written next
    Ref<TextureView> mBloom;
};
}

static ToneMapResources sTone;

static void CreateValues(TextureViews &views, u32 size)
{
    CreateTextureViews(
        views,
        {.mWidth = size, .mHeight = size, .mFormat = PixelFormat::R32Float, .mBind = kBindTexture | kBindTarget});
}

static void CreateToneMapQuarterTarget()
{
    const FrameSize &size = GetFrameSize();
    sTone.mBloom = nullptr; // it has the old size
    CreateTextureViews(sTone.mQuarter,
                       {.mWidth = static_cast<u32>(std::max(size.mWidth / 4, 1)),
                        .mHeight = static_cast<u32>(std::max(size.mHeight / 4, 1)),
                        .mFormat = PixelFormat::RGBA16Float,
                        .mBind = kBindTexture | kBindTarget});
}

void CreateToneMapResources()
{
    sTone.mQuarterPixel = GraphicsDevice::CreateShader(Shaders::QuarterPixel);
    sTone.mMeasurePixel = GraphicsDevice::CreateShader(Shaders::MeasurePixel);
    sTone.mReducePixel = GraphicsDevice::CreateShader(Shaders::ReducePixel);
    sTone.mAveragePixel = GraphicsDevice::CreateShader(Shaders::AveragePixel);
    sTone.mAdaptPixel = GraphicsDevice::CreateShader(Shaders::AdaptPixel);
    sTone.mToneMapPixel = GraphicsDevice::CreateShader(Shaders::ToneMapPixel);
    sTone.mConstants = GraphicsDevice::CreateBuffer(sizeof(ToneMapConstants), kBindConstant, BufferUsage::Default);
    CreateValues(sTone.mLarge, kLargeSize);
    CreateValues(sTone.mSmall, kSmallSize);
    CreateValues(sTone.mAdapted[0], 1);
    CreateValues(sTone.mAdapted[1], 1);
    CreateToneMapQuarterTarget();
    AddResizeListener(CreateToneMapQuarterTarget);
}

void ReleaseToneMapResources()
{
    RemoveResizeListener(CreateToneMapQuarterTarget);
    sTone = {};
}

void SetBloomPicture(TextureView *picture)
{
    sTone.mBloom = picture;
}

TextureView *GetAdaptedLuminance()
{
    return sTone.mAdapted[1 - sTone.mCurrent].mShaderView;
}

MeteringWindow GetMeteringWindow(const ViewTuningBlock &tuning, f32 displayAspect)
{
    return {
        {(tuning.mMeterRight - tuning.mMeterLeft) / (2 * displayAspect), (tuning.mMeterTop - tuning.mMeterBottom) / 2},
        {(tuning.mMeterLeft / displayAspect + 1) / 2, 1 - (tuning.mMeterTop + 1) / 2}};
}

static bool HasBloom(const ViewTuningBlock &tuning)
{
    return sTone.mBloom && tuning.mBloomEnabled && IsRenderFeatureOn(RenderFeature::HDRbloom);
}

static ToneMapConstants MakeConstants(const ViewTuningBlock &tuning)
{
    // If black level and white point are equal, there is no range to spread.
    const f32 range = tuning.mWhitePoint - tuning.mBlackLevel;
    const f32 scale = range != 0 ? tuning.mWhitePoint / range : 1;
    return {.mWindow = GetMeteringWindow(tuning, GetDisplayAspect()),
            .mLevels = {scale, -scale * tuning.mBlackLevel},
            .mAdaptation = std::min(tuning.mAdaptationRate * gFrameTimer.mFrameTime, 1.0f),
            .mMinLuminance = tuning.mMinLuminance,
            .mMaxLuminance = tuning.mMaxLuminance,
            .mKeyValue = tuning.mKeyValue,
            .mSquaredWhitePoint = tuning.mWhitePoint * tuning.mWhitePoint,
            .mFixedLuminance = tuning.mFixedLuminance,
            .mDynamicExposure = tuning.mDynamicExposure,
            .mBloom = HasBloom(tuning) ? tuning.mBloomIntensity * kBloomScale : 0};
}

/// Fills the upper left part of the target.
static void DrawStep(Shader *shader, const TextureViews &target, u32 width, u32 height, TextureView *source,
                     TextureView *before = nullptr)
{
    gContext->SetTarget(target.mTargetView);
    gContext->SetViewport({.mWidth = static_cast<f32>(width), .mHeight = static_cast<f32>(height)});
    gContext->SetTexture(ShaderStage::Pixel, 0, source);
    gContext->SetTexture(ShaderStage::Pixel, 1, before);
    DrawFullScreenTriangle(shader);
}

/// Reduces the scene to its average luminance, step by step, and adapts the eye to it.
static void MeasureScene()
{
    const TextureDesc &quarter = sTone.mQuarter.mTexture->GetDesc();
    const TextureViews &large = sTone.mLarge;
    const TextureViews &small = sTone.mSmall;
    DrawStep(sTone.mQuarterPixel, sTone.mQuarter, quarter.mWidth, quarter.mHeight, GetGBufferView(0));
    DrawStep(sTone.mMeasurePixel, large, kLargeSize, kLargeSize, sTone.mQuarter.mShaderView);
    DrawStep(sTone.mReducePixel, small, kSmallSize, kSmallSize, large.mShaderView);
    DrawStep(sTone.mReducePixel, large, kSmallSize / 4, kSmallSize / 4, small.mShaderView);
    DrawStep(sTone.mAveragePixel, small, 1, 1, large.mShaderView);
    DrawStep(sTone.mAdaptPixel,
             sTone.mAdapted[sTone.mCurrent],
             1,
             1,
             small.mShaderView,
             sTone.mAdapted[1 - sTone.mCurrent].mShaderView);
}

static void DrawPicture()
{
    gContext->SetTarget(GetOutputTarget());
    SetWholeViewport();
    gContext->SetTexture(ShaderStage::Pixel, 0, GetGBufferView(0));
    gContext->SetTexture(ShaderStage::Pixel, 1, sTone.mAdapted[sTone.mCurrent].mShaderView);
    DrawFullScreenTriangle(sTone.mToneMapPixel);
}

void ToneMapPass()
{
    if (!sTone.mQuarter.mTexture)
    {
        return; // no memory
    }
    const ViewTuningBlock &tuning = GetCurrentView().mTuning;
    const ToneMapConstants constants = MakeConstants(tuning);
    gContext->Update(sTone.mConstants, &constants, sizeof(constants));
    gContext->SetConstants(ShaderStage::Pixel, 1, sTone.mConstants);
    gContext->SetTexture(ShaderStage::Pixel, 2, HasBloom(tuning) ? sTone.mBloom.Get() : nullptr);
    SetBlendMode(BlendMode::Off);
    MeasureScene();
    DrawPicture();
    sTone.mCurrent = 1 - sTone.mCurrent;
    for (u32 slot = 0; slot < 3; ++slot)
    {
        gContext->SetTexture(ShaderStage::Pixel, slot, nullptr);
    }
}
}
