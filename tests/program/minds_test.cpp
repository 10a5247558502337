#include "ai/characters/character_controller.h"
#include "ai/tasks/task_pools.h"
#include "core/maths/random.h"
#include "core/text/name_hash.h"
#include "data/fort/fort_plan.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_lists.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_router.h"
#include "flow/checkpoint.h"
#include "frontend/hud/awareness_meter.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/player_spawn.h"
#include "game/moves/framework/game_move.h"
#include "game/moves/framework/move_requests.h"
#include "game/weapons/bullet_path.h"
#include "game/weapons/firearm.h"
#include "physics/physics_component.h"
#include "render/core/view.h"
#include "tests/program/fort_people.h"
#include "tests/program/player.h"

#include <cmath>

namespace Kovra
{
static Actor *Spawn(const char *blueprint, const Vector3 &place, const Vector3 &direction)
{
    auto *enemy = new Actor(kNoEntity);
    enemy->mBlueprintName = HashName(blueprint);
    enemy->mBlueprintCategory = kActorCategory;
    ApplyObjectBlueprint(*enemy);
    enemy->GiveFirstItems();
    enemy->SetTransform(place, MatrixFromDirection(direction), false);
    enemy->ReapplyState();
    enemy->ReplicateState(kNoEntity, true);
    return enemy;
}

// Nothing is drawn here: the direction of a weapon must not depend on whether it is visible.
TEST(MindsInTheFort, RiflemenHitWhomTheySee)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    const ActorClient *soldier = FindLocalPlayerActor();
    ASSERT_TRUE(soldier);
    gLogicHooks.mPlaceObject(soldier->GetId(), {-20, 0, -10}, {});
    const Actor *rifleman = Spawn("Rifleman", {-20, 0, -3}, {0, 0, -1});
    EXPECT_TRUE(player.WaitUntil([&] { return soldier->GetHealth() < soldier->GetMaximumHealth(); }));
    EXPECT_EQ(GetAwarenessMeter().Get().mCount, 1u);
    KillCharacter(rifleman->GetId());
    player.Wait(0.2f);
    EXPECT_EQ(GetAwarenessMeter().Get().mCount, 0u) << "the dead have lost nobody";
    EXPECT_EQ(player.TakeOutput(), "");
}

TEST(SoldierInTheFort, HitsWhomHeAimsAt)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    const ActorClient *soldier = FindLocalPlayerActor();
    ASSERT_TRUE(soldier && soldier->GetCurrentWeapon());
    const auto &rifle = static_cast<const Firearm &>(*soldier->GetCurrentWeapon());
    for (f32 angle = 0; angle < 2 * kPi; angle += 0.5f)
    {
        const Vector3 place = {-20, 0, -8};
        Actor *enemy = Spawn("Drudge", place, {0, 0, 1});
        player.Wait(0.1f);
        const Vector3 direction = {std::sin(angle), 0, std::cos(angle)};
        FireShot(rifle, place + kWorldUp * 1.2f - direction * 1.5f, direction, 1);
        player.Wait(0.1f);
        EXPECT_LT(enemy->GetHealth(), enemy->GetMaximumHealth()) << angle;
        DestroyEntityAndNotify(*enemy);
    }
}

TEST(SoldierInTheFort, DiesInTheRavine)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    ASSERT_TRUE(FindLocalPlayerActor());
    gLogicHooks.mPlaceObject(FindLocalPlayerActor()->GetId(), {3, 10, -26}, {});
    EXPECT_TRUE(player.See(Names::kGameOverPage));
    EXPECT_TRUE(FindLocalPlayerActor());
    EXPECT_EQ(player.TakeOutput(), "");
}

TEST(MindsInTheFort, TheDeadStrikeWhomTheySee)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    const ActorClient *soldier = FindLocalPlayerActor();
    ASSERT_TRUE(soldier);
    EmptyTheFort(player);
    player.Wait(1);
    const Vector3 ahead = soldier->GetFacing();
    Actor *enemy = Spawn("Drudge", soldier->GetPosition() + ahead * 2, -ahead);
    const auto *mind = static_cast<CharacterAiController *>(enemy->GetAi());
    ASSERT_TRUE(mind);
    EXPECT_TRUE(player.WaitUntil([&] { return mind->GetCurrentTargetId() == soldier->GetId(); }));
    EXPECT_TRUE(player.WaitUntil([&] { return soldier->GetHealth() < soldier->GetMaximumHealth(); }));
    EXPECT_EQ(player.TakeOutput(), "");
}

