#include "render/screen/layers/distortion_layers.h"

#include "core/maths/random.h"
#include "core/maths/scalar.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "render/core/states.h"
#include "render/screen/layers/layer_drawing.h"
#include "resources/textures/texture_views.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr f32 kPercent = 0.01f;

// Noise

void NoiseLayer::VisitFields(LayerFields &fields)
{
    LayerText name; // only old records go by it
    if (fields.mVersion >= 3)
    {
        fields.Kept(mTextureKey);
    }
    fields.Blended(mReserved);
    if (fields.mVersion >= 2)
    {
        fields.Kept(mRepeats[0], mRepeats[1], name);
    }
    if (fields.mVersion == 2 && name.mText.GetText())
    {
        mTextureKey = HashNameNoExtension(name.mText.GetText());
    }
}

i32 NoiseLayer::GetTextureId() const
{
    return mTextureKey != 0 ? GetTextureIndex(mTextureKey) : -1;
}

void NoiseLayer::Draw(f32 weight)
{
    static RandomState sRandom; // pictures change nothing in the play
    const auto repeats = [this](u32 axis)
    { return static_cast<f32>(mRepeats[axis]) * (RandomUnitFloat(sRandom) <= 0.5f ? 1.0f : -1.0f); };
    const Vector2 from = {RandomUnitFloat(sRandom), RandomUnitFloat(sRandom)};
    BindEffectConstants(2, NoiseConstants{.mFrom = from, .mRepeats = {repeats(0), repeats(1)}, .mIntensity = weight});
    gContext->SetTexture(ShaderStage::Pixel, 1, GetTexture(GetTextureId()));
    SetBlendMode(BlendMode::MultiplyAndAdd);
    BindEffect(EffectShader::Noise);
    DrawScreenEffectTriangle();
    UnbindEffectTextures();
}

// Radial blur

/// Blurs along x, then along y, with four samples towards the centre each.
void RadialBlurLayer::Draw(f32 weight)
{
    static constexpr f32 kPulls[] = {0, 1, 3, 5};
    if (weight <= 0)
    {
        return;
    }
    const f32 first = 1 - weight * 0.75f * mStrength * kPercent;
    const f32 last = (1 - first) * 0.25f;
    const f32 middle = (1 - first - last) * 0.5f;
    RadialBlurConstants constants = {.mWeights = {first, middle, middle, last}};
    for (u32 axis = 0; axis < 2; ++axis)
    {
        for (u32 sample = 0; sample < 4; ++sample)
        {
            const f32 pull = mLength * 0.25f * kPulls[sample] / (kEffectLines / 2);
            Matrix4 &transform = constants.mTransforms[sample];
            transform.m[0][0] = transform.m[1][1] = 0.5f;
            transform.m[3][0] = transform.m[3][1] = 0.5f;
            transform.m[axis][axis] *= 1 - pull;
            transform.m[3][axis] += 0.5f * pull * (axis == 0 ? mCentre.x : mCentre.y) * kPercent;
            transform.m[1][1] = -transform.m[1][1]; // places in a texture count downwards
        }
        BindEffectConstants(2, constants);
        BeginScreenEffectStep();
        SetBlendMode(BlendMode::Off);
        BindEffect(EffectShader::RadialBlur);
        DrawRadialBlurTriangle();
    }
}

// Fish eye

void FishEyeLayer::VisitFields(LayerFields &fields)
{
    fields.Blended(mScale.x, mScale.y, mFov, mStrength);
    fields.Kept(mVariant);
    if (fields.mVersion >= 2)
    {
        fields.Kept(mFlags);
        fields.Blended(mPulseLow, mPulseHigh, mPulseSpeed);
    }
    if (fields.mVersion >= 3)
    {
        fields.Blended(mPulseFloor);
    }
    mScreenMask.VisitFields(fields, 4);
}

void FishEyeLayer::FinishLoad(u32 version)
{
    constexpr u32 kVersionOfSquares = 6; // before it, the scale went by a picture of 16:9
    mScale.y *= version < kVersionOfSquares ? 0.5625f : 1;
    mScreenMask.FindTexture();
}

f32 FishEyeLayer::GetPulse() const
{
    if (!(mFlags & 1))
    {
        return 1;
    }
    const f32 height = std::max((std::sin(mPulseSpeed * gFrameTimer.mScaledTime) + 1) * 0.5f, mPulseFloor);
    const f32 range = mPulseFloor == 1 ? 1 : 1 - mPulseFloor;
    return BlendValue(mPulseLow, mPulseHigh, (height - mPulseFloor) / range);
}

