#include "render/lights/lights.h"

#include "core/console/registry.h"
#include "render/lights/light_culling.h"
#include "render/lights/light_sampling.h"
#include "render/lights/light_tree.h"

namespace Kovra
{
LightingSwitches gLightingSwitches;

static void RegisterDeferredDebugVariables()
{
    constexpr f32 kLargestSize = 1000;
    LightingSwitches &switches = gLightingSwitches;
    RegisterBoolVariable(u"Render.Deferred.ShowPhotons", &switches.mShowPhotons);
    RegisterBoolVariable(u"Render.Deferred.UseStencilBuffer", &switches.mUseStencilBuffer);
    RegisterBoolVariable(u"Render.Deferred.ShowStencils", &switches.mShowStencils);
    RegisterBoolVariable(u"Render.Deferred.ShowProjectors", &switches.mShowProjectors);
    RegisterFloatVariable(u"Render.Shadows.ShadowFadeStart", &switches.mShadowFadeStart, 0, kLargestSize);
    RegisterFloatVariable(u"Render.Shadows.ShadowFadeEnd", &switches.mShadowFadeEnd, 0, kLargestSize);
}

void StartLights()
{
    gLightingSwitches = {};
    RegisterDeferredDebugVariables();
    gGetLampsAt = AddDynamicLights;
}

void ResetLights()
{
    FreeVisibleLights();
    ClearLightTree();
    FreeRenderLights();
}
}
