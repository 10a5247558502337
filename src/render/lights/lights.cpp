/*
 * Starts and resets the lighting modules as a group, and owns the switches that they share.
 * StartLights restores the default switches, offers them to the console and points gGetLampsAt at
 * AddDynamicLights. ResetLights empties the modules' state.
 */
#include "render/lights/lights.h"

#include "core/console/registry.h"
#include "render/glow/coronas.h"
#include "render/glow/light_shafts.h"
#include "render/lights/lamp_shadows.h"
#include "render/lights/light_culling.h"
#include "render/lights/light_sampling.h"
#include "render/lights/light_tree.h"
#include "render/lights/shadow_cascades.h"
#include "render/lights/shadow_casters.h"

namespace Kovra
{
// Has static lifetime because the console is given pointers to its fields.
LightingSwitches gLightingSwitches;

static void RegisterLightingDebugVariables()
{
    constexpr i32 kPermission = 2; // no typed line reaches them
    const ConsolePermissionScope scope(kPermission);
    LightingSwitches &switches = gLightingSwitches;
    RegisterBoolVariable(u"Render.Deferred.ShowPhotons", &switches.mShowPhotons);
    RegisterBoolVariable(u"Render.Deferred.UseStencilBuffer", &switches.mUseStencilBuffer);
    RegisterBoolVariable(u"Render.Deferred.ShowStencils", &switches.mShowStencils);
    RegisterBoolVariable(u"Render.Deferred.ShowProjectors", &switches.mShowProjectors);
    RegisterFloatVariable(u"Render.Shadows.ShadowFadeStart", &switches.mShadowFadeStart, 0.01f, 1);
    RegisterFloatVariable(u"Render.Shadows.ShadowFadeEnd", &switches.mShadowFadeEnd, 0, 1);
}

void StartLights()
{
    gLightingSwitches = {};
    RegisterLightingDebugVariables();
    gGetLampsAt = AddDynamicLights;
}

void ResetLights()
{
    FreeVisibleLights();
    ForgetShadowCasters();
    ForgetSunShadows();
    FreeLampShadows();
    // Goes before FreeRenderLights, because the tree holds plain pointers to lights in the pool.
    ClearLightTree();
    FreeRenderLights();
    FreeCoronas();
    FreeLightShafts();
}
}