TEST(MindsInTheFort, TheDeadDontStrikeThroughWalls)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    EmptyTheFort(player);
    player.Wait(1);
    const ActorClient *soldier = FindLocalPlayerActor();
    gLogicHooks.mPlaceObject(soldier->GetId(), At(-7.3f, 12, 0), {}); // in the hall
    const Actor *enemy = Spawn("Drudge", At(-7.3f, 7.2f, 0), At(0, 1, 0));
    auto *mind = static_cast<CharacterAiController *>(enemy->GetAi());
    ASSERT_TRUE(player.WaitUntil([&] { return mind->IsTargetKnown(soldier->GetId(), 1); }));
    gLogicHooks.mPlaceObject(soldier->GetId(), At(-7.3f, 5.5f, 0), {}); // outside
    gLogicHooks.mPlaceObject(enemy->GetId(), At(-7.3f, 7.2f, 0), {});
    EXPECT_TRUE(player.WaitUntil([&] { return soldier->GetHealth() < soldier->GetMaximumHealth(); }));
    EXPECT_GT(enemy->GetPosition().x, -6.4f) << "it has come to the door";
    EXPECT_EQ(player.TakeOutput(), "");
}

TEST(MindsInTheFort, TheDeadComeForWhomTheySee)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    const ActorClient *soldier = FindLocalPlayerActor();
    ASSERT_TRUE(soldier);
    EmptyTheFort(player);
    player.Wait(1);
    soldier->GetPhysicsComponent()->SetPhysicsBodyPosition(At(-1, -8, 0));
    const Vector3 start = At(-4, 1, 0);
    const Actor *enemy = Spawn("Drudge", start, At(-1, -8, 0) - start);
    EXPECT_TRUE(player.WaitUntil([&] { return soldier->GetHealth() < soldier->GetMaximumHealth(); }));
    EXPECT_GT(Length3(enemy->GetPosition() - start), 5);
    EXPECT_EQ(player.TakeOutput(), "");
}

TEST(MindsInTheFort, WhoFellStillLiesAfterACheckpoint)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    Actor *enemy = Spawn("Drudge", {-20, 0, -8}, {0, 0, 1});
    const EntityId id = enemy->GetId();
    player.Wait(0.5f);
    enemy->Kill();
    const auto lies = [id]
    {
        const ActorClient *fallen = FindActorClient(id);
        return fallen && fallen->IsRagdoll();
    };
    ASSERT_TRUE(player.WaitUntil(lies));
    ASSERT_TRUE(player.ReachCheckpoint() && RestartFromCheckpoint(true));
    ASSERT_TRUE(player.WaitUntil([] { return GetLevelState() == LevelState::Restore; }) && player.ReachPlay());
    EXPECT_TRUE(player.WaitUntil(lies));
}

TEST(MindsInTheFort, TheDeadGoOnAfterACheckpoint)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    EmptyTheFort(player);
    player.Wait(1);
    FindLocalPlayerActor()->GetPhysicsComponent()->SetPhysicsBodyPosition(At(-1, -8, 0));
    const Vector3 start = At(-4, 1, 0);
    const EntityId enemy = Spawn("Drudge", start, At(-1, -8, 0) - start)->GetId();
    ASSERT_TRUE(player.WaitUntil([&] { return Length3(FindActor(enemy)->GetPosition() - start) > 2; }));
    ASSERT_TRUE(SaveCheckpoint());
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
    EmptyTheFort(player);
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

/// A crowd that is given orders, shot at and removed leaves nothing behind.
TEST(MindsInTheFort, NothingIsLeftOfACrowd)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    EmptyTheFort(player);
    player.Wait(1);
    SeedRandom(11);
    const Vector3 yard = At(-1, -8, 0);
    FindLocalPlayerActor()->GetPhysicsComponent()->SetPhysicsBodyPosition(yard);
    constexpr const char *kKinds[] = {"Drudge", "Climber", "Fuse", "Rifleman", "Marksman", "Captain"};
    std::vector<EntityId> crowd;
    for (u32 i = 0; i < 12; ++i)
    {
        const Vector3 place = yard + At(f32(i % 6) * 1.5f - 4, 3 + f32(i / 6) * 1.5f, 0);
        crowd.push_back(Spawn(kKinds[i % 6], place, yard - place)->GetId());
    }
    for (u32 frame = 0; frame < 150; ++frame)
    {
        player.Frame();
        const EntityId id = crowd[u32(RandomIntInRange(0, i32(crowd.size()) - 1))];
        // Orders of every kind, with any content.
        constexpr MessageId kOrders[] = {MessageId::AddTarget,
                                         MessageId::SetStance,
                                         MessageId::PauseAi,
                                         MessageId::ReplaceBehaviourTree,
                                         MessageId::EnterGuidanceNode,
                                         MessageId::EndMove,
                                         MessageId::Deactivate,
                                         MessageId::Activate};
        if (EntityMessage *message = CreateEntityMessage(kOrders[frame % 8], u32(RandomIntInRange(0, 5)) * 4))
        {
            message->mAddress = message->mSecondId = id;
            PostEntityMessage(message);
        }
        if (frame % 40 == 39)
        {
            SendDamageEvent(MakeDamageEvent(HashName("Base"), id, 1000));
        }
        Actor *actor = frame % 60 == 59 ? FindActor(id) : nullptr;
        if (actor)
        {
            DestroyEntityAndNotify(*actor);
        }
    }
    EXPECT_GT(GetTaskCount(), 0u);
    player.Stop();
    EXPECT_EQ(GetTaskCount(), 0u);
    EXPECT_TRUE(GetAiControllers().IsEmpty());
}
}
