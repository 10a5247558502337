#include "render/screen/hdr_bloom.h"

#include "render/core/view.h"
#include "render/screen/effects.h"
#include "render/screen/tone_mapping.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace Kovra
{
namespace
{
/// The shaders' layout.
struct HDRBloomConstants
{
    Vector4 mQuarterSize;
    Vector4 mBloomSize;
    Vector4 mSceneSize;
    Vector4 mBlur;
    Vector4 mScale;
};
}

static constexpr u32 kMostPasses = 32; // level data says how many

static void BindBloomConstants(const ViewTuningBlock &tuning, const Texture *quarter, const Texture *bloom)
{
    BindEffectConstants(1,
                        HDRBloomConstants{.mQuarterSize = MakeSizeConstants(quarter),
                                          .mBloomSize = MakeSizeConstants(bloom),
                                          .mSceneSize = MakeSizeConstants(GetGBufferView(0)->GetTexture()),
                                          .mBlur = {tuning.mBloomParam0, tuning.mBloomParam1, tuning.mBloomParam2, 0},
                                          .mScale = {1 / kBloomScale,
                                                     tuning.mBloomIntensity * kBloomScale,
                                                     tuning.mKeyValue,
                                                     tuning.mDynamicExposure ? 0 : tuning.mFixedLuminance}});
}

/// Returns the standard deviation of all blur steps together, in texels.
static f32 GetBlurReach(const ViewTuningBlock &tuning, u32 passes)
{
    constexpr f32 kShareThatSpreads = 0.65f;
    f32 sum = 0;
    for (u32 pass = 0; pass < passes; ++pass)
    {
        const f32 step = static_cast<f32>(pass + 1) * tuning.mBloomParam0 * 0.4f - 0.5f;
        sum += kShareThatSpreads * step * step;
    }
    return std::sqrt(sum);
}

void DrawHdrBloom()
{
    const ViewTuningBlock &tuning = GetCurrentView().mTuning;
    if (!tuning.mBloomEnabled || tuning.mBloomIntensity == 0)
    {
        return;
    }
    const TextureViews &quarter = GetEffectTarget(EffectTarget::SceneQuarter);
    const TextureViews *last = &GetEffectTarget(EffectTarget::SceneBloom1);
    const TextureViews *next = &GetEffectTarget(EffectTarget::SceneBloom2);
    if (!quarter.mTexture || !last->mTexture || !next->mTexture)
    {
        return;
    }
    const TargetScope targets;
    BindBloomConstants(tuning, quarter.mTexture, last->mTexture);
    gContext->SetTexture(ShaderStage::Pixel, 3, GetAdaptedLuminance());
    DrawBetween(EffectShader::SceneBright, quarter, GetGBufferView(0));
    gContext->SetTexture(ShaderStage::Pixel, 3, nullptr);
    DrawBetween(EffectShader::SceneBloomDownSample, *last, quarter.mShaderView, 2);
    const u32 passes = std::min(tuning.mBloomPasses, kMostPasses);
    if (UsesComputeEffects() && passes > 0)
    {
        ComputeBlur(*last, *next, GetBlurReach(tuning, passes));
        return SetBloomPicture(last->mShaderView);
    }
    for (u32 pass = 0; pass < passes; ++pass)
    {
        BindEffectConstants(2, static_cast<f32>(pass + 1));
        DrawBetween(EffectShader::SceneBloomBlur, *next, last->mShaderView, 1);
        std::swap(last, next);
    }
    SetBloomPicture(last->mShaderView);
}
}
