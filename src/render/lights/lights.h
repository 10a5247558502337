#pragma once

// The sun and the lamps. Each frame:
//
//   update   owners change their render lights           render_light.h; light_object.h for the light entity
//            UpdateLightTree sorts them by place         light_tree.h
//   passes   LightCullingPass finds those that are seen  light_culling.h
//            RenderSunShadows and RenderLampShadows draw  shadow_cascades.h, lamp_shadows.h
//            what blocks the light
//            DeferredLightingPass adds their light       deferred_lighting.h
//            translucent things sample their light       light_sampling.h
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
struct LightingSwitches
{
    bool mUseStencilBuffer = true; // a second draw for each lamp skips the pixels in front of its volume
    // Sizes on the screen (LightScreenSize): from the first on a lamp has its full shadow, up to the second none.
    f32 mShadowFadeStart = 0.25f;
    f32 mShadowFadeEnd = 0.125f;

    // Console variables without effect.
    bool mShowPhotons = false;
    bool mShowStencils = false;
    bool mShowProjectors = false;
};
extern LightingSwitches gLightingSwitches;

/// Start-up. Device resources are created with the renderer.
void StartLights();

/// Call it when a level is unloaded and at shut-down, after all owners of lights.
void ResetLights();
}
