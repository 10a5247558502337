#include "render/screen/layers/colour_layers.h"

#include "core/text/name_hash.h"
#include "render/core/states.h"
#include "render/screen/layers/layer_drawing.h"
#include "render/screen/layers/volume_textures.h"
#include "resources/textures/texture_views.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
void BrightnessContrastLayer::Draw(f32 weight)
{
    const f32 contrast = mContrast * weight * 0.01f;
    const f32 brightness = mBrightness * weight * 0.01f;
    DrawEffectStep(EffectShader::BrightnessContrast,
                   BrightnessAndContrastConstants{brightness - contrast / 2, 1 + contrast});
}

/// Returns a cubic curve through black and white that has the slopes of x^(1 / gamma) at both ends.
static Vector3 GetCurve(f32 gamma)
{
    const f32 exponent = 1 / std::max(gamma, 0.01f);
    const f32 start = 10 * std::pow(0.1f, exponent);
    const f32 end = 10 * (1 - std::pow(0.9f, exponent));
    return {start, 3 - 2 * start - end, start - 2 + end};
}

static void ApplyColourCurve(f32 red, f32 green, f32 blue)
{
    const Vector3 curves[] = {GetCurve(red), GetCurve(green), GetCurve(blue)};
    GammaConstants constants = {{{0, 0, 0, 1}}};
    for (u32 power = 0; power < 3; ++power)
    {
        constants.mCoefficients[power + 1] = {curves[0][power], curves[1][power], curves[2][power], 1};
    }
    DrawEffectStep(EffectShader::GammaCurve, constants);
}

static f32 WeightGamma(f32 gamma, f32 weight)
{
    return gamma * weight + (1 - weight);
}

void GammaLayer::Draw(f32 weight)
{
    const f32 gamma = WeightGamma(mGamma, weight);
    ApplyColourCurve(gamma, gamma, gamma);
}

void GammaRgbLayer::Draw(f32 weight)
{
    ApplyColourCurve(WeightGamma(mRed, weight), WeightGamma(mGreen, weight), WeightGamma(mBlue, weight));
}

void DesaturateTintLayer::Draw(f32 weight)
{
    DrawEffectStep(EffectShader::DesaturateTint,
                   DesaturateAndTintConstants{Vector3{mRed, mGreen, mBlue} * 0.01f, mStrength * weight * 0.01f});
}

void ColourMapLayer::FinishLoad(u32)
{
    mTexture = AcquireLayerTexture(mTextureName);
}

void ColourMapLayer::Draw(f32 weight)
{
    gContext->SetTexture(ShaderStage::Pixel, 1, GetTexture(mTexture));
    DrawEffectStep(EffectShader::ColourMap, ColourMapConstants{weight});
    UnbindEffectTextures();
}

void ColourLutLayer::Draw(f32 weight)
{
    const char *name = mName.mText.GetText();
    TextureView *colours = name ? FindVolumeTexture(HashNameNoExtension(name)) : nullptr;
    if (weight <= 0 || !colours)
    {
        return;
    }
    // The table goes by colours as they are displayed: the copy holds their bytes as if they were light.
    CopySceneToOutput();
    {
        const TargetScope scope;
        DrawPictureBytes(GetSceneCopyTarget().mTargetView);
    }
    gContext->SetTexture(ShaderStage::Pixel, 0, GetSceneCopyTarget().mShaderView);
    gContext->SetTexture(ShaderStage::Pixel, 1, colours);
    BindEffectConstants(2, ColourMapConstants{weight});
    SetBlendMode(weight < 1 ? BlendMode::Alpha : BlendMode::Off);
    BindEffect(EffectShader::ColourLut);
    DrawScreenEffectTriangle();
    UnbindEffectTextures();
}

void TextureMarkerLayer::VisitFields(LayerFields &fields)
{
    LayerText name;
    fields.Kept(mTextureKey, mValue, name);
}

i32 TextureMarkerLayer::GetTextureId() const
{
    return mTextureKey != 0 ? GetTextureIndex(mTextureKey) : -1;
}

void FlagsMarkerLayer::FinishLoad(u32)
{
    mFlags[0] &= 1;
    mFlags[1] &= 1;
}
}
