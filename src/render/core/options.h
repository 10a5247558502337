#pragma once

// The current graphics options of the renderer. The console names "Render.GraphicsOptions." set them. The player's
// choices, which are kept between runs, are in display_settings.h and are applied here.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// Read each frame, so they may change at any time. If a comment names a function, change the option through it only.
/// Texture detail and supersampling are kept by their owners: resources/textures/texture_loading.h, display.h.
struct GraphicsOptions
{
    f32 mGammaSetting = 0.5f; // 0 (dark) to 1, SetGamma
    f32 mOutputGamma = 1;     // the exponent computed from it
    u32 mMaxAnisotropy = 1;   // 1 to 16, SetMaxAnisotropy
    f32 mLodMultiplier = 1;   // scales the distances at which things lose their detail
    u32 mShadowDetail = 3;    // 0 (no shadows) to 5
    i32 mShadowFiltering = 0; // 0 to 4, see GetEffectiveShadowFiltering
    u32 mAntiAliasing = 2;    // 0 (off) to 3
    bool mUseSSAO = true;
    bool mUseMotionBlur = true;
    bool mUseParallaxMapping = true;
    bool mUseComputeShaders = false;
    bool mUseVSync = false;
    bool mSyncToGpu = false; // waits until each frame is finished, for less mouse lag
    bool mUseStereo = false;
    bool mUseStereoWhenScoped = false;
    f32 mStereoStrength = 1;
};
extern GraphicsOptions gGraphicsOptions;

/// Start-up: sets the defaults and registers their console variables.
void RegisterGraphicsOptionVariables();

/// Returns true if the device has compute shaders and unordered access.
bool IsFeatureLevel11();

/// Ignores changes below a thousandth.
void SetGamma(f32 setting);

/// Clamps to the valid range.
void SetMaxAnisotropy(u32 samples);

// Filtered shadows need feature level 11. Below it the setting is kept, but its effective value is 0.
void SetShadowFiltering(i32 level);
i32 GetEffectiveShadowFiltering();
}
