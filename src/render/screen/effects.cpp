#include "render/screen/effects.h"

#include "core/maths/random.h"
#include "render/core/display.h"
#include "render/core/frame_state.h"
#include "render/core/options.h"
#include "render/core/states.h"
#include "render/screen/scene_copy.h"
#include "shaders/render.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
namespace
{
constexpr u32 kShaders = static_cast<u32>(EffectShader::Count);
constexpr u32 kComputes = static_cast<u32>(EffectCompute::Count);
constexpr u32 kTargets = static_cast<u32>(EffectTarget::Count);
constexpr u32 kConstantSlots = 5;
constexpr u32 kNoiseSize = 64;

template <class Effect>
struct ShaderRow
{
    Effect mEffect;
    const ShaderCode &mCode;
};

enum class TargetSize : u8
{
    Full,
    Half,
    HalfUp, // rounded up
    Quarter,
    Bloom, // always as high
};

struct TargetRow
{
    EffectTarget mTarget;
    PixelFormat mFormat;
    TargetSize mSize;
    u32 mMoreBinds = 0;
};

struct Effects
{
    Ref<Shader> mShaders[kShaders];
    Ref<Shader> mComputes[kComputes];
    Ref<Shader> mMaskVertex;
    Ref<Shader> mRadialBlurVertex;
    Ref<GraphicsBuffer> mConstants[kConstantSlots];
    TextureViews mTargets[kTargets];
    Ref<TextureView> mNoise;
};
}

static const ShaderRow<EffectShader> kShaderRows[] = {
    {EffectShader::BrightnessContrast, Shaders::BrightnessContrastPixel},
    {EffectShader::DesaturateTint, Shaders::DesaturateTintPixel},
    {EffectShader::GammaCurve, Shaders::GammaCurvePixel},
    {EffectShader::ColourMap, Shaders::ColourMapPixel},
    {EffectShader::ColourLut, Shaders::ColourLutPixel},
    {EffectShader::Noise, Shaders::NoisePixel},
    {EffectShader::TextureBlend, Shaders::TextureBlendPixel},
    {EffectShader::DoubleVision, Shaders::DoubleVisionPixel},
    {EffectShader::RadialBlur, Shaders::RadialBlurPixel},
    {EffectShader::FishEye0, Shaders::FishEyePixel0},
    {EffectShader::FishEye1, Shaders::FishEyePixel1},
    {EffectShader::FishEye2, Shaders::FishEyePixel2},
    {EffectShader::FishEye3, Shaders::FishEyePixel3},
    {EffectShader::BloomThreshold, Shaders::BloomThresholdPixel},
    {EffectShader::BloomBlur, Shaders::BloomBlurPixel},
    {EffectShader::BloomOutput, Shaders::BloomOutputPixel},
    {EffectShader::FocusDownSample, Shaders::FocusDownSamplePixel},
    {EffectShader::FocusBlur, Shaders::FocusBlurPixel},
    {EffectShader::FocusComposite, Shaders::FocusCompositePixel},
    {EffectShader::BokehCircle, Shaders::BokehCirclePixel},
    {EffectShader::BokehScene, Shaders::BokehScenePixel},
    {EffectShader::BokehFirstBlur, Shaders::BokehFirstBlurPixel},
    {EffectShader::BokehSecondBlur, Shaders::BokehSecondBlurPixel},
    {EffectShader::BokehCombine, Shaders::BokehCombinePixel},
    {EffectShader::MotionVelocity, Shaders::MotionVelocityPixel},
    {EffectShader::MotionPrepare, Shaders::MotionPreparePixel},
    {EffectShader::MotionBlur, Shaders::MotionBlurPixel},
    {EffectShader::MotionComposite, Shaders::MotionCompositePixel},
    {EffectShader::Occlusion, Shaders::OcclusionPixel},
    {EffectShader::OcclusionSmooth, Shaders::OcclusionSmoothPixel},
    {EffectShader::Edges, Shaders::EdgesPixel},
    {EffectShader::MixEdges, Shaders::MixEdgesPixel},
    {EffectShader::ShowEdges, Shaders::ShowEdgesPixel},
    {EffectShader::ShowEdgeWeights, Shaders::ShowWeightsPixel},
    {EffectShader::SceneBright, Shaders::BloomBrightPixel},
    {EffectShader::SceneBloomDownSample, Shaders::BloomDownSamplePixel},
    {EffectShader::SceneBloomBlur, Shaders::BloomIterationPixel},
    {EffectShader::EyePair, Shaders::EyePairPixel},
};
static_assert(std::size(kShaderRows) == kShaders);

static const ShaderRow<EffectCompute> kComputeRows[] = {
    {EffectCompute::EdgeWeights, Shaders::EdgeWeightsCompute},
    {EffectCompute::BlurAcross, Shaders::BlurAcrossCompute},
    {EffectCompute::BlurDown, Shaders::BlurDownCompute},
    {EffectCompute::CirclesAcross, Shaders::CirclesAcrossCompute},
    {EffectCompute::CirclesDown, Shaders::CirclesDownCompute},
};
static_assert(std::size(kComputeRows) == kComputes);

