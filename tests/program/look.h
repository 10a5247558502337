#pragma once

#include "tests/support/game_driver.h"

namespace Kovra
{
/// Takes a picture with the world, in a game that doesn't draw it otherwise.
inline void Look(GameDriver &game, const char *name)
{
    game.ShowWorld(true);
    game.Wait(2 * GameDriver::kFrameTime, GameDriver::kFrameTime);
    game.TakePicture(name);
    game.ShowWorld(false);
}
}
