#pragma once

#include "core/console/run.h"
#include "render/core/frame_state.h"
#include "render/core/passes.h"
#include "render/core/targets.h"

namespace Kovra
{
/// Drawn instead of the world, under menus and console.
inline void DrawBlack()
{
    gContext->ClearTarget(GetOutputTarget(), {0, 0, 0, 1});
    EndHdrScenePass();
}

/// If false, only menus and console are drawn, and frames are fast.
inline void ShowWorldPasses(bool isShown)
{
    RunConsoleLine(isShown ? u"Render.Enable.Objects 1" : u"Render.Enable.Objects 0");
    for (const u32 pass : {kPassBindGBuffer,
                           kPassLightCulling,
                           kPassInstances,
                           kPassEnv,
                           kPassCarpet,
                           kPassDecals,
                           kPassObjects,
                           kPassParticlesMain,
                           kPassBindLightTarget,
                           kPassDeferredLighting,
                           kPassWaterForward,
                           kPassDrawList,
                           kPassGlow,
                           kPassLateScreen,
                           kPassScreenEffects})
    {
        EnableRenderPass(pass, isShown);
    }
    constexpr u32 kBlackPass = 1;
    RemoveRenderPass(kBlackPass);
    if (!isShown)
    {
        InsertRenderPassAfter(kPassLateScreen, kBlackPass, DrawBlack);
    }
}
}