void FishEyeLayer::Draw(f32 weight)
{
    static constexpr EffectShader kShaders[] = {
        EffectShader::FishEye0, EffectShader::FishEye1, EffectShader::FishEye2, EffectShader::FishEye3};
    const auto atLeast = [](f32 value) { return std::abs(value) > 0.001f ? value : 0.001f; };
    const Vector2 scale = {atLeast(mScale.x), atLeast(mScale.y)};
    BindEffectConstants(2,
                        FishEyeConstants{.mScale = {scale.x, scale.y, 1 / scale.x, 1 / scale.y},
                                         .mHalfFov = mFov / 2,
                                         .mStrength = mStrength * weight * GetPulse(),
                                         .mInverseTanHalfFov = 1 / atLeast(std::tan(mFov / 2)),
                                         .mSinQuarterFov = std::sin(mFov / 4),
                                         .mTanQuarterFov = std::tan(mFov / 4)});
    BindMask(1, mScreenMask);
    BeginScreenEffectStep();
    SetBlendMode(BlendMode::Off);
    BindEffect(kShaders[mVariant < 4 ? mVariant : 1]);
    DrawMaskTriangle();
    UnbindEffectTextures();
}

// Double vision

void DoubleVisionLayer::VisitFields(LayerFields &fields)
{
    for (Copy &copy : mCopies)
    {
        fields.Blended(copy.mBase.x, copy.mBase.y, copy.mAmplitude.x, copy.mAmplitude.y, copy.mSpeed, copy.mPhase);
    }
}

void DoubleVisionLayer::Draw(f32 weight)
{
    Vector2 offsets[2];
    Vector2 most; // enlarged by it, neither copy shows its border
    for (u32 index = 0; index < 2; ++index)
    {
        const Copy &copy = mCopies[index];
        const f32 angle = copy.mSpeed * gFrameTimer.mScaledTime + copy.mPhase;
        const Vector2 sway = {std::sin(angle) * copy.mAmplitude.x * weight,
                              std::cos(angle) * copy.mAmplitude.y * weight};
        offsets[index] = (sway + copy.mBase * weight) * kPercent;
        most.x = std::max(most.x, std::abs(copy.mBase.x * weight) + std::abs(sway.x));
        most.y = std::max(most.y, std::abs(copy.mBase.y * weight) + std::abs(sway.y));
    }
    const FrameSize &size = GetFrameSize();
    const Vector2 pixel = {1 / static_cast<f32>(size.mWidth), 1 / static_cast<f32>(size.mHeight)};
    const Vector2 zoom = {1 / (most.x * kPercent + 1), 1 / (most.y * kPercent + 1)};
    DrawEffectStep(EffectShader::DoubleVision,
                   DoubleVisionConstants{.mOffset1 = offsets[0],
                                         .mOffset2 = offsets[1],
                                         .mAdd = {(1 - zoom.x) * pixel.x, (1 - zoom.y) * pixel.y},
                                         .mMultiply = {(2 * zoom.x - 1) * pixel.x, (2 * zoom.y - 1) * pixel.y}});
}

// A texture over the picture

void TextureBlendLayer::VisitFields(LayerFields &fields)
{
    fields.Kept(mTextureName);
    fields.Blended(mAmount, mOffset.x, mOffset.y, mScale.x, mScale.y, mRotation);
    fields.Kept(mBlendMode);
    if (fields.mVersion >= 1)
    {
        fields.Kept(mKeepsShape);
    }
    if (fields.mVersion >= 2)
    {
        fields.Kept(mIsClamped);
    }
}

void TextureBlendLayer::FinishLoad(u32)
{
    mTexture = AcquireLayerTexture(mTextureName);
}

void TextureBlendLayer::Draw(f32 weight)
{
    static constexpr struct
    {
        BlendMode mMode;
        f32 mColourMode; // as the shader knows it
    } kModes[] = {
        {BlendMode::Alpha, 0}, {BlendMode::MultiplyInverse, 2}, {BlendMode::Multiply, 1}, {BlendMode::Additive, 0}};
    const auto &mode = kModes[std::min(mBlendMode, 3u)];
    BindEffectConstants(2,
                        TextureBlendConstants{.mIntensity = weight,
                                              .mAmount = mAmount,
                                              .mColourMode = mode.mColourMode,
                                              .mClamp = mIsClamped ? 1.0f : 0.0f});
    BindTexturePlace({.mOffset = mOffset, .mScale = mScale, .mKeepsShape = mKeepsShape, .mRotation = mRotation});
    gContext->SetTexture(ShaderStage::Pixel, 1, GetTexture(mTexture));
    SetBlendMode(mode.mMode);
    BindEffect(EffectShader::TextureBlend);
    DrawMaskTriangle();
    UnbindEffectTextures();
}
}
