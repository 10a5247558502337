#pragma once

#include "tests/support/game_driver.h"
#include "tests/support/world_passes.h"

namespace Kovra
{
/// For a game that doesn't draw the world: frames are quick until somebody looks.
inline void ShowWorld(GameDriver &, bool isShown)
{
    ShowWorldPasses(isShown);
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
