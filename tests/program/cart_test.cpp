// The powder cart of the last attack.

#include "data/fort/cart.h"
#include "data/fort/fort_objectives.h"
#include "data/fort/fort_plan.h"
#include "data/level/breakables.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_router.h"
#include "flow/checkpoint.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/damage_event.h"
#include "game/characters/players.h"
#include "game/objects/containers/container_client.h"
#include "game/objects/containers/container_entity.h"
#include "game/objects/explosion.h"
#include "game/spawners/spawn_controller.h"
#include "play/game_settings.h"
#include "tests/program/fighter.h"
#include "tests/program/fort_people.h"
#include "tests/program/look.h"
#include "tests/program/player.h"

#include <algorithm>
#include <cstdio>

namespace Kovra
{
static constexpr EntityId kGateWing = 2608;

/// Moves the cart as if it had driven for so many seconds. It notices its arrival only after a checkpoint.
static void PutCart(GameDriver &game, f32 seconds)
{
    constexpr f32 kDrive = 78.6f;
    SendEntityMessage(*FindActor(FindLocalCharacter()),
                      CreateEntityMessage(MessageId::ReplaceFirstPart, WordPayload{kWhole}),
                      kCartId);
    game.Wait(0.1f);
    FindContainerClient(kCartId)
        ->GetContent()
        ->FindByTemplateId(HashName("Cart.cart_rolls"))
        ->SetValue(seconds / kDrive);
    game.Wait(0.1f);
}

static bool IsSpanDown()
{
    return FindContainer(kSpanId)->GetBlockedLinkCount() > 0;
}

static ObjectiveState GetTask()
{
    return GetObjectives().FindClassInstance(StopCartObjective)->mContent.mState;
}

/// Returns the highest speed, in metres a second, of all broken or loose objects in the next seconds.
static f32 MeasureFastest(GameDriver &game, f32 seconds)
{
    f32 fastest = 0;
    const auto measure = [&fastest](const ModelObject &, const PhysicsComponent &body)
    { fastest = std::max(fastest, Length3(body.GetPhysicsBodyVelocity())); };
    for (f32 time = 0; time < seconds; time += 0.1f)
    {
        game.Wait(0.1f);
        for (const ContainerEntity *thing : GetContainers())
        {
            if (const ContainerClient *client = FindContainerClient(thing->GetId()))
            {
                client->VisitBodies(measure);
            }
        }
    }
    return fastest;
}

static void SaveAndLoad(GameDriver &game)
{
    game.Wait(3);
    ASSERT_TRUE(SaveCheckpoint() && game.Frame());
    ASSERT_TRUE(game.Run("Dravik2.Checkpoint.Load"));
    game.Wait(1);
    ASSERT_TRUE(game.ReachPlay());
}

static bool BeginAgain(GameDriver &game)
{
    return game.Run("Core.Restart") && game.WaitUntil([] { return GetLevelState() == LevelState::Restore; }) &&
           game.ReachPlay();
}

TEST(Cart, IsShotOnTheBridgeAndTakesThatAlong)
{
    GameDriver game(kWithPictures);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    game.Wait(0.5f);
    EmptyTheFort(game);
    gLogicHooks.mPlaceObject(FindLocalCharacter(), At(0, -22, 0), {});
    PutCart(game, 61.5f);
    Actor &bystander = AddEnemy("Captain", At(0.7f, -37.3f, 0)); // behind it
    bystander.SetAiPaused(true);
    const EntityId captain = bystander.GetId();
    EXPECT_FALSE(IsSpanDown());
    FeedMouseButton(1, true); // he aims
    for (u32 shot = 0; shot < 10 && !IsSpanDown(); ++shot)
    {
        ActorClient &player = *FindLocalPlayerActor();
        const Vector3 eye = player.GetPosition() + kWorldUp * 1.6f;
        player.GetCharacterCamera()->SetCameraLookDirection(
            Normalised(FindContainer(kCartId)->GetPlace() + kWorldUp * 0.8f - eye));
        game.Wait(0.3f);
        game.Click();
        game.Wait(1);
    }
    FeedMouseButton(1, false);
    EXPECT_TRUE(IsSpanDown());
    LookFrom(game, At(9, -18, 7.5f), At(0, -35, 0), "mission_bridge_falls");
    EXPECT_EQ(GetTask(), ObjectiveState::Completed);
    const auto isDead = [captain]
    {
        const Actor *actor = FindActor(captain);
        return !actor || actor->GetHealth() <= 0;
    };
    EXPECT_TRUE(game.WaitUntil(isDead)) << "he stood on it";
    SaveAndLoad(game);
    EXPECT_TRUE(IsSpanDown());

    // A player on the wrong side can climb back over the wreck.
    const EntityId player = FindLocalCharacter();
    gLogicHooks.mPlaceObject(player, At(0.7f, -40.5f, 0), {});
    game.Wait(0.3f);
    FindLocalPlayerActor()->GetCharacterCamera()->SetCameraLookDirection(GetDirection(Heading::North));
    game.HoldKey('W', 4);
    EXPECT_GT(FindActor(player)->GetPosition().z, -31);

    // The dead can't. Others come over the walls all the same.
    constexpr EntityId kClimbers = 2804;
    for (i32 i = 0; i < 12; ++i)
    {
        AddEnemy("Drudge", At(f32(i % 4) - 1, -46.0f - f32(i / 4), 0));
    }
    SendEntityMessage(*FindActor(player), CreateEntityMessage(MessageId::Activate), kClimbers);
    EXPECT_TRUE(game.WaitUntil([] { return HasAnybodyComeFrom(kClimbers); }));

    ASSERT_TRUE(BeginAgain(game));
    EXPECT_FALSE(IsSpanDown());
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(Cart, GoesOffByAGrenadeAndBreaksTheBridgeInCompanyToo)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    game.Wait(0.5f);
    EmptyTheFort(game);
    gGameSettings.mIsCampaign = false;
    PutCart(game, 62);
    ApplyExplosion({.mDamageType = kBlastDamage,
                    .mDamage = 150,
                    .mInnerRadius = 2,
                    .mOuterRadius = 6,
                    .mPosition = FindContainer(kCartId)->GetPlace() + At(1, 0, -0.4f)});
    const f32 fastest = MeasureFastest(game, 1);
    EXPECT_GT(fastest, 4);
    EXPECT_LT(fastest, 25);
    EXPECT_EQ(GetTask(), ObjectiveState::Completed);
    EXPECT_TRUE(IsSpanDown());
    ResetGameSettings();
}

TEST(Cart, GoesOnAfterACheckpointAndBurnsAtTheGate)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    game.Wait(0.5f);
    EmptyTheFort(game);
    PutCart(game, 70);
    const f32 north = FindContainer(kCartId)->GetPlace().z;
    SaveAndLoad(game);
    EXPECT_NEAR(FindContainer(kCartId)->GetPlace().z, north + 3.5f, 1.5f);
    EXPECT_TRUE(game.WaitUntil([] { return GetTask() == ObjectiveState::Failed; }));
    const Vector3 gate = FindContainer(kCartId)->GetPlace();
    EXPECT_NEAR(gate.z, -18.4f, 0.1f);
    SaveAndLoad(game);
    EXPECT_EQ(FindContainer(kCartId)->GetPlace(), gate) << "it burns";
    const Vector3 wing = FindContainer(kGateWing)->GetPlace();
    EXPECT_GT(FindContainer(kGateWing)->GetBlockedLinkCount(), 0u);
    EXPECT_LT(MeasureFastest(game, 4), 25) << "its light pieces don't fly out of sight either";
    EXPECT_NE(FindContainer(kCartId)->GetPlace(), gate) << "only pieces are left";
    EXPECT_EQ(FindContainer(kGateWing)->GetBlockedLinkCount(), 0u) << "it is broken";
    EXPECT_FALSE(IsSpanDown());
    EXPECT_TRUE(game.WaitUntil([] { return CountLivingEnemies() > 3; })) << "nothing holds them up any more";

