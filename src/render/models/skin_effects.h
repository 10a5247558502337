#pragma once

// Models that come, go or shimmer: an effect belongs to whoever draws the model in its own way, through a DrawHook
// (draw_list.h):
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

/// What the shaders of shaders/render/model_effects.hlsl read at b7.
struct SkinEffectParams
{
    // How far the scene behind is bent, in parts of the picture; with noise but no plane, where in the noise the holes
    // come from. w: how much is gone, of the shimmer, and with noise but no plane of the surface too.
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
    /// All but the camera's position. False: nothing is drawn.
    virtual bool FillParams(SkinEffectParams &params) = 0;
    virtual bool DrawsNothing() const { return false; }

    f32 mDistortionRange = 0; // metres from the camera within which it also bends the scene behind it
    bool mHasNoise = false;

protected:
    ~SkinEffect() = default;
};

/// Eaten away by holes with glowing rims. share: how much is gone, 0 to 1.
SkinEffectParams MakeDissolvingParams(f32 share, const Vector3 &rimColour);

/// An instance whose user word is less than 1, without what hangs on it. Within a batch of models.
void DrawFadingModel(ModelInstance &instance);

/// In the half of the frame that is drawn now.
void DrawSkinEffectEntity(SkinEffect &effect, ModelInstance &instance);
/// A pass after the lit scene: those that bend it.
void DrawQueuedSkinEffects();
/// Before an effect goes.
void ForgetSkinEffect(const SkinEffect &effect);

// With the device.
void CreateSkinEffectResources();
void ReleaseSkinEffectResources();
}
