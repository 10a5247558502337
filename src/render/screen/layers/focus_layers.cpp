#include "render/screen/layers/focus_layers.h"

#include "core/maths/scalar.h"
#include "render/core/states.h"
#include "render/screen/layers/layer_drawing.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
/// Texels of a picture for a length in pixels of half of kEffectLines.
static f32 GetTexels(f32 length, const TextureViews &picture)
{
    return length * static_cast<f32>(picture.mTexture->GetDesc().mHeight) / (kEffectLines / 2);
}

/// Blurs as widely as `passes` blurs whose samples are `spread` texels apart. Starts with small steps, because wide
/// ones alone would show single samples. Returns the picture with the result.
template <class Constants>
static const TextureViews &BlurPicture(Constants constants, EffectShader shader, const TextureViews &source,
                                       const TextureViews &between, const TextureViews &result, u32 passes, f32 spread)
{
    constexpr f32 kFirstStep = 2;
    constexpr f32 kLastStep = 64;
    const TextureViews *last = &source;
    f32 left = static_cast<f32>(passes) * spread * spread;
    for (f32 step = kFirstStep; left > 0.01f && step <= kLastStep; step *= 2)
    {
        const f32 length = std::min(step, std::sqrt(left));
        left -= length * length;
        constants.mUvOffset = {length * constants.mBlurSize.z, 0, 0, 0};
        BindEffectConstants(2, constants);
        DrawBetween(shader, between, last->mShaderView);
        constants.mUvOffset = {0, length * constants.mBlurSize.w, 0, 0};
        BindEffectConstants(2, constants);
        DrawBetween(shader, result, between.mShaderView);
        last = &result;
    }
    return *last;
}

// Depth of field

void DepthOfFieldLayer::VisitFields(LayerFields &fields)
{
    fields.Blended(mBlurSpread);
    fields.Kept(mPasses, mFlag);
    fields.Blended(
        mDesaturation, mFocalDistances.x, mFocalDistances.y, mFocalDistances.z, mFocalDistances.w, mBleedScale);
    mScreenMask.VisitFields(fields, 2);
}

void DepthOfFieldLayer::FinishLoad(u32)
{
    mScreenMask.FindTexture();
}

/// width: share of the full blur. Two blurs in a row have the width sqrt(a * a + b * b).
void DepthOfFieldLayer::BlurFocus(const DepthOfFieldConstants &constants, const TextureViews &blurred,
                                  const TextureViews &between, f32 width) const
{
    const f32 spread = GetTexels(mBlurSpread, blurred) * width;
    if (UsesComputeEffects())
    {
        constexpr f32 kReachOfStep = 1.4f; // of the other blur: standard deviation
        ComputeBlur(blurred, between, kReachOfStep * spread * std::sqrt(static_cast<f32>(mPasses)));
    }
    else
    {
        BlurPicture(constants, EffectShader::FocusBlur, blurred, between, blurred, mPasses, spread);
    }
}

/// Lays it over the picture, from nothing at `from` to all of it at `to`: how far out of focus something is.
void DepthOfFieldLayer::DrawFocus(DepthOfFieldConstants constants, const TextureViews &blurred, f32 from, f32 to) const
{
    constants.mUvOffset = {from, to, 0, 0};
    BindEffectConstants(2, constants);
    BindMask(2, mScreenMask);
    gContext->SetTexture(ShaderStage::Pixel, 0, blurred.mShaderView);
    gContext->SetTexture(ShaderStage::Pixel, 1, GetGBuffer1View());
    SetBlendMode(BlendMode::Alpha);
    BindEffect(EffectShader::FocusComposite);
    DrawMaskTriangle();
    UnbindEffectTextures();
}

