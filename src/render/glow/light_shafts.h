#pragma once

// Beams of light that show in hazy air: cones along the forward axis of their orientation, with a glow at their start.
// Use them like coronas (coronas.h).
//
// Main thread.

#include "core/maths/bounds.h"
#include "core/maths/matrix.h"
#include "core/memory/index_pool.h"
#include "resources/textures/texture_names.h"

namespace Kovra
{
struct LightShaftRecord;

/// Changes a shaft in frames in which it is visible.
class LightShaftModifier
{
public:
    virtual void ModifyLightShaft(LightShaftRecord &shaft) = 0;

protected:
    ~LightShaftModifier() = default;
};

struct LightShaftRecord
{
    const Bounds &GetBounds() const { return mWorldBounds; }

    Vector3 mPosition;
    Matrix3 mOrientation;
    f32 mStartRadius = 0;
    f32 mEndRadius = 2.5f;
    f32 mStartDistance = 0; // along the axis
    f32 mEndDistance = 10;
    Vector4 mNearColour{1, 1, 1, 1}; // where it starts
    Vector4 mFarColour{0, 0, 0, 1};

    i32 mTexture = kNoTexture; // round it and along it; none is white
    i32 mTexture2 = kNoTexture;
    Vector2 mTextureScale{1, 1};
    Vector2 mTextureScrollRate; // a second

    // Metres from the camera.
    f32 mFarFadeStart = 150;
    f32 mFarFadeLength = 10;
    f32 mNearFadeStart = 0; // nearer than that it fades
    f32 mNearFadeLength = 10;

    i32 mGlowTexture = kNoTexture; // none: no glow
    f32 mGlowSize = 3;
    f32 mGlowFacing = 0.6f; // how far from the axis the glow is seen; 1: from everywhere
    f32 mGlowScale = 2;     // metres that it stands before the start
    Vector4 mGlowColour{1, 1, 1, 1};

    bool mIsEnabled = true;
    Vector4 mColourMultiplier{1, 1, 1, 1}; // set by the owner or a light
    LightShaftModifier *mModifier = nullptr;

    // Kept by the pool.
    Bounds mWorldBounds = {{0, 0}, {0, 0}, {0, 0}};
    i32 mPoolIndex = kNoIndex;
};

/// Returns null if out of memory.
[[nodiscard]] LightShaftRecord *AllocLightShaft();
/// Accepts null.
void FreeLightShaft(LightShaftRecord *shaft);
/// Call it after any change of its position or size.
void UpdateLightShaftBounds(LightShaftRecord &shaft);
/// Call it when all owners are gone.
void FreeLightShafts();

/// Returns 0 to 1, by its distance from the camera.
f32 GetLightShaftFade(const LightShaftRecord &shaft, f32 distance);
/// Returns the level of detail; 0 is the finest.
u32 GetLightShaftDetail(const LightShaftRecord &shaft, f32 distance);

/// Render pass.
void DrawVisibleLightShafts();

// Created and released with the device.
void CreateLightShaftResources();
void ReleaseLightShaftResources();
}
