#include "ai/characters/character_controller.h"
#include "core/text/name_hash.h"
#include "entity/core/class_instance_table.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "data/level/fort_plan.h"
#include "game/moves/framework/game_move.h"
#include "game/moves/framework/move_requests.h"
#include "physics/physics_component.h"
#include "render/core/view.h"
#include "tests/program/player.h"
#include "world/flow/checkpoint.h"

namespace Kovra
{
static Actor *Spawn(const char *blueprint, const Vector3 &place, const Vector3 &direction)
{
    auto *enemy = new Actor(kNoEntity);
    enemy->mBlueprintName = HashName(blueprint);
    enemy->mBlueprintCategory = kActorCategory;
    ApplyObjectBlueprint(*enemy);
    enemy->SetTransform(place, MatrixFromDirection(direction), false);
    enemy->ReapplyState();
    enemy->ReplicateState(kNoEntity, true);
    return enemy;
}

TEST(MindsInTheFort, TheDeadStrikeWhomTheySee)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    const ActorClient *soldier = FindLocalPlayerActor();
    ASSERT_TRUE(soldier);
    player.Wait(1);
    const Vector3 ahead = soldier->GetFacing();
    Actor *enemy = Spawn("Drudge", soldier->GetPosition() + ahead * 2, -ahead);
    const auto *mind = static_cast<CharacterAiController *>(enemy->GetAi());
    ASSERT_TRUE(mind);
    EXPECT_TRUE(player.WaitUntil([&] { return mind->GetCurrentTargetId() == soldier->GetId(); }));
    EXPECT_TRUE(player.WaitUntil([&] { return soldier->GetHealth() < soldier->GetMaximumHealth(); }));
    EXPECT_EQ(player.TakeOutput(), "");
}

TEST(MindsInTheFort, TheDeadComeForWhomTheySee)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    const ActorClient *soldier = FindLocalPlayerActor();
    ASSERT_TRUE(soldier);
    player.Wait(1);
    soldier->GetPhysicsComponent()->SetPhysicsBodyPosition(At(-1, -8, 0));
    const Vector3 start = At(-4, 1, 0);
    const Actor *enemy = Spawn("Drudge", start, At(-1, -8, 0) - start);
    EXPECT_TRUE(player.WaitUntil([&] { return soldier->GetHealth() < soldier->GetMaximumHealth(); }));
    EXPECT_GT(Length3(enemy->GetPosition() - start), 5);
    EXPECT_EQ(player.TakeOutput(), "");
}

TEST(MindsInTheFort, TheDeadGoOnAfterACheckpoint)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    player.Wait(1);
    FindLocalPlayerActor()->GetPhysicsComponent()->SetPhysicsBodyPosition(At(-1, -8, 0));
    const Vector3 start = At(-4, 1, 0);
    const EntityId enemy = Spawn("Drudge", start, At(-1, -8, 0) - start)->GetId();
    ASSERT_TRUE(player.WaitUntil([&] { return Length3(FindActor(enemy)->GetPosition() - start) > 2; }));
    ASSERT_TRUE(player.Run("Dravik2.Checkpoint.Save"));
    player.Wait(0.5f);
    ASSERT_TRUE(RestartFromCheckpoint(true));
    ASSERT_TRUE(player.WaitUntil([] { return GetLevelState() == LevelState::Restore; }) && player.ReachPlay());
    const Actor *restored = FindActor(enemy);
    ASSERT_TRUE(restored) << player.TakeOutput();
    ASSERT_TRUE(restored->GetAi()) << player.TakeOutput();
    EXPECT_TRUE(restored->GetAi()->IsRunning());
    const ActorClient *soldier = FindLocalPlayerActor();
    ASSERT_TRUE(soldier);
    EXPECT_TRUE(player.WaitUntil([&] { return soldier->GetHealth() < soldier->GetMaximumHealth(); }));
    EXPECT_EQ(player.TakeOutput(), "");
}

TEST(MindsInTheFort, ClimbersLeap)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    player.Wait(1);
    const ActorClient *soldier = FindLocalPlayerActor();
    soldier->GetPhysicsComponent()->SetPhysicsBodyPosition(At(-1, -8, 0));
    const Vector3 start = At(-1, -2, 0);
    const EntityId enemy = Spawn("Climber", start, At(0, -1, 0))->GetId();
    const auto leaps = [enemy]
    {
        const MoveManager *moves = FindActorClient(enemy) ? FindActorClient(enemy)->GetMoveManager() : nullptr;
        return moves && moves->GetCurrentMove() && moves->GetCurrentMove()->GetId() == MoveId::kMeleeAttackMedium;
    };
    EXPECT_TRUE(player.WaitUntil(leaps));
    EXPECT_TRUE(player.WaitUntil([&] { return soldier->GetHealth() < soldier->GetMaximumHealth(); }));
    EXPECT_EQ(player.TakeOutput(), "");
}
}
