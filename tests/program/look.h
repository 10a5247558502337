#pragma once

#include "render/core/passes.h"
#include "tests/support/game_driver.h"

namespace Kovra
{
/// For a game that doesn't draw the world: frames are quick until somebody looks.
inline void ShowWorld(GameDriver &game, bool isShown)
{
    game.Run(isShown ? "Render.Enable.Objects 1" : "Render.Enable.Objects 0");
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

/// Takes a picture with the world.
inline void Look(GameDriver &game, const char *name)
{
    ShowWorld(game, true);
    game.Wait(2 * GameDriver::kFrameTime, GameDriver::kFrameTime);
    game.TakePicture(name);
    ShowWorld(game, false);
}
}
