// Ways that the fort's attack opens and closes: the gate that falls behind the players, and the wall in the cellar.

#include "audio/space/phonons.h"
#include "data/fort/fort_objectives.h"
#include "data/fort/fort_plan.h"
#include "data/fort/graves.h"
#include "data/fort/mission.h"
#include "data/sounds/game_sounds.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_router.h"
#include "game/characters/damage_event.h"
#include "game/characters/player_spawn.h"
#include "game/characters/players.h"
#include "game/objects/trap.h"
#include "game/spawners/spawn_controller.h"
#include "game/triggers/interaction_trigger.h"
#include "game/weapons/bullet_path.h"
#include "game/weapons/firearm.h"
#include "game/weapons/item.h"
#include "render/core/view.h"
#include "tests/program/fighter.h"
#include "tests/program/fort_people.h"
#include "tests/program/look.h"
#include "tests/program/player.h"

#include <memory>
#include <utility>

namespace Kovra
{
namespace
{
constexpr Vector3 kOutside = At(0, -18, 0), kUnderIt = At(0, -15.3f, 0), kInside = At(0, -12.5f, 0);
constexpr EntityId kGateStragglers = 2817, kTunnelStragglers = 2818;
constexpr Vector3 kCellar = At(-2.2f, 10, -3.2f), kTunnel = At(5, 10.1f, -3.2f);

class Siege : public testing::Test
{
protected:
    void Start(const GameOptions &options)
    {
        mGame = std::make_unique<GameDriver>(options);
        ASSERT_TRUE(mGame->StartLevel(Names::kFortLevel));
        EmptyTheFort(*mGame);
    }

    static void Put(const Vector3 &place, const Vector3 &looksAt)
    {
        gLogicHooks.mPlaceObject(FindLocalCharacter(), place, BasisFromDirection(kWorldUp, looksAt - place));
    }

    /// Returns whether a shot through the gate hits, so many metres east of its middle.
    bool HitsSomebodyOutside(f32 east)
    {
        Actor &target = AddEnemy("Drudge", kOutside + Vector3{east, 0, 0});
        target.SetAiPaused(true);
        mGame->Wait(0.1f);
        const Item *rifle = FindLocalPlayerActor()->mItems.FindItem(kWeaponGroup, HashName("rifle"));
        FireShot(static_cast<const Firearm &>(*rifle), At(east, -13, 1.12f), GetDirection(Heading::South), 1);
        const bool isHit = target.GetHealth() < target.GetMaximumHealth();
        DestroyEntityAndNotify(target);
        return isHit;
    }

    /// Lays the satchel from the hall. Returns kNoEntity if it doesn't lie there.
    EntityId LaySatchel(const Vector3 &place)
    {
        constexpr NameHash kSatchel = HashName("satchel");
        ActorClient &soldier = *FindLocalPlayerActor();
        Put(At(-4.9f, 9.2f, 0), kFortWell);
        mGame->Wait(0.5f, 0.05f);
        mGame->HoldKey('E', 0.3f);
        Put(place, kTunnel);
        mGame->Wait(0.5f, 0.05f);
        EXPECT_TRUE(soldier.mItems.FindItem(kItemGroup, kSatchel));
        UseInventoryItem(*soldier.mItems.FindInventoryCategory(kItemGroup), kSatchel);
        mGame->Wait(0.5f, 0.05f);
        mGame->HoldKey('G', 1.8f);
        mGame->Wait(1.5f, 0.05f);
        for (const GamePhysicalObject *object : GetGamePhysicalObjects())
        {
            if (object->GetClassId() == Trap::kClass)
            {
                return object->GetId();
            }
        }
        ADD_FAILURE() << "the satchel isn't there";
        return kNoEntity;
    }

    /// Shoots it from the last vault, with somebody dead on it and the wall's stones around.
    void ShootSatchel(EntityId id)
    {
        const GamePhysicalObject *satchel = FindGamePhysicalObject(id);
        ASSERT_TRUE(satchel);
        const Vector3 place = satchel->GetPosition(), eye = At(-9.4f, 9.6f, -1.6f);
        Put(eye + kWorldDown * 1.6f, place);
        KillCharacter(AddEnemy("Drudge", place).GetId());
        mGame->Wait(2, 0.05f);
        const Item *rifle = FindLocalPlayerActor()->mItems.FindItem(kWeaponGroup, HashName("rifle"));
        FireShot(static_cast<const Firearm &>(*rifle), eye, Normalised(place + kWorldUp * 0.1f - eye), 1);
        mGame->Wait(1.8f, 0.05f);
    }

