#pragma once

#include "core/console/run.h"
#include "render/core/passes.h"

namespace Kovra
{
/// Without the world only menus and console are drawn, and frames are quick.
inline void ShowWorldPasses(bool isShown)
{
    RunConsoleLine(isShown ? u"Render.Enable.Objects 1" : u"Render.Enable.Objects 0");
    for (const u32 pass : {kPassLightCulling,
                           kPassInstances,
                           kPassEnv,
                           kPassCarpet,
                           kPassDecals,
                           kPassObjects,
                           kPassParticlesMain,
                           kPassDeferredLighting,
                           kPassWaterForward,
                           kPassGlow,
                           kPassScreenEffects})
    {
        EnableRenderPass(pass, isShown);
    }
}
}
