#pragma once

#include "ai/characters/character_controller.h"
#include "ai/perception/character_brain.h"
#include "ai/squads/squad.h"
#include "data/fort/fort_objectives.h"
#include "entity/core/base_entity.h"
#include "entity/core/class_instance_table.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/players.h"
#include "game/objects/lift.h"
#include "physics/physics_component.h"
#include "tests/support/game_driver.h"

namespace Kovra
{
/// Removes everyone else, for tests in which nobody else may shoot, strike or make sounds.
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

/// Returns the first character for whom isMeant returns true, or null.
template <class Question>
const Actor *FindWhoever(Question isMeant)
{
    for (const Actor *actor : GetActors())
    {
        if (isMeant(*actor))
        {
            return actor;
        }
    }
    return nullptr;
}
inline bool HasAnybodyComeFrom(EntityId spawner)
{
    return FindWhoever([spawner](const Actor &actor) { return actor.mSpawner == spawner; });
}

/// Ages all memories of seeing or hearing others by this time.
inline void AgeMemories(f32 seconds)
{
    for (const Actor *actor : GetActors())
    {
        if (CharacterPerceptionBrain *brain = GetCharacterBrain(*actor))
        {
            for (PerceptionComponent *component : std::initializer_list<PerceptionComponent *>{
                     &brain->GetTargetMemory(), &brain->GetStimulusSensor(), &brain->GetContactSensor()})
            {
                for (PerceptionRecord &record : component->GetRecords())
                {
                    record.mAge += seconds;
                    record.mState = PerceptionState::Remembered;
                }
            }
        }
    }
    for (Squad *squad : GetSquads())
    {
        if (SquadTarget *known = squad->FindSquadTarget(FindLocalCharacter()))
        {
            known->mTime -= seconds;
        }
    }
}

/// Returns the height of the gate's lower edge above the ground, in metres.
inline f32 GetGateHeight()
{
    for (const PhysicalObject *object : GetPhysicalObjects())
    {
        if (object->GetClassId() == Lift::kClass && object->GetModelPart(0) == HashName("Gate"))
        {
            return -object->GetPhysicsComponent()->GetPhysicsBodyBounds().y.mMax;
        }
    }
    ADD_FAILURE() << "there is no gate";
    return 0;
}

/// Lights the lamp, and skips this many seconds of the siege.
inline void GoIntoSiege(GameDriver &game, f32 time)
{
    constexpr f32 kLength = 360;
    const Objective &hold = *GetObjectives().FindClassInstance(HoldLampObjective);
    const auto send = [&](EntityMessage *message, u32 address) { SendEntityMessage(hold, message, address); };
    for (const u32 objective : {GetInObjective, ClearYardObjective, FindOilObjective, CarryOilObjective})
    {
        send(CreateEntityMessage(MessageId::CompleteObjective), objective);
        game.Wait(0.1f);
    }
    game.Wait(0.3f);
    const auto setRate = [&](f32 rate)
    { send(CreateEntityMessage(MessageId::SetObjectiveRate, FloatPayload{rate}), HoldLampObjective); };
    setRate(20);
    EXPECT_TRUE(game.WaitUntil([&] { return kLength - hold.GetTimeLeft() >= time; }));
    setRate(1);
}

/// Adds a character by his blueprint. He faces the player.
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
