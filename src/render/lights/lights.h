#pragma once

// The sun and the lamps. Each frame:
//
//   update   owners change their render lights           render_light.h; light_object.h for the light entity
//            UpdateLightTree sorts them by place         light_tree.h
//   passes   LightCullingPass finds those that are seen  light_culling.h
//            RenderSunShadows and RenderLampShadows draw  shadow_cascades.h, lamp_shadows.h
//            what stands in the light's way
//            DeferredLightingPass adds their light       deferred_lighting.h
//            translucent things ask what reaches them    light_sampling.h
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
struct LightingSwitches
{
    bool mUseStencilBuffer = true; // a second draw for each lamp spares the pixels in front of its volume
    // Sizes on the screen (LightScreenSize) from which a lamp has all of its shadow, and up to which it has none.
    f32 mShadowFadeStart = 0.25f;
    f32 mShadowFadeEnd = 0.125f;

    // Known to the console, without effect.
    bool mShowPhotons = false;
    bool mShowStencils = false;
    bool mShowProjectors = false;
};
extern LightingSwitches gLightingSwitches;

/// Start-up. What the device needs comes with the renderer.
void StartLights();

/// When a level goes and at shut-down, after all owners of lights.
void ResetLights();
}
