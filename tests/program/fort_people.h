#pragma once

#include "entity/core/base_entity.h"
#include "entity/core/class_instance_table.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "tests/support/game_driver.h"

namespace Kovra
{
/// For tests in which nobody else may shoot, strike or make sounds.
inline void EmptyTheFort(GameDriver &game)
{
    game.Wait(0.1f);
    for (Actor *actor : GetActors())
    {
        if (actor->mPlayer == kNoEntity)
        {
            DestroyEntityAndNotify(*actor);
        }
    }
}
}