void DepthOfFieldLayer::Draw(f32 weight)
{
    const TextureViews &blurred = GetEffectTarget(EffectTarget::Focus1);
    const TextureViews &between = GetEffectTarget(EffectTarget::Focus2);
    if (weight <= 0 || !blurred.mTexture || !between.mTexture)
    {
        return;
    }
    const f32 saturation = 1 - mDesaturation;
    const DepthOfFieldConstants constants = {.mBlurSize = MakeSizeConstants(blurred.mTexture),
                                             .mPictureSize = MakeSizeConstants(GetSceneCopyTarget().mTexture),
                                             .mFocalDistances = mFocalDistances,
                                             .mStrength = weight,
                                             .mBleedScale = mBleedScale,
                                             .mSaturation = saturation,
                                             .mDesaturate = saturation < 0.99999f};
    constexpr f32 kSlight = 0.3f; // of the full blur's width, and how far out of focus it is enough
    gContext->SetTexture(ShaderStage::Pixel, 1, GetGBuffer1View());
    {
        const TargetScope scope;
        BindEffectConstants(2, constants);
        DrawBetween(EffectShader::FocusDownSample, blurred, GetPictureView());
        BlurFocus(constants, blurred, between, kSlight);
    }
    DrawFocus(constants, blurred, 0, kSlight);
    {
        const TargetScope scope;
        BlurFocus(constants, blurred, between, std::sqrt(1 - kSlight * kSlight));
    }
    DrawFocus(constants, blurred, kSlight, 1);
}

// Bokeh

void BokehDepthOfFieldLayer::VisitFields(LayerFields &fields)
{
    fields.Blended(mReserved, mRadius, mAngle, mFocalDepths.x, mFocalDepths.y, mFocalDepths.z, mFocalDepths.w);
}

/// Extends blurred objects by `reach` texels over what is behind them.
static void SpreadCircles(const TextureViews &circles, f32 reach)
{
    constexpr u32 kLine = 128;
    const TextureViews &between = GetEffectTarget(EffectTarget::BokehCircles2);
    if (UsesComputeEffects() && between.mTexture)
    {
        BindEffectConstants(1, BlurConstants{MakeSizeConstants(circles.mTexture), reach});
        ComputeBetween(EffectCompute::CirclesAcross, between, circles.mShaderView, kLine, 2);
        ComputeBetween(EffectCompute::CirclesDown, circles, between.mShaderView, 2, kLine);
    }
}

void BokehDepthOfFieldLayer::Draw(f32 weight)
{
    const TextureViews &circles = GetEffectTarget(EffectTarget::BokehCircles);
    const TextureViews &scene = GetEffectTarget(EffectTarget::BokehScene);
    const TextureViews &blur1 = GetEffectTarget(EffectTarget::BokehBlur1);
    const TextureViews &blur2 = GetEffectTarget(EffectTarget::BokehBlur2);
    const TextureViews &result = GetEffectTarget(EffectTarget::BokehResult);
    if (weight <= 0 || !circles.mTexture || !scene.mTexture || !blur1.mTexture || !blur2.mTexture || !result.mTexture)
    {
        return;
    }
    const f32 power = std::pow(10.0f, 0.4f); // bright spots stand out by it
    const Vector4 half = MakeSizeConstants(scene.mTexture);
    const Vector2 pixel = {half.z, half.w};
    Vector2 blades[3];
    for (u32 blade = 0; blade < 3; ++blade)
    {
        const f32 angle = (mAngle + 90 + 120 * static_cast<f32>(blade)) * kDegree;
        blades[blade] = Vector2{std::cos(angle), -std::sin(angle)} * (GetTexels(mRadius, scene) / 2);
    }
    {
        const TargetScope scope;
        BindEffectConstants(1, CocConstants{mFocalDepths});
        DrawBetween(EffectShader::BokehCircle, circles, GetGBuffer1View(), 1);
        SpreadCircles(circles, 4 * GetTexels(mRadius, circles) / 2);
        BindEffectConstants(1, BokehSceneConstants{pixel, power});
        gContext->SetTarget(scene.mTargetView);
        gContext->SetTexture(ShaderStage::Pixel, 1, circles.mShaderView);
        DrawBetween(EffectShader::BokehScene, scene, GetPictureView());

        TextureView *const targets[] = {blur1.mTargetView, blur2.mTargetView};
        BindEffectConstants(1, BokehBlurConstants{{blades[0], blades[1]}, pixel});
        gContext->SetTargets(targets, 2, nullptr);
        gContext->SetTexture(ShaderStage::Pixel, 0, scene.mShaderView);
        BindEffect(EffectShader::BokehFirstBlur);
        DrawScreenEffectTriangle(true);

        BindEffectConstants(1, BokehBlurConstants{{blades[1], blades[2]}, pixel});
        BindEffectConstants(2, BokehSceneConstants{{}, 1 / power});
        gContext->SetTarget(result.mTargetView);
        gContext->SetTexture(ShaderStage::Pixel, 1, blur2.mShaderView);
        DrawBetween(EffectShader::BokehSecondBlur, result, blur1.mShaderView);
    }
    const Vector4 full = MakeSizeConstants(circles.mTexture);
    BindEffectConstants(1, BokehCombineConstants{{full.z, full.w}, weight});
    gContext->SetTexture(ShaderStage::Pixel, 0, result.mShaderView);
    gContext->SetTexture(ShaderStage::Pixel, 1, circles.mShaderView);
    SetBlendMode(BlendMode::Alpha);
    BindEffect(EffectShader::BokehCombine);
    DrawScreenEffectTriangle();
    UnbindEffectTextures();
}