static constexpr TargetRow kTargetRows[] = {
    {EffectTarget::Bloom, PixelFormat::RGBA8Srgb, TargetSize::HalfUp},
    {EffectTarget::BloomBlur1, PixelFormat::RGBA8Srgb, TargetSize::HalfUp},
    {EffectTarget::BloomBlur2, PixelFormat::RGBA8Srgb, TargetSize::HalfUp},
    {EffectTarget::Focus1, PixelFormat::RGBA16Float, TargetSize::HalfUp, kBindUnordered},
    {EffectTarget::Focus2, PixelFormat::RGBA16Float, TargetSize::HalfUp, kBindUnordered},
    {EffectTarget::BokehCircles, PixelFormat::RGBA16Float, TargetSize::Full, kBindUnordered},
    {EffectTarget::BokehCircles2, PixelFormat::RGBA16Float, TargetSize::Full, kBindUnordered},
    {EffectTarget::BokehScene, PixelFormat::RGBA16Float, TargetSize::Half},
    {EffectTarget::BokehBlur1, PixelFormat::RGBA16Float, TargetSize::Half},
    {EffectTarget::BokehBlur2, PixelFormat::RGBA16Float, TargetSize::Half},
    {EffectTarget::BokehResult, PixelFormat::RGBA8Unorm, TargetSize::Half},
    {EffectTarget::MotionVelocity, PixelFormat::RGBA8Unorm, TargetSize::Half},
    {EffectTarget::MotionBlur1, PixelFormat::RGBA8Srgb, TargetSize::Half},
    {EffectTarget::MotionBlur2, PixelFormat::RGBA8Srgb, TargetSize::Half},
    {EffectTarget::Occlusion, PixelFormat::RG16Float, TargetSize::Full},
    {EffectTarget::Edges, PixelFormat::R8Unorm, TargetSize::Full},
    {EffectTarget::EdgeWeights, PixelFormat::RGBA8Unorm, TargetSize::Full, kBindUnordered},
    {EffectTarget::SceneQuarter, PixelFormat::RGBA16Float, TargetSize::Quarter},
    {EffectTarget::SceneBloom1, PixelFormat::RGBA16Float, TargetSize::Bloom, kBindUnordered},
    {EffectTarget::SceneBloom2, PixelFormat::RGBA16Float, TargetSize::Bloom, kBindUnordered},
};
static_assert(std::size(kTargetRows) == kTargets);

static Effects sEffects;

void BindEffect(EffectShader effect)
{
    gContext->SetShader(ShaderStage::Pixel, sEffects.mShaders[static_cast<u32>(effect)]);
}

static void DrawWith(Shader *vertexShader)
{
    SetScreenEffectStates();
    gContext->SetShader(ShaderStage::Vertex, vertexShader);
    gContext->Draw(3);
}

void DrawMaskTriangle()
{
    DrawWith(sEffects.mMaskVertex);
}

void DrawRadialBlurTriangle()
{
    DrawWith(sEffects.mRadialBlurVertex);
}

void BindEffectConstants(u32 slot, const void *constants, u32 size)
{
    GraphicsBuffer *buffer = sEffects.mConstants[slot % kConstantSlots];
    gContext->Update(buffer, constants, size);
    for (const ShaderStage stage : {ShaderStage::Vertex, ShaderStage::Pixel, ShaderStage::Compute})
    {
        gContext->SetConstants(stage, slot, buffer);
    }
}

void DrawBetween(EffectShader effect, const TextureViews &target, TextureView *source, u32 slot)
{
    const TextureDesc &desc = target.mTexture->GetDesc();
    gContext->SetTarget(target.mTargetView);
    gContext->SetViewport({.mWidth = static_cast<f32>(desc.mWidth), .mHeight = static_cast<f32>(desc.mHeight)});
    gContext->SetTexture(ShaderStage::Pixel, slot, source);
    SetBlendMode(BlendMode::Off);
    BindEffect(effect);
    DrawScreenEffectTriangle(true);
    gContext->SetTexture(ShaderStage::Pixel, slot, nullptr);
}

void UnbindEffectTextures()
{
    constexpr u32 kSlots = 5;
    for (u32 slot = 0; slot < kSlots; ++slot)
    {
        gContext->SetTexture(ShaderStage::Pixel, slot, nullptr);
    }
}

bool UsesComputeEffects()
{
    return gGraphicsOptions.mUseComputeShaders && IsFeatureLevel11();
}

