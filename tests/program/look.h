#pragma once

#include "data/fort/fort_plan.h"
#include "render/core/view_drivers.h"
#include "tests/support/game_driver.h"

namespace Kovra
{
/// Places the fly camera, which must be on.
inline void LookAt(const Vector3 &eye, const Vector3 &target)
{
    ApplyCamera({eye, MatrixFromDirection(Normalised(target - eye))});
}

inline void LookAlong(const FortView &view)
{
    ApplyCamera({view.mEye, view.GetOrientation()});
}

/// Takes a picture including the world, in a game that otherwise doesn't draw it. Takes two frames.
inline Picture Look(GameDriver &game, const std::string &name)
{
    ShowWorldPasses(true);
    game.Wait(2 * GameDriver::kFrameTime, GameDriver::kFrameTime);
    Picture picture = game.TakePicture(name);
    ShowWorldPasses(false);
    return picture;
}

/// Takes a picture from another place.
inline void LookFrom(GameDriver &game, const Vector3 &eye, const Vector3 &target, const std::string &name)
{
    ASSERT_TRUE(game.Run("Player.FlyCam 1"));
    LookAt(eye, target);
    game.Wait(0.3f); // glows fade in
    Look(game, name);
    ASSERT_TRUE(game.Run("Player.FlyCam 0"));
}
}
