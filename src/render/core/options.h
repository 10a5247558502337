#pragma once

// What the renderer does for the player's options, as the console names "Render.GraphicsOptions." set it. What the
// player has chosen, and keeps between runs, stands in display_settings.h and ends up here.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// Read each frame, so they may change at any time. Those that name a function change through it only. Texture detail
/// and supersampling are kept by their owners: resources/textures/texture_loading.h, display.h.
struct GraphicsOptions
{
    f32 mGammaSetting = 0.5f; // 0 (dark) to 1, SetGamma
    f32 mOutputGamma = 1;     // the exponent that follows from it
    u32 mMaxAnisotropy = 1;   // 1 to 16, SetMaxAnisotropy
    f32 mLodMultiplier = 1;   // of the distances at which things lose their detail
    u32 mShadowDetail = 3;    // 0 (no shadows) to 5
    i32 mShadowFiltering = 0; // 0 to 4, see GetEffectiveShadowFiltering
    u32 mAntiAliasing = 2;    // 0 (off) to 3
    bool mUseSSAO = true;
    bool mUseMotionBlur = true;
    bool mUseParallaxMapping = true;
    bool mUseComputeShaders = false;
    bool mUseVSync = false;
    bool mSyncToGpu = false; // waits until each picture is done: less delay behind the mouse
    bool mUseStereo = false;
    bool mUseStereoWhenScoped = false;
    f32 mStereoStrength = 1;
};
extern GraphicsOptions gGraphicsOptions;

/// Start-up: the defaults, and their console names.
void RegisterGraphicsOptionVariables();

/// The device has compute shaders and unordered access.
bool IsFeatureLevel11();

/// Changes below a thousandth don't count.
void SetGamma(f32 setting);

/// Brought into its range.
void SetMaxAnisotropy(u32 samples);

// Filtered shadows need feature level 11: below it the level stays as it is, and counts as 0.
void SetShadowFiltering(i32 level);
i32 GetEffectiveShadowFiltering();
}