    ASSERT_TRUE(BeginAgain(game));
    EXPECT_EQ(FindContainer(kGateWing)->GetPlace(), wing);
    EXPECT_LT(FindContainer(kCartId)->GetPlace().z, -90);
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(Cart, IsFollowedByTheCaptainAndPushesWhoStandsInItsWay)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    game.Wait(0.5f);
    EmptyTheFort(game);
    const auto getLead = [](EntityId who)
    { return FindContainer(kCartId)->GetPlace().z - FindActor(who)->GetPosition().z; };
    PutCart(game, 4);
    const EntityId captain = AddEnemy("Captain.Attacker", At(0, -97, -7)).GetId();
    game.Wait(10);
    EXPECT_NEAR(getLead(captain), 2, 2);

    PutCart(game, 68);
    const EntityId player = FindLocalCharacter();
    gLogicHooks.mPlaceObject(player, At(0.2f, -26, 0), {});
    game.Wait(5);
    EXPECT_NEAR(getLead(player), -1.6f, 0.3f);
    EXPECT_EQ(FindActor(player)->GetHealth(), 100);
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(Cart, DISABLED_Looks)
{
    GameDriver game({.mWidth = 1280, .mHeight = 720, .mShadowDetail = 3, .mHasEffects = true, .mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    Actor &player = *FindActor(FindLocalCharacter());
    player.SetActorOptionByte(true);
    game.Wait(0.5f);
    EmptyTheFort(game);
    const auto getPlace = [] { return FindContainer(kCartId)->GetPlace(); };
    const auto look = [&](const Vector3 &from, const Vector3 &at, const char *name)
    {
        gLogicHooks.mPlaceObject(FindLocalCharacter(), At(-9, -2, 0), {});
        LookFrom(game, from, at, name);
    };
    PutCart(game, 20);
    look(getPlace() + At(3, 3.5f, 1.8f), getPlace(), "cart_near");
    game.Wait(0.2f);
    look(getPlace() + At(-3, 1, 0.3f), getPlace(), "cart_wheel_1");
    game.Wait(0.2f);
    look(getPlace() + At(-3, 1, 0.3f), getPlace(), "cart_wheel_2");
    look(At(15, 13.3f, 18.9f), getPlace(), "cart_tower");
    PutCart(game, 57);
    game.Wait(2);
    look(At(0, -15.4f, 6.6f), getPlace(), "cart_gun_room");
    look(At(9, -18, 7.5f), getPlace(), "cart_wall");
    look(getPlace() + At(4, 2, -1), getPlace(), "cart_below");
    FindContainer(kCartId)->DamageMember(0, 1000, getPlace());
    for (u32 step = 0; step < 5; ++step)
    {
        game.Wait(step == 0 ? 0.1f : 0.4f);
        look(At(9, -18, 7.5f), At(0, -35, 0), ("cart_blast_" + std::to_string(step)).c_str());
    }
    game.Wait(5);
    look(At(0, -26, 1.7f), At(0, -36, -3), "cart_gap");
    look(At(10, -36, 3), At(0, -33, -5), "cart_gap_side");

    ASSERT_TRUE(BeginAgain(game));
    EmptyTheFort(game);
    FindActor(FindLocalCharacter())->SetActorOptionByte(true);
    PutCart(game, 72);
    SaveAndLoad(game);
    EXPECT_TRUE(game.WaitUntil([] { return GetTask() == ObjectiveState::Failed; }));
    game.Wait(4);
    for (u32 step = 0; step < 7; ++step)
    {
        look(At(2, -5, 1.8f), At(0, -16, 1.5f), ("cart_gate_" + std::to_string(step)).c_str());
    }
    EXPECT_TRUE(game.WaitUntil([] { return CountLivingEnemies() > 4; }));
    game.Wait(10);
    look(At(2, -5, 1.8f), At(0, -16, 1.5f), "cart_column");
    EXPECT_EQ(game.TakeOutput(), "");
}

/// The last attack as in the game, from its beginning.
TEST(Cart, DISABLED_LastAttack)
{
    GameDriver game({.mWidth = 1280, .mHeight = 720, .mShadowDetail = 3, .mHasEffects = true, .mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    Actor &player = *FindActor(FindLocalCharacter());
    game.Wait(0.5f);
    EmptyTheFort(game);
    for (const u32 objective : {GetInObjective, ClearYardObjective, FindOilObjective, CarryOilObjective})
    {
        SendEntityMessage(player, CreateEntityMessage(MessageId::CompleteObjective), objective);
        game.Wait(0.3f);
    }
    player.SetActorOptionByte(true);
    gLogicHooks.mPlaceObject(FindLocalCharacter(), At(14.6f, 14.2f, 17), {});
    const Objective &hold = *GetObjectives().FindClassInstance(HoldLampObjective);
    const auto setRate = [&](f32 rate) {
        SendEntityMessage(
            player, CreateEntityMessage(MessageId::SetObjectiveRate, FloatPayload{rate}), HoldLampObjective);
    };
    setRate(40);
    EXPECT_TRUE(game.WaitUntil([&] { return hold.GetTimeLeft() < 112; }));
    setRate(1);
    EmptyTheFort(game);
    for (u32 step = 0; step < 19; ++step)
    {
        game.Wait(5, 0.05f);
        const Vector3 cart = FindContainer(kCartId)->GetPlace();
        std::printf("%.0f s: cart %.1f %.1f task %u span %u |",
                    double(360 - hold.GetTimeLeft()),
                    double(cart.x),
                    double(cart.z),
                    u32(GetTask()),
                    u32(IsSpanDown()));
        for (const Actor *actor : GetActors())
        {
            if (actor->mPlayer == kNoEntity && actor->GetHealth() > 0)
            {
                const Vector3 place = actor->GetPosition();
                std::printf(" %s %.0f %.0f", GetEnemyName(*actor).c_str(), double(place.x), double(place.z));
            }
        }
        std::printf("\n");
        std::fflush(stdout);
        if (step == 2 || step == 5 || step == 8 || step == 12)
        {
            LookFrom(game, cart + At(3, 7, 2.6f), cart, ("attack_near_" + std::to_string(step)).c_str());
            LookFrom(game, At(15, 13.3f, 18.9f), cart, ("attack_tower_" + std::to_string(step)).c_str());
        }
    }
    EXPECT_EQ(game.TakeOutput(), "");
}
}
