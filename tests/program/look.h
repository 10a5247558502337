#pragma once

#include "render/core/passes.h"
#include "tests/support/game_driver.h"

namespace Kovra
{
/// Takes a picture with the world in a game that doesn't draw it: frames are quick until somebody looks.
inline void Look(GameDriver &game, const char *name)
{
    const auto show = [](bool isShown)
    {
        for (const u32 pass : {kPassEnv, kPassObjects, kPassLightCulling, kPassDeferredLighting, kPassWaterForward})
        {
            EnableRenderPass(pass, isShown);
        }
    };
    show(true);
    game.Wait(2 * GameDriver::kFrameTime, GameDriver::kFrameTime);
    game.TakePicture(name);
    show(false);
}
}