// Bloom

void AdvancedBloomLayer::VisitFields(LayerFields &fields)
{
    fields.Blended(mThreshold.x, mThreshold.y, mThreshold.z, mOutputColour.x, mOutputColour.y, mOutputColour.z);
    fields.Kept(mBlurSpread);
    fields.Blended(mSaturation);
    fields.Kept(mIsAdding);
    fields.Blended(mAccumulation);
    fields.Kept(mPasses, mFlag);
    fields.Blended(mInputScale);
}

void AdvancedBloomLayer::Draw(f32 weight)
{
    const TextureViews &shining = GetEffectTarget(EffectTarget::Bloom);
    const TextureViews &blurred = GetEffectTarget(EffectTarget::BloomBlur1);
    const TextureViews &between = GetEffectTarget(EffectTarget::BloomBlur2);
    if (weight <= 0 || !shining.mTexture || !blurred.mTexture || !between.mTexture)
    {
        return;
    }
    const Vector3 colour = mOutputColour * weight;
    const AdvancedBloomConstants constants = {.mBlurSize = MakeSizeConstants(blurred.mTexture),
                                              .mPictureSize = MakeSizeConstants(GetSceneCopyTarget().mTexture),
                                              .mThreshold = {mThreshold.x, mThreshold.y, mThreshold.z, 0},
                                              .mOutputColour = {colour.x, colour.y, colour.z, 1},
                                              .mSaturation = mSaturation,
                                              .mInputScale = mInputScale,
                                              .mFade = 1 - mAccumulation};
    TextureView *picture = nullptr;
    {
        const TargetScope scope;
        const TextureDesc &size = shining.mTexture->GetDesc();
        BindEffectConstants(2, constants);
        gContext->SetTarget(shining.mTargetView);
        gContext->SetViewport({.mWidth = static_cast<f32>(size.mWidth), .mHeight = static_cast<f32>(size.mHeight)});
        gContext->SetTexture(ShaderStage::Pixel, 0, GetPictureView());
        SetBlendMode(mIsAdding ? BlendMode::AddAndFade : BlendMode::Alpha);
        BindEffect(EffectShader::BloomThreshold);
        DrawScreenEffectTriangle(true);

        const f32 spread = GetTexels(mBlurSpread, blurred);
        picture =
            BlurPicture(constants, EffectShader::BloomBlur, shining, between, blurred, mPasses, spread).mShaderView;
    }
    BindEffectConstants(2, constants);
    gContext->SetTexture(ShaderStage::Pixel, 0, picture);
    SetBlendMode(BlendMode::Additive);
    BindEffect(EffectShader::BloomOutput);
    DrawScreenEffectTriangle();
    UnbindEffectTextures();
}
}
