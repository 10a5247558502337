#include "render/screen/effects.h"

#include "core/maths/random.h"
#include "render/core/display.h"
#include "render/core/frame_state.h"
#include "render/core/states.h"
#include "render/screen/scene_copy.h"
#include "shaders/render.h"

namespace Kovra
{
namespace
{
constexpr u32 kShaders = static_cast<u32>(EffectShader::Count);
constexpr u32 kTargets = static_cast<u32>(EffectTarget::Count);
constexpr u32 kConstantSlots = 4;
constexpr u32 kNoiseSize = 64;

struct ShaderRow
{
    EffectShader mEffect;
    const ShaderCode &mCode;
};

enum class TargetSize : u8
{
    Full,
    Half,
    HalfUp, // rounded up
};

struct TargetRow
{
    EffectTarget mTarget;
    PixelFormat mFormat;
    TargetSize mSize;
};

struct Effects
{
    Ref<Shader> mShaders[kShaders];
    Ref<Shader> mMaskVertex;
    Ref<Shader> mRadialBlurVertex;
    Ref<GraphicsBuffer> mConstants[kConstantSlots];
    TextureViews mTargets[kTargets];
    Ref<TextureView> mNoise;
};
}

static const ShaderRow kShaderRows[] = {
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
};
static_assert(sizeof(kShaderRows) / sizeof(ShaderRow) == kShaders);

static constexpr TargetRow kTargetRows[] = {
    {EffectTarget::Bloom, PixelFormat::RGBA8Srgb, TargetSize::HalfUp},
    {EffectTarget::BloomBlur1, PixelFormat::RGBA8Srgb, TargetSize::HalfUp},
    {EffectTarget::BloomBlur2, PixelFormat::RGBA8Srgb, TargetSize::HalfUp},
    {EffectTarget::Focus1, PixelFormat::RGBA16Float, TargetSize::HalfUp},
    {EffectTarget::Focus2, PixelFormat::RGBA16Float, TargetSize::HalfUp},
    {EffectTarget::BokehCircles, PixelFormat::RG16Float, TargetSize::Full},
    {EffectTarget::BokehScene, PixelFormat::RGBA16Float, TargetSize::Half},
    {EffectTarget::BokehBlur1, PixelFormat::RGBA16Float, TargetSize::Half},
    {EffectTarget::BokehBlur2, PixelFormat::RGBA16Float, TargetSize::Half},
    {EffectTarget::BokehResult, PixelFormat::RGBA8Unorm, TargetSize::Half},
    {EffectTarget::MotionVelocity, PixelFormat::RGBA8Unorm, TargetSize::Half},
    {EffectTarget::MotionBlur1, PixelFormat::RGBA8Srgb, TargetSize::Half},
    {EffectTarget::MotionBlur2, PixelFormat::RGBA8Srgb, TargetSize::Half},
};
static_assert(sizeof(kTargetRows) / sizeof(TargetRow) == kTargets);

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
    gContext->SetConstants(ShaderStage::Vertex, slot, buffer);
    gContext->SetConstants(ShaderStage::Pixel, slot, buffer);
}

/// By the scene's size, also late in a frame when the render size is another one.
static u32 GetSide(i32 windowSide, TargetSize size)
{
    const i32 side = GetScaledSize(windowSide);
    const i32 pixels = size == TargetSize::Full ? side : size == TargetSize::Half ? side / 2 : (side + 1) / 2;
    return static_cast<u32>(pixels > 0 ? pixels : 1);
}

const TextureViews &GetEffectTarget(EffectTarget target)
{
    TextureViews &views = sEffects.mTargets[static_cast<u32>(target)];
    for (const TargetRow &row : kTargetRows)
    {
        if (row.mTarget == target && !views.mTexture)
        {
            CreateTextureViews(views,
                               {.mWidth = GetSide(GetFrameSize().mWindowWidth, row.mSize),
                                .mHeight = GetSide(GetFrameSize().mWindowHeight, row.mSize),
                                .mFormat = row.mFormat,
                                .mBind = kBindTexture | kBindTarget});
        }
    }
    return views;
}

void RecreateScreenEffectTargets()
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
    for (const ShaderRow &row : kShaderRows)
    {
        sEffects.mShaders[static_cast<u32>(row.mEffect)] = GraphicsDevice::CreateShader(row.mCode);
    }
    sEffects.mMaskVertex = GraphicsDevice::CreateShader(Shaders::EffectMaskVertex);
    sEffects.mRadialBlurVertex = GraphicsDevice::CreateShader(Shaders::RadialBlurVertex);
    for (Ref<GraphicsBuffer> &buffer : sEffects.mConstants)
    {
        buffer = GraphicsDevice::CreateBuffer(sizeof(MotionBlurConstants), kBindConstant, BufferUsage::Default);
    }
    CreateMotionNoise();
    AddResizeListener(RecreateScreenEffectTargets);
}

void ReleaseEffects()
{
    RemoveResizeListener(RecreateScreenEffectTargets);
    sEffects = {};
}
}
