#pragma once

#include "core/console/run.h"
#include "gui/draw2d/overlay_quad.h"
#include "render/core/passes.h"

namespace Kovra
{
/// Without the world only menus and console are drawn, on black, and frames are quick.
inline void ShowWorldPasses(bool isShown)
{
    constexpr u32 kBlack = HashName("Black");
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
                           kPassToneMapping,
                           kPassScreenEffects})
    {
        EnableRenderPass(pass, isShown);
    }
    RemoveRenderPass(kBlack);
    if (!isShown)
    {
        InsertRenderPassAfter(kPassLateScreen, kBlack, [] { FillScreen(0); });
    }
}
}
