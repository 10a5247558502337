#pragma once

// Effect layers with their own intermediate targets: depth of field and bloom.

#include "core/maths/vector.h"
#include "render/screen/layers/effect_layer.h"

namespace Kovra
{
struct DepthOfFieldConstants;
struct TextureViews;

/// Blurs what is out of focus. Where a mask is dark, the picture stays sharp.
class DepthOfFieldLayer final : public LayerOfKind<DepthOfFieldLayer, EffectLayerType::DepthOfField, 1, 3>
{
public:
    void VisitFields(LayerFields &fields) override;
    void Draw(f32 weight) override;
    i32 GetTextureId() const override { return mScreenMask.mTexture; }
    const char *GetTextureName() const override { return mScreenMask.mName.mText.GetText(); }

    Vector4 mFocalDistances = {0, 10, 50, 60}; // metres: sharp from the second to the third
    f32 mBlurSpread = 2;                       // pixels of half of kEffectLines, from sample to sample
    u32 mPasses = 2;
    f32 mDesaturation = 0; // 0 to 1, of what is blurred
    f32 mBleedScale = 1.25f;
    bool mFlag = false;
    LayerMask mScreenMask;

private:
    void FinishLoad(u32 version) override;
    void BlurFocus(const DepthOfFieldConstants &constants, const TextureViews &blurred, const TextureViews &between,
                   f32 width) const;
    void DrawFocus(DepthOfFieldConstants constants, const TextureViews &blurred, f32 from, f32 to) const;
};

/// Blurs like a lens with six blades.
class BokehDepthOfFieldLayer final : public LayerOfKind<BokehDepthOfFieldLayer, EffectLayerType::BokehDepthOfField, 1>
{
public:
    void VisitFields(LayerFields &fields) override;
    void Draw(f32 weight) override;

    f32 mReserved = 0.4f;
    f32 mRadius = 2; // pixels of half of kEffectLines from sample to sample, of 8
    f32 mAngle = 0;  // degrees, of the blades
    Vector4 mFocalDepths = {0, 0, 50, 65};
};

/// Bright parts shine over their surroundings, and keep shining for a while.
class AdvancedBloomLayer final : public LayerOfKind<AdvancedBloomLayer, EffectLayerType::AdvancedBloom, 1>
{
public:
    void VisitFields(LayerFields &fields) override;
    void Draw(f32 weight) override;

    Vector3 mThreshold = {0.5f, 0.5f, 0.5f};
    Vector3 mOutputColour = {1, 0.6f, 0.2f};
    f32 mBlurSpread = 2; // as in DepthOfFieldLayer
    u32 mPasses = 2;
    f32 mSaturation = 0.5f;
    bool mIsAdding = true;    // adds to the bloom of earlier frames; else replaces it gradually
    f32 mAccumulation = 0.3f; // share that is new in each frame
    bool mFlag = false;
    f32 mInputScale = 0.5f;
};
}
