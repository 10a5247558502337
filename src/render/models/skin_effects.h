#pragma once

// Effects for models that appear, disappear or shimmer. The owner of the effect draws the model itself, through a
// DrawHook (draw_list.h):
//
//     bool TakeInstance(ModelInstance &instance) { mInstance = &instance; return true; }
//     void OnOpaqueDrawn() { DrawSkinEffectEntity(mEffect, *mInstance); }
//     void OnTranslucentDrawn() { DrawSkinEffectEntity(mEffect, *mInstance); }
//
// Within a frame, on the main thread.

#include "core/maths/vector.h"

#include <cstddef>

namespace Kovra
{
class ModelInstance;

/// Constants at b7 of shaders/render/model_effects.hlsl.
struct SkinEffectParams
{
    // Distortion of the scene behind, in fractions of the picture; with noise but no plane, the offset of the holes in
    // the noise. w: how much of the shimmer is gone, and with noise but no plane of the surface too.
    Vector4 mOffset;
    Vector4 mPlane; // in the model's space: what lies in front of it isn't drawn
    Vector4 mCameraPosition;
    Vector4 mTransitionColour;      // of the rim along the plane; w: how strong
    Vector2 mSizes = {0.1f, 0.05f}; // metres: width of the rim, grain of the noise
    f32 mTime = 0;                  // seconds
    u32 mDistortionType = 0;        // 0: along the surface, 1: waves
    u32 mUseNoise = 0;
    u32 mUsePlane = 0;
    u32 mUseSecondary = 0;
    u32 mUseDamageMaps = 0;
};
static_assert(offsetof(SkinEffectParams, mTime) == 72 && sizeof(SkinEffectParams) == 96);

class SkinEffect
{
public:
    /// Fills everything but the camera's position. Returns false if nothing is drawn.
    virtual bool FillParams(SkinEffectParams &params) = 0;
    virtual bool DrawsNothing() const { return false; }

    f32 mDistortionRange = 0; // metres from the camera within which it also bends the scene behind it
    bool mHasNoise = false;

protected:
    ~SkinEffect() = default;
};

/// Makes the parameters of a model that dissolves in holes with glowing rims. share: how much is gone, 0 to 1.
SkinEffectParams MakeDissolvingParams(f32 share, const Vector3 &rimColour);

/// Draws an instance whose user word is less than 1, without its attachments. Within a batch of models.
void DrawFadingModel(ModelInstance &instance);

/// Draws in the current half of the frame.
void DrawSkinEffectEntity(SkinEffect &effect, ModelInstance &instance);
/// Render pass after the lit scene: draws the effects that distort it.
void DrawQueuedSkinEffects();
/// Call it before an effect is deleted.
void ForgetSkinEffect(const SkinEffect &effect);

// Created and released with the device.
void CreateSkinEffectResources();
void ReleaseSkinEffectResources();
}
