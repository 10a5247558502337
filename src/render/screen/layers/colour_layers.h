#pragma once

// Effect layers that change colours, and those that are only stored.

#include "render/screen/layers/effect_layer.h"

namespace Kovra
{
class NullLayer final : public LayerOfKind<NullLayer, EffectLayerType::Null, 1>
{
public:
    void VisitFields(LayerFields &fields) override { fields.Kept(mFlag, mWords[0], mWords[1], mWords[2]); }
    void Draw(f32) override {}

    bool mFlag = false;
    u32 mWords[3] = {};
};

/// Percent, either way from 0.
class BrightnessContrastLayer final
    : public LayerOfKind<BrightnessContrastLayer, EffectLayerType::BrightnessContrast, 1>
{
public:
    void VisitFields(LayerFields &fields) override { fields.Blended(mBrightness, mContrast); }
    void Draw(f32 weight) override;

    f32 mBrightness = 0;
    f32 mContrast = 0;
};

/// Above 1 dark colours become brighter, below they become darker.
class GammaLayer final : public LayerOfKind<GammaLayer, EffectLayerType::Gamma, 1>
{
public:
    void VisitFields(LayerFields &fields) override { fields.Blended(mGamma); }
    void Draw(f32 weight) override;

    f32 mGamma = 1;
};

class GammaRgbLayer final : public LayerOfKind<GammaRgbLayer, EffectLayerType::GammaRgb, 1>
{
public:
    void VisitFields(LayerFields &fields) override { fields.Blended(mRed, mGreen, mBlue); }
    void Draw(f32 weight) override;

    f32 mRed = 1;
    f32 mGreen = 1;
    f32 mBlue = 1;
};

/// Percent.
class DesaturateTintLayer final : public LayerOfKind<DesaturateTintLayer, EffectLayerType::DesaturateTint, 1>
{
public:
    void VisitFields(LayerFields &fields) override { fields.Blended(mStrength, mRed, mGreen, mBlue); }
    void Draw(f32 weight) override;

    f32 mStrength = 50;
    f32 mRed = 100;
    f32 mGreen = 100;
    f32 mBlue = 100;
};

/// Maps brightness to the colours of a texture, from dark to bright.
class ColourMapLayer final : public LayerOfKind<ColourMapLayer, EffectLayerType::ColourMap, 0>
{
public:
    void VisitFields(LayerFields &fields) override { fields.Kept(mTextureName); }
    void Draw(f32 weight) override;
    i32 GetTextureId() const override { return mTexture; }
    const char *GetTextureName() const override { return mTextureName.mText.GetText(); }

    LayerText mTextureName;
    i32 mTexture = -1;

private:
    void FinishLoad(u32 version) override;
};

/// Maps each colour to a new one by a volume texture (volume_textures.h).
class ColourLutLayer final : public LayerOfKind<ColourLutLayer, EffectLayerType::ColourLut, 1>
{
public:
    void VisitFields(LayerFields &fields) override { fields.Kept(mName); }
    void Draw(f32 weight) override;

    LayerText mName;
};

/// Draws nothing. Other code looks for it in a set.
class TextureMarkerLayer final : public LayerOfKind<TextureMarkerLayer, EffectLayerType::TextureMarker, 1>
{
public:
    void VisitFields(LayerFields &fields) override;
    void Draw(f32) override {}
    i32 GetTextureId() const override;

    u32 mTextureKey = 0;
    u32 mValue = 0;
};

class FlagsMarkerLayer final : public LayerOfKind<FlagsMarkerLayer, EffectLayerType::FlagsMarker, 1>
{
public:
    void VisitFields(LayerFields &fields) override { fields.Kept(mFlags[0], mFlags[1]); }
    void Draw(f32) override {}

    u32 mFlags[2] = {}; // 0 or 1

private:
    void FinishLoad(u32 version) override;
};
}
