#pragma once

#include "entity/core/base_entity.h"
#include "entity/core/class_instance_table.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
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

/// Somebody new, by his blueprint. He looks at the player.
inline Actor &AddEnemy(const char *blueprint, const Vector3 &place)
{
    auto *enemy = new Actor(kNoEntity);
    enemy->mBlueprintName = HashName(blueprint);
    enemy->mBlueprintCategory = kActorCategory;
    ApplyObjectBlueprint(*enemy);
    enemy->ChooseSkin();
    enemy->GiveFirstItems();
    enemy->SetTransform(place, MatrixFromDirection(FindLocalPlayerActor()->GetPosition() - place), false);
    enemy->ReapplyState();
    enemy->ReplicateState(kNoEntity, true);
    return *enemy;
}
}
