#pragma once

#include "tests/support/game_driver.h"

namespace Kovra
{
/// Takes a picture with the world, in a game that doesn't draw it otherwise.
inline void Look(GameDriver &game, const char *name)
{
    ShowWorldPasses(true);
    game.Wait(2 * GameDriver::kFrameTime, GameDriver::kFrameTime);
    game.TakePicture(name);
    ShowWorldPasses(false);
}
}