    static bool IsOpen(const Vector3 &from, const Vector3 &to) { return !FindWay(from, to).empty(); }

    void GoTo(f32 time) { GoIntoSiege(*mGame, time); }

    void SaveAndLoad()
    {
        ASSERT_TRUE(SaveCheckpoint());
        ASSERT_TRUE(mGame->Run("Dravik2.Checkpoint.Load"));
        ASSERT_TRUE(mGame->WaitUntil([] { return GetLevelState() == LevelState::Restore; }) && mGame->ReachPlay());
    }

    static u32 CountFrom(EntityId spawner)
    {
        u32 count = 0;
        for (const Actor *actor : GetActors())
        {
            count += actor->mSpawner == spawner && actor->GetHealth() > 0;
        }
        return count;
    }

    static const Actor *FindSomebodyIn(const PlanBox &box)
    {
        for (const Actor *actor : GetActors())
        {
            const Vector3 &place = actor->GetPosition();
            if (actor->mPlayer == kNoEntity && actor->GetHealth() > 0 && place.x > box.mWest && place.x < box.mEast &&
                place.z > box.mSouth && place.z < box.mNorth && -place.y > box.mBottom && -place.y < box.mTop)
            {
                return actor;
            }
        }
        return nullptr;
    }

    std::unique_ptr<GameDriver> mGame;
};
}

TEST_F(Siege, GateFallsBehindWhoHasComeInAndSparesWhoStandsBelow)
{
    Start(kWithPictures);
    GameDriver &game = *mGame;
    EXPECT_GT(GetGateHeight(), 2.3f);
    Actor &drudge = AddEnemy("Drudge", kUnderIt);
    drudge.SetAiPaused(true);
    const EntityId id = drudge.GetId();
    Actor &pursuer = AddEnemy("Drudge", At(0, -30, 0));
    pursuer.SetAiPaused(true);
    Put(kInside, kFortWell);
    game.Wait(2, 0.05f);
    EXPECT_GT(GetGateHeight(), 2.3f) << "nobody who comes after him is shut out";
    DestroyEntityAndNotify(pursuer);
    game.Wait(2, 0.05f);
    EXPECT_GT(GetGateHeight(), 1.6f) << "it waits above him";
    EXPECT_EQ(FindActor(id)->GetHealth(), FindActor(id)->GetMaximumHealth());
    DestroyEntityAndNotify(*FindActor(id));
    game.Wait(2, 0.05f);
    EXPECT_LT(GetGateHeight(), 0.05f);

    LookFrom(game, At(1.5f, -8.5f, 1.7f), kUnderIt + kWorldUp * 1.5f, "mission_gate_falls");
    EXPECT_TRUE(HitsSomebodyOutside(0)) << "between two bars";
    EXPECT_FALSE(HitsSomebodyOutside(0.155f)) << "there is a bar";
    Put(At(0, -14, 0), kFortWell);
    game.Wait(0.5f);
    EXPECT_GT(GetCurrentView().mPosition.z, kUnderIt.z) << "nobody sees himself through the bars";

    SaveAndLoad();
    EXPECT_LT(GetGateHeight(), 0.05f);

    // A player who was left outside can let himself in.
    Put(kOutside, kInside);
    game.Wait(0.3f);
    ASSERT_NE(GetTriggerOffer().mPrompt, nullptr);
    game.PressKey('E');
    game.Wait(7.5f);
    EXPECT_GT(GetGateHeight(), 2.3f);
    EXPECT_EQ(GetTriggerOffer().mPrompt, nullptr);
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST_F(Siege, GateIsRaisedByAttackersAndLetDownAgain)
{
    Start(kWithPictures);
    GameDriver &game = *mGame;
    FindActor(FindLocalCharacter())->SetActorOptionByte(true);
    Put(kInside, kFortWell);
    game.Wait(2);
    Put(kOutside, kInside);
    game.Wait(0.3f);
    game.PressKey('E');
    game.Wait(20);
    EXPECT_GT(GetGateHeight(), 2.3f);
    EXPECT_EQ(CountFrom(kGateStragglers), 0u) << "nobody attacks yet";
    Put(kInside, kFortWell);
    GoTo(15.5f);
    EmptyTheFort(game);
    game.Wait(1.5f);
    EXPECT_LT(GetGateHeight(), 0.05f) << "it is down when they come";
    Put(At(-2, -14.4f, 5), kOutside); // in the gun room
    const EntityId raiser = AddEnemy("Drudge.Attacker", At(0, -23, 0)).GetId();
    game.Wait(18);
    EXPECT_LT(GetGateHeight(), 0.05f) << "whoever is quick can still stop him";
    EXPECT_TRUE(FindPhonon(kGatePushedPhonon)->mIsActive);
    EXPECT_EQ(GetObjectives().FindClassInstance(HoldGateObjective)->mContent.mState, ObjectiveState::Ready);
    EXPECT_LT(FindActor(raiser)->GetPosition().z, -15.3f);
    LookFrom(game, At(1.2f, -10, 1.7f), kUnderIt + kWorldUp * 1.3f, "mission_gate_pushed");
    const auto isUp = [] { return GetTriggerOffer().mPrompt != nullptr; };
    EXPECT_TRUE(game.WaitUntil(isUp));
    EXPECT_GT(GetGateHeight(), 2.3f);
    EmptyTheFort(game); // there is only room for so many
    EXPECT_TRUE(game.WaitUntil([] { return CountFrom(kGateStragglers) > 1; })) << "more and more come";
    EmptyTheFort(game);
    SaveAndLoad();
    EXPECT_TRUE(game.WaitUntil(isUp));

    game.PressKey('E');
    game.Wait(2);
    EXPECT_LT(GetGateHeight(), 0.05f);
    EXPECT_EQ(GetTriggerOffer().mPrompt, nullptr);
    EmptyTheFort(game);
    game.Wait(25);
    EXPECT_EQ(CountFrom(kGateStragglers), 0u);
    EXPECT_FALSE(FindPhonon(kGatePushedPhonon)->mIsActive);
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST_F(Siege, GateIsDownWhenTheyComeThoughSomebodyHasStayedOutside)
{
    constexpr EntityId kAllInside = 2629; // waits for the others once a friend has come in
    Start(kQuick);
    FindActor(FindLocalCharacter())->SetActorOptionByte(true);
    SendEntityMessage(
        *GetObjectives().FindClassInstance(GetInObjective), CreateEntityMessage(MessageId::Activate), kAllInside);
    GoTo(15.5f);
    EmptyTheFort(*mGame);
    mGame->Wait(2);
    EXPECT_LT(GetGateHeight(), 0.05f);
}

TEST_F(Siege, CheckpointsWaitUntilSomebodyIsInTheFort)
{
    Start(kQuick);
    mGame->Wait(2); // the checkpoint of the beginning may still be due
    const auto *last = &GetCheckpointBuffer();
    const auto isSaved = [&]
    {
        const auto *before = std::exchange(last, &GetCheckpointBuffer());
        return last != before;
    };
    const auto request = [&]
    {
        SendEntityMessage(*FindActor(FindLocalCharacter()), CreateEntityMessage(MessageId::Activate), kCheckpointId);
        mGame->Wait(2);
    };
    request();
    EXPECT_FALSE(isSaved());
    Put(kFortTowerTop, kFortWell);
    mGame->Wait(2);
    EXPECT_TRUE(isSaved());
    ASSERT_TRUE(mGame->Run("Dravik2.Checkpoint.Load"));
    ASSERT_TRUE(mGame->WaitUntil([] { return GetLevelState() == LevelState::Restore; }) && mGame->ReachPlay());
    last = &GetCheckpointBuffer();
    request();
    EXPECT_TRUE(isSaved()) << "also after going back";
}

TEST_F(Siege, TunnelLetsThemInUntilTheSatchelBuriesIt)
{
    Start(kWithPictures);
    GameDriver &game = *mGame;
    FindActor(FindLocalCharacter())->SetActorOptionByte(true);
    Put(kInside, kFortWell);
    game.Wait(2);
    GoTo(1);
    EXPECT_FALSE(IsOpen(kCellar, kTunnel));
    const EntityId satchel = LaySatchel(At(-0.8f, 10.1f, -3.2f));
    Put(At(-11.5f, 14.5f, -3.2f), kCellar);
    GoTo(95.5f);
    EXPECT_TRUE(IsOpen(kCellar, kTunnel));
    EXPECT_TRUE(game.WaitUntil([] { return FindSomebodyIn({-8, -0.5f, 7, 15.5f, -3.5f, -1}); })) << "over the stones";
    LookFrom(game, At(-3.2f, 9.4f, -1.5f), At(0.3f, 10.3f, -2.2f), "mission_wall_bursts");
    EXPECT_TRUE(game.WaitUntil([] { return CountFrom(kTunnelStragglers) > 0; }));

    // The satchel has stayed at the place of the wall.
    EmptyTheFort(game);
    const EntityId victim = AddEnemy("Drudge", kTunnel).GetId();
    ShootSatchel(satchel);
    EXPECT_FALSE(FindGamePhysicalObject(satchel));
    EXPECT_TRUE(!FindActor(victim) || FindActor(victim)->GetHealth() <= 0);
    EXPECT_FALSE(IsOpen(kCellar, kTunnel));
    EXPECT_EQ(GetObjectives().FindClassInstance(TunnelAttackObjective)->mContent.mState, ObjectiveState::Completed);
    EXPECT_EQ(GetObjectives().FindClassInstance(WallAttackObjective)->mContent.mState, ObjectiveState::Ready)
        << "the next ones set out at once";
    game.Wait(30);
    EXPECT_FALSE(FindSomebodyIn({0.4f, 8, 9, 13.5f, -3.5f, -0.5f})) << "nobody comes that way any more";
    SaveAndLoad();
    EXPECT_FALSE(IsOpen(kCellar, kTunnel));
    game.Wait(15);
    EXPECT_EQ(CountFrom(kTunnelStragglers), 0u);
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST_F(Siege, ClimbersComeThroughTheBreachesAndTheBuriedOutOfTheEarth)
{
    Start(kWithPictures);
    GameDriver &game = *mGame;
    FindActor(FindLocalCharacter())->SetActorOptionByte(true);
    Put(At(-16, 18.6f, 5), At(0, 18.6f, 5));
    game.Wait(2);
    GoTo(150);
    EmptyTheFort(game); // there is only room for so many
    const auto find = [](const char *who) -> Actor *
    {
        for (Actor *actor : GetActors())
        {
            if (actor->mBlueprintName == HashName(who) && actor->GetHealth() > 0)
            {
                return actor;
            }
        }
        return nullptr;
    };
    ASSERT_TRUE(game.WaitUntil([&] { return find("Climber.Attacker"); }));
    const EntityId climber = find("Climber.Attacker")->GetId();
    EXPECT_GT(-FindActor(climber)->GetPosition().y, -1);
    EXPECT_GT(FindActor(climber)->GetPosition().z, 20) << "outside, at the foot of the wall";
    EXPECT_TRUE(game.WaitUntil([&] { return -FindActor(climber)->GetPosition().y > 3; }));
    EXPECT_GT(FindActor(climber)->GetPosition().z, 20) << "up the stones";
    LookFrom(game, At(-11, 26, 5), At(-2, 21, 4), "mission_breach");
    EXPECT_TRUE(game.WaitUntil([&] { return FindActor(climber)->GetPosition().z < 19.5f; }));
    EmptyTheFort(game);

    Put(At(-7.5f, -4.3f, 0), kGraves[2]);
    GoTo(285.5f);
    Look(game, "mission_earth_stirs");
    EmptyTheFort(game);
    ASSERT_TRUE(game.WaitUntil([&] { return find("Buried.Attacker"); }));
    const EntityId first = find("Buried.Attacker")->GetId();
    const Vector3 grave = FindActor(first)->GetPosition();
    EXPECT_GT(Length3(FindLocalPlayerActor()->GetPosition() - grave), 1.4f) << "his arms would reach through him";
    game.PressKey(kKeyEscape); // a pause is none for him
    game.Wait(8);
    game.PressKey(kKeyEscape);
    game.Wait(2.4f);
    EXPECT_LT(Length3(FindActor(first)->GetPosition() - grave), 0.1f) << "he is still half in it";
    EXPECT_TRUE(FindActor(first)->FindClient()->IsInMove());
    LookFrom(game, grave + At(2, -2, 1.6f), grave + kWorldUp * 0.5f, "mission_buried");
    Put(At(-16, 18.6f, 5), grave); // else he may have a victim without a step
    EXPECT_TRUE(game.WaitUntil([&] { return Length3(FindActor(first)->GetPosition() - grave) > 2; }));
    EXPECT_EQ(game.TakeOutput(), "");
}

/// With friends there are more enemies.
TEST_F(Siege, AnAttackLastsUntilAllWhoComeAreDead)
{
    constexpr EntityId kColumn = 2816;
    Start({.mDrawsWorld = false});
    Put(kInside, kFortWell);
    SpawnController &column = *GetSpawnControllers().FindClassInstance(kColumn);
    column.mLimits[0] = column.mLimits[1];
    const i32 all = column.mLimits[0].mMaxToSpawn;
    SendEntityMessage(column, CreateEntityMessage(MessageId::Activate));
    Objective &task = *GetObjectives().FindClassInstance(ColumnObjective);
    SendEntityMessage(task, CreateEntityMessage(MessageId::ReadyObjective));
    i32 dead = 0;
    EXPECT_TRUE(mGame->WaitUntil(
        [&]
        {
            for (Actor *actor : GetActors())
            {
                if (actor->mSpawner == kColumn && actor->GetHealth() > 0)
                {
                    actor->Kill();
                    ++dead;
                }
            }
            return task.mContent.mState == ObjectiveState::Completed;
        }));
    EXPECT_EQ(dead, all);
    EXPECT_EQ(task.mContent.mCount, task.mContent.mTarget);
}

TEST_F(Siege, DISABLED_GateLooks)
{
    Start({.mWidth = 1280, .mHeight = 720, .mShadowDetail = 3, .mHasEffects = true, .mDrawsWorld = false});
    GameDriver &game = *mGame;
    Put(kInside, kFortWell);
    game.Wait(0.1f);
    for (u32 i = 0; i < 4; ++i)
    {
        game.Wait(0.3f, 0.05f);
        LookFrom(game, At(1.5f, -8.5f, 1.7f), kUnderIt + kWorldUp * 1.5f, "gate_falls_" + std::to_string(i));
    }
    game.Wait(3);
    LookFrom(game, At(1.5f, -8.5f, 1.7f), kUnderIt + kWorldUp * 1.5f, "gate_is_down");
    Put(At(-0.8f, -19, 0), kInside);
    game.Wait(0.5f);
    Look(game, "gate_outside");
    game.PressKey('E');
    game.Wait(3);
    Look(game, "gate_rises");
    game.Wait(5);
    Put(At(15, 14.2f, 17), kUnderIt);
    game.Wait(0.5f);
    Look(game, "gate_from_tower");
    Put(At(-1.7f, -14.2f, 5), At(-1.7f, -16, 5));
    game.Wait(1);
    Look(game, "gate_drum");
    game.PressKey('E');
    game.Wait(0.3f);
    LookFrom(game, At(-0.4f, -13.9f, 6.7f), At(-1.7f, -15.7f, 5.7f), "gate_drum_near");
}

TEST_F(Siege, DISABLED_SapLooks)
{
    Start({.mWidth = 1280, .mHeight = 720, .mShadowDetail = 3, .mHasEffects = true, .mDrawsWorld = false});
    GameDriver &game = *mGame;
    FindActor(FindLocalCharacter())->SetActorOptionByte(true);
    const auto look = [&](const char *name, u32 count, f32 pause)
    {
        for (u32 i = 0; i < count; ++i)
        {
            game.Wait(pause, 0.05f);
            LookFrom(game, At(-3.2f, 9.4f, -1.5f), At(0.3f, 10.3f, -2.2f), name + std::to_string(i));
        }
    };
    Put(At(-6.5f, 14, -3.2f), kCellar);
    look("sap_1_wall_", 1, 1);
    GoTo(94.8f);
    look("sap_2_bursts_", 5, 0.15f);
    look("sap_3_open_", 3, 3);
    EmptyTheFort(game);
    constexpr EntityId kBeam = 2621;
    SendDamageEvent(MakeDamageEvent(kBlastDamage, kBeam, 1000, FindLocalCharacter()));
    look("sap_4_falls_", 3, 0.3f);
    look("sap_5_buried_", 1, 9);
    EXPECT_EQ(game.TakeOutput(), "");
}
}
