#pragma once

// Effect layers that move the picture or lay a texture over it.

#include "core/maths/vector.h"
#include "render/screen/layers/effect_layer.h"

namespace Kovra
{
/// Grain: a texture that lies elsewhere in each frame.
class NoiseLayer final : public LayerOfKind<NoiseLayer, EffectLayerType::Noise, 1, 3>
{
public:
    void VisitFields(LayerFields &fields) override;
    void Draw(f32 weight) override;
    i32 GetTextureId() const override;

    f32 mReserved = 0;
    u32 mRepeats[2] = {32, 32}; // across and down the picture
    u32 mTextureKey = 0;        // HashNameNoExtension of its name
};

/// Blurs the picture towards a point.
class RadialBlurLayer final : public LayerOfKind<RadialBlurLayer, EffectLayerType::RadialBlur, 1>
{
public:
    void VisitFields(LayerFields &fields) override
    {
        fields.Blended(mLength, mStrength, mReserved, mCentre.x, mCentre.y);
    }
    void Draw(f32 weight) override;

    f32 mLength = 1;   // pixels of kEffectLines, at the border
    f32 mStrength = 0; // percent
    f32 mReserved = 0;
    Vector2 mCentre; // percent of the way from the middle to the border
};

/// Distorts the picture like a lens. Where a mask is dark, the picture stays.
class FishEyeLayer final : public LayerOfKind<FishEyeLayer, EffectLayerType::FishEye, 1, 6>
{
public:
    void VisitFields(LayerFields &fields) override;
    void Draw(f32 weight) override;
    i32 GetTextureId() const override { return mScreenMask.mTexture; }
    const char *GetTextureName() const override { return mScreenMask.mName.mText.GetText(); }

    Vector2 mScale = {1, 1};
    f32 mFov = 1.5707964f; // radians
    f32 mStrength = 1;
    u32 mVariant = 1; // 0 to 3, the projection
    u32 mFlags = 0;   // 1: pulses
    f32 mPulseLow = 0;
    f32 mPulseHigh = 1;
    f32 mPulseSpeed = 1; // radians a second
    f32 mPulseFloor = 0; // share of a pulse's height in which it rests
    LayerMask mScreenMask;

private:
    void FinishLoad(u32 version) override;
    f32 GetPulse() const;
};

/// Two copies of the picture that sway.
class DoubleVisionLayer final : public LayerOfKind<DoubleVisionLayer, EffectLayerType::DoubleVision, 1>
{
public:
    void VisitFields(LayerFields &fields) override;
    void Draw(f32 weight) override;

    struct Copy
    {
        Vector2 mBase; // percent of the picture, here and below
        Vector2 mAmplitude;
        f32 mSpeed = 0; // radians a second
        f32 mPhase = 0;
    };
    Copy mCopies[2];
};

/// A texture over the picture.
class TextureBlendLayer final : public LayerOfKind<TextureBlendLayer, EffectLayerType::TextureBlend, 0, 2>
{
public:
    void VisitFields(LayerFields &fields) override;
    void Draw(f32 weight) override;
    i32 GetTextureId() const override { return mTexture; }
    const char *GetTextureName() const override { return mTextureName.mText.GetText(); }

    LayerText mTextureName;
    i32 mTexture = -1;
    f32 mAmount = 1;
    Vector2 mOffset;
    Vector2 mScale = {1, 1};
    f32 mRotation = 0;  // degrees
    u32 mBlendMode = 2; // 0 by alpha, 1 darkens where it is bright, 2 multiplied, others added
    bool mKeepsShape = false;
    bool mIsClamped = false; // seen once, not repeated

private:
    void FinishLoad(u32 version) override;
};
}