void ComputeBetween(EffectCompute effect, const TextureViews &target, TextureView *source, u32 groupWidth,
                    u32 groupHeight, u32 slot)
{
    const TextureDesc &size = target.mTexture->GetDesc();
    gContext->SetTarget(nullptr);
    gContext->SetShader(ShaderStage::Compute, sEffects.mComputes[static_cast<u32>(effect)]);
    gContext->SetTexture(ShaderStage::Compute, slot, source);
    gContext->SetUnordered(0, target.mUnorderedView);
    gContext->Dispatch((size.mWidth + groupWidth - 1) / groupWidth, (size.mHeight + groupHeight - 1) / groupHeight);
    gContext->SetTexture(ShaderStage::Compute, slot, nullptr);
    gContext->SetUnordered(0, nullptr);
}

void ComputeBlur(const TextureViews &picture, const TextureViews &between, f32 reach)
{
    constexpr u32 kLine = 128;
    BindEffectConstants(1, BlurConstants{MakeSizeConstants(picture.mTexture), reach});
    ComputeBetween(EffectCompute::BlurAcross, between, picture.mShaderView, kLine, 2);
    ComputeBetween(EffectCompute::BlurDown, picture, between.mShaderView, 2, kLine);
}

/// Returns the target's size, computed from the scene's size, because the render size may have changed late in a frame.
static Vector2 GetTargetSize(TargetSize size)
{
    constexpr i32 kBloomHeight = 180;
    const i32 width = GetScaledSize(GetFrameSize().mWindowWidth);
    const i32 height = GetScaledSize(GetFrameSize().mWindowHeight);
    const auto make = [](i32 x, i32 y) { return Vector2{static_cast<f32>(x), static_cast<f32>(y)}; };
    switch (size)
    {
    case TargetSize::Half:
        return make(width / 2, height / 2);
    case TargetSize::HalfUp:
        return make((width + 1) / 2, (height + 1) / 2);
    case TargetSize::Quarter:
        return make(width / 4, height / 4);
    case TargetSize::Bloom:
        return make(width * kBloomHeight / height, kBloomHeight);
    case TargetSize::Full:
        break;
    }
    return make(width, height);
}

const TextureViews &GetEffectTarget(EffectTarget target)
{
    TextureViews &views = sEffects.mTargets[static_cast<u32>(target)];
    for (const TargetRow &row : kTargetRows)
    {
        if (row.mTarget == target && !views.mTexture)
        {
            const Vector2 size = GetTargetSize(row.mSize);
            CreateTextureViews(views,
                               {.mWidth = static_cast<u32>(std::max(size.x, 1.0f)),
                                .mHeight = static_cast<u32>(std::max(size.y, 1.0f)),
                                .mFormat = row.mFormat,
                                .mBind = kBindTexture | kBindTarget | (IsFeatureLevel11() ? row.mMoreBinds : 0)});
        }
    }
    return views;
}

static void ReleaseEffectTargets()
{
    for (TextureViews &views : sEffects.mTargets)
    {
        views = {};
    }
}

TextureView *GetMotionNoise()
{
    return sEffects.mNoise;
}

Vector4 MakeSizeConstants(const Texture *picture)
{
    const f32 width = picture ? static_cast<f32>(picture->GetDesc().mWidth) : 1;
    const f32 height = picture ? static_cast<f32>(picture->GetDesc().mHeight) : 1;
    return {width, height, 1 / width, 1 / height};
}

static void CreateMotionNoise()
{
    u8 texels[kNoiseSize * kNoiseSize];
    for (u8 &texel : texels)
    {
        texel = static_cast<u8>(StepRandom(GetThreadRandom()) >> 1);
    }
    const PixelData data = {.mData = texels, .mRowPitch = kNoiseSize};
    const Ref<Texture> texture = GraphicsDevice::CreateTexture(
        {.mWidth = kNoiseSize, .mHeight = kNoiseSize, .mFormat = PixelFormat::A8Unorm}, &data);
    if (texture)
    {
        sEffects.mNoise = GraphicsDevice::CreateView(texture);
    }
}

void CreateEffects()
{
    for (const ShaderRow<EffectShader> &row : kShaderRows)
    {
        sEffects.mShaders[static_cast<u32>(row.mEffect)] = GraphicsDevice::CreateShader(row.mCode);
    }
    for (const ShaderRow<EffectCompute> &row : kComputeRows)
    {
        sEffects.mComputes[static_cast<u32>(row.mEffect)] =
            IsFeatureLevel11() ? GraphicsDevice::CreateShader(row.mCode) : Ref<Shader>();
    }
    sEffects.mMaskVertex = GraphicsDevice::CreateShader(Shaders::EffectMaskVertex);
    sEffects.mRadialBlurVertex = GraphicsDevice::CreateShader(Shaders::RadialBlurVertex);
    for (Ref<GraphicsBuffer> &buffer : sEffects.mConstants)
    {
        buffer = GraphicsDevice::CreateBuffer(sizeof(MotionBlurConstants), kBindConstant, BufferUsage::Default);
    }
    CreateMotionNoise();
    AddResizeListener(ReleaseEffectTargets);
}

void ReleaseEffects()
{
    RemoveResizeListener(ReleaseEffectTargets);
    sEffects = {};
}
}
