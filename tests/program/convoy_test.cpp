// The mission in the valley: three lorries on their way to the fort.

#include "ai/characters/character_controller.h"
#include "data/column/column_mission.h"
#include "data/column/column_music.h"
#include "data/column/convoy.h"
#include "data/column/dead.h"
#include "data/column/old_tank.h"
#include "data/column/toll_bar.h"
#include "data/column/valley.h"
#include "data/vehicles/vehicles.h"
#include "effects/data/effect_stores.h"
#include "effects/runtime/effect_instance.h"
#include "effects/runtime/effect_list.h"
#include "entity/classes/effects/dynamic_light.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/classes/logic/logic_trigger.h"
#include "entity/classes/objectives/objective.h"
#include "entity/classes/objectives/objective_marker.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_lists.h"
#include "entity/messages/event_links.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/character_ragdoll.h"
#include "game/characters/characters.h"
#include "game/characters/damage_event.h"
#include "game/characters/players.h"
#include "game/moves/framework/game_move.h"
#include "game/moves/framework/move_requests.h"
#include "game/objects/explosion.h"
#include "game/objects/projectile.h"
#include "game/objects/trap.h"
#include "game/objects/turret.h"
#include "game/objects/vehicles/vehicle_attributes.h"
#include "game/objects/vehicles/vehicle_client.h"
#include "game/spawners/spawn_controller.h"
#include "game/spawners/spawn_point.h"
#include "game/weapons/item_definition.h"
#include "physics/collision/static_world.h"
#include "physics/physics_component.h"
#include "play/subtitle.h"
#include "resources/blueprints/blueprints.h"
#include "resources/text/text_tables.h"
#include "tests/program/column_places.h"
#include "tests/program/fort_people.h"
#include "tests/program/look.h"
#include "tests/program/player.h"
#include "tests/support/describe_mind.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <ctime>
#include <string>
#include <vector>

namespace Kovra
{
namespace
{
class Convoy : public testing::Test
{
protected:
    static constexpr f32 kFrame = 1.0f / 20;

    void Start(const GameOptions &options)
    {
        mGame = std::make_unique<Player>(options);
        ASSERT_TRUE(mGame->ReachFrontEnd());
        ASSERT_TRUE(mGame->StartLevel("Column/Column_LVL02"));
    }
    /// Prints where everybody is, as soon as the state is reached or time is up.
    bool Reach(EntityId objective, ObjectiveState state, f32 seconds)
    {
        const Objective *task = GetObjectives().FindClassInstance(objective);
        std::vector<f64> frames; // milliseconds of this thread
        const auto now = []
        {
            timespec time;
            clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
            return static_cast<f64>(time.tv_sec) * 1e3 + static_cast<f64>(time.tv_nsec) / 1e6;
        };
        for (f32 time = 0; time < seconds && task->mContent.mState != state; time += kFrame)
        {
            const f64 start = now();
            mGame->Frame(kFrame);
            frames.push_back(now() - start);
            mTime += kFrame;
        }
        std::sort(frames.begin(), frames.end());
        std::printf("%4.0f s, objective %u: %s  lorries at",
                    static_cast<f64>(mTime),
                    objective - kFirstObjectiveId,
                    task->mContent.mState == state ? "reached." : "NOT REACHED.");
        for (u32 lorry = 0; lorry < kConvoyLorries; ++lorry)
        {
            const Vehicle *vehicle = FindVehicle(kFirstConvoyLorryId + lorry);
            std::printf(
                " %.0f (%.1f m/s)", static_cast<f64>(GetNorth(lorry)), static_cast<f64>(vehicle ? vehicle->mSpeed : 0));
        }
        const size_t count = frames.size();
        std::printf("  enemies %u, frames of %.1f ms, 1 in 100 %.1f ms\n",
                    CountLivingEnemies(),
                    count ? frames[count / 2] : 0,
                    count ? frames[count * 99 / 100] : 0);
        std::fflush(stdout);
        return task->mContent.mState == state;
    }
    static void GetOn(const Vehicle &lorry)
    {
        gLogicHooks.mPlaceObject(FindLocalCharacter(), OnBed(lorry), lorry.GetOrientation());
    }
    /// Uses the gun from the bed, whether the lorry waits or drives, and leaves it. The lorry doesn't slow down.
    void ManGun(const Vehicle &lorry)
    {
        const f32 speed = lorry.mSpeed;
        const auto findPlace = [&lorry]
        { return lorry.GetPosition() - lorry.GetOrientation().GetForward() * 2.1f + kWorldUp * 1.2f; };
        ActorClient &me = *FindLocalPlayerActor();
        const auto look = [&](const Vector3 &local)
        {
            me.SetLookDirection(ToWorld(lorry.GetOrientation(), Normalised(local)));
            me.GetCharacterCamera()->SetCameraLookDirection(me.GetLookDirection());
        };
        // He looks at the gun, but his body still faces aside, as after a bend.
        const Matrix3 aside = lorry.GetOrientation() * MatrixFromEulerAngles({0, 0.7f, 0});
        gLogicHooks.mPlaceObject(FindLocalCharacter(), findPlace(), aside);
        look({0, 0, 1});
        mGame->Wait(0.4f);
        mGame->PressKey('E');
        EXPECT_TRUE(mGame->WaitUntil([&] { return me.mTurret != kNoEntity; }, kFrame));
        EXPECT_LT(Length3(me.GetPosition() - findPlace()), 1);
        mGame->Wait(1, kFrame);
        EXPECT_LT(Length3(me.GetPosition() - findPlace()), 0.6f) << "he stands behind the gun";
        EXPECT_GE(lorry.mSpeed, speed);
        if (std::getenv("PICTURES"))
        {
            const Matrix3 ahead = lorry.GetOrientation();
            const Vector3 place = findPlace();
            Look(*mGame, "convoy_gun");
            LookFrom(*mGame, place + ahead.GetForward() * 6 + ahead.GetRight() * 4 + kWorldUp, place, "convoy_gunner");
        }
        // He stands still where a bench is, too, also in frames that are shorter than a step of the physics.
        constexpr f32 kShortFrame = 1.0f / 144;
        look({2, 0, 1});
        mGame->Wait(1, kShortFrame);
        const PlacedClientObject &bed = *FindPlacedObject(lorry.GetId());
        const auto getPlace = [&] { return ToLocal(bed.GetOrientation(), me.GetPosition() - bed.GetPosition()); };
        const Vector3 place = getPlace();
        f32 farthest = 0;
        for (u32 frame = 0; frame < 12; ++frame)
        {
            mGame->Frame(kShortFrame);
            farthest = std::max(farthest, Length3(getPlace() - place));
        }
        EXPECT_LT(farthest, 0.05f);
        mGame->PressKey('E');
        Vector3 last = getPlace(), lastStep;
        f32 hardestJerk = 0;
        const auto hasLeft = [&]
        {
            const Vector3 step = getPlace() - last;
            hardestJerk = std::max(hardestJerk, Length3(step - lastStep));
            last += step;
            lastStep = step;
            return me.mTurret == kNoEntity && !me.IsInMove();
        };
        EXPECT_TRUE(mGame->WaitUntil(hasLeft, 1.0f / 60));
        EXPECT_LT(hardestJerk, 0.09f) << "he shakes on his way";
        EXPECT_NEAR(getPlace().y, place.y, 0.03f) << "he stood on the bed, too, while he aimed aside";
        EXPECT_LT(Length3(me.GetPosition() - findPlace()), 0.6f) << "he is back on the bed, between the benches";
        EXPECT_GE(lorry.mSpeed, speed);
    }
    /// An enemy is shot on the bed while the lorry drives. Returns false if he stays behind on the road.
    [[nodiscard]] bool LiesOnBedWhenShot(const Vehicle &lorry)
    {
        Actor &enemy = AddEnemy("Rifleman.Pass", OnBed(lorry));
        enemy.SetDamageable(true);
        mGame->Wait(0.3f, kFrame);
        DamageEvent shot = MakeDamageEvent(HashName("Rifle"), enemy.GetId(), 1e5f);
        shot.mInstigator = FindLocalCharacter();
        SendDamageEvent(shot);
        mGame->Wait(2.5f, kFrame);
        const CharacterRagdoll *fallen = FindActorClient(enemy.GetId())->GetRagdoll();
        const Vector3 way = fallen ? GetRagdollRootPosition(*fallen->GetRagdoll()) - lorry.GetPosition() : Vector3();
        return Length3(way) < 3.5f && way.y < -0.7f;
    }
    /// Lays a satchel in the tank's way.
    static Trap *LaySatchel(f32 north)
    {
        auto *satchel = new Trap(kNoEntity);
        satchel->mBlueprintName = HashName("satchel");
        PlacementRecord place;
        place.mPosition = FindPlaceByRoad(north, -2.2f);
        satchel->InitFromPlacement(place);
        satchel->ApplyBlueprint(*FindBlueprint(kItemCategory, satchel->mBlueprintName));
        satchel->ReapplyState();
        satchel->ReplicateState(kNoEntity, true);
        return satchel;
    }
    /// Returns how many are alive. outNearest: distance from the player to the nearest.
    static u32 CountRaidersOfPass(f32 &outNearest)
    {
        u32 count = 0;
        outNearest = 1000;
        for (const Actor *actor : GetActors())
        {
            const NameHash name = actor->mBlueprintName;
            if ((name == HashName("Rifleman.Pass") || name == HashName("Drudge.Pass")) && actor->GetHealth() > 0)
            {
                ++count;
                outNearest = std::min(outNearest,
                                      Length3(actor->GetPosition() - FindActor(FindLocalCharacter())->GetPosition()));
            }
        }
        return count;
    }
    static void PutTank(f32 north)
    {
        FindVehicle(kOldTankId)
            ->Teleport(FindPlaceByRoad(north, -2.2f) + kWorldUp * 0.1f,
                       QuaternionFromMatrix3(MatrixFromDirection(-GetRoadHeading(north))));
    }
    /// Puts the player there and holds the use key.
    void Use(const Vector3 &place, f32 seconds)
    {
        gLogicHooks.mPlaceObject(FindLocalCharacter(), place, {});
        mGame->Wait(0.4f);
        FeedKey('E', true);
        mGame->Wait(seconds);
        FeedKey('E', false);
    }
    /// Expects the closing scene and then the results.
    void ExpectVictory()
    {
        EXPECT_TRUE(mGame->WaitUntil([] { return IsCutscenePlaying(); }, kFrame));
        EXPECT_TRUE(mGame->See(Names::kMissionCompletePage));
    }
    static f32 GetNorth(u32 lorry)
    {
        const Vehicle *vehicle = FindVehicle(kFirstConvoyLorryId + lorry);
        return vehicle ? vehicle->GetPosition().z : 0;
    }

    std::unique_ptr<Player> mGame;
    f32 mTime = 0;
};
}

/// The lorries leave when a player has reached them, and stop at the barrier. Turning its crank wakes the dead behind
/// the mill. When it is up, the fight's music ends, even if some are left. A burning lorry has no lights.
TEST_F(Convoy, WaitsAtTheFordUntilTheBarIsRaised)
{
    Start(kQuick);
    FindActor(FindLocalCharacter())->SetHealth(1e6f);
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kFirstConvoyLorryId)->mSpeed > 3; }, kFrame));
    EXPECT_EQ(FindActor(kFirstConvoyRiderId)->GetModelPart(0), HashName(kCabFigure));
    Vehicle *lorry = FindVehicle(kFirstConvoyLorryId);
    ManGun(*lorry);
    EXPECT_TRUE(LiesOnBedWhenShot(*lorry));
    lorry->Teleport(FindPlaceByRoad(300, -0.4f) + kWorldUp * 0.1f,
                    QuaternionFromMatrix3(MatrixFromDirection(GetRoadHeading(300))));
    SendEntityMessage(*lorry, CreateEntityMessage(MessageId::StartDriving));
    EXPECT_TRUE(Reach(RaiseBarObjective, ObjectiveState::Ready, 20));
    EXPECT_LT(Length3(lorry->GetPosition() - FindConvoyPlace(ConvoyBay::Ford, 0)), 1);
    ManGun(*lorry);
    // After another hit, the sign stays as long as after the first.
    const auto isInDanger = []
    {
        const auto *sign = GetObjectiveMarkers().FindClassInstance(GetMarkerId(ProtectObjective));
        return sign && sign->IsActive();
    };
    for (u32 hit = 0; hit < 2; ++hit)
    {
        lorry->TakeDamage(MakeDamageEvent(HashName("Test"), kNoEntity, 60), false, true);
        mGame->Wait(8, kFrame);
        EXPECT_TRUE(isInDanger());
    }
    mGame->Wait(5, kFrame);
    EXPECT_FALSE(isInDanger());
    const u32 enemies = CountLivingEnemies();
    gLogicHooks.mPlaceObject(FindLocalCharacter(), GetTollCrank() + Vector3{-1.2f, 1.2f, 1.8f}, {});
    mGame->Wait(0.4f);
    mGame->PressKey('E');
    EXPECT_TRUE(mGame->WaitUntil([&] { return CountLivingEnemies() > enemies; }, kFrame));
    EXPECT_FALSE(GetObjectiveMarkers().FindClassInstance(GetMarkerId(RaiseBarObjective))->IsActive()) << "it turns";
    const auto *fight = static_cast<const LogicTrigger *>(FindEntity(kColumnMusicId + Fighting));
    EXPECT_TRUE(fight->GetResult());
    SendEntityMessage(*GetObjectives().FindClassInstance(RaiseBarObjective),
                      CreateEntityMessage(MessageId::CompleteObjective));
    EXPECT_TRUE(mGame->WaitUntil([&] { return !fight->GetResult(); }, kFrame));
    const auto isLit = [&]
    {
        bool isLit = false;
        for (const BaseEntity *entity : WalkEntities())
        {
            isLit |= entity->GetClassId() == DynamicLight::kClass && entity->IsActive() &&
                     static_cast<const DynamicLight &>(*entity).GetDefinition().mTarget == kFirstConvoyLorryId;
        }
        return isLit;
    };
    EXPECT_TRUE(isLit());
    EXPECT_FALSE(lorry->IsDamageable()) << "it may have to wait for a player who still fights";
    lorry->Kill();
    EXPECT_TRUE(mGame->WaitUntil([&] { return !isLit(); }, kFrame));
    EXPECT_FALSE(GetObjectiveMarkers().FindClassInstance(GetMarkerId(ProtectObjective))) << "what is there to protect?";

    // No enemy wastes his powder on the burnt lorry.
    const Vector3 next = FindConvoyPlace(ConvoyBay::Ford, 1);
    const EntityId fuse = AddEnemy("Fuse.Ford", lorry->GetPosition() + Vector3{6, 0, 8}).GetId();
    Vector3 last;
    const auto hasGoneOff = [&]
    {
        const Actor *actor = FindActor(fuse);
        last = actor && actor->GetHealth() > 0 ? actor->GetPosition() : last;
        return !actor || actor->GetHealth() <= 0;
    };
    gLogicHooks.mPlaceObject(FindLocalCharacter(), FindPlaceByRoad(250), {});
    EXPECT_TRUE(mGame->WaitUntil(hasGoneOff, kFrame));
    EXPECT_LT(Length3(last - next), 8);
    EXPECT_EQ(mGame->TakeOutput(), "");
}

/// On the bank beside the road, the gunner neither rises nor sinks when he leaves the gun.
TEST_F(Convoy, LetsGunnersStandOnItsBedWhereItLeans)
{
    Start(kQuick);
    Vehicle &lorry = *FindVehicle(kFirstConvoyLorryId);
    SendEntityMessage(lorry, CreateEntityMessage(MessageId::BrakeVehicle, FlagPayload{1}));
    lorry.Teleport(FindPlaceByRoad(120, -7) + kWorldUp * 0.3f,
                   QuaternionFromMatrix3(MatrixFromDirection(GetRoadHeading(120))));
    mGame->Wait(2);
    ManGun(lorry);
}

TEST_F(Convoy, RidersKeepTheirSeatsForAGrenade)
{
    Start(kQuick);
    const Vehicle &lorry = *FindVehicle(kFirstConvoyLorryId + kConvoyLorries - 1);
    const ActorClient &rider = *FindActorClient(lorry.GetOccupant(Vehicle::kSeats - 1));
    auto *grenade = new GenericProjectile(kNoEntity, FindLocalCharacter());
    grenade->mBlueprintName = HashName("grenade");
    grenade->mBlueprintCategory = kItemCategory;
    ApplyObjectBlueprint(*grenade);
    grenade->ReapplyState();
    grenade->Launch(lorry.GetPosition() + Vector3{4, -1, 0}, {}, {}, FindLocalCharacter(), 1, 4);
    for (f32 time = 0; time < 3; time += kFrame)
    {
        mGame->Frame(kFrame);
        ASSERT_TRUE(rider.IsInMove()) << time;
        ASSERT_EQ(rider.GetMoveManager()->GetCurrentMove()->GetId(), MoveId::kVehiclePassengerIdle) << time;
    }
}

/// Guards who have seen the player search for a while. Then they return to their places.
TEST_F(Convoy, GuardsForgetWhoHides)
{
    Start(kQuick);
    FindActor(FindLocalCharacter())->SetHealth(1e6f);
    const auto isFighting = [](const Actor &actor)
    {
        const CharacterAiController *mind = actor.mSpawnPoint != kNoEntity ? GetCharacterMind(actor) : nullptr;
        return mind && mind->GetAwareness() == Awareness::Fighting;
    };
    const auto isAway = [&](const Actor &actor)
    {
        const SpawnPoint *post = GetSpawnPoints().FindClassInstance(actor.mSpawnPoint);
        return post && (isFighting(actor) || Length3(actor.GetPosition() - post->mPosition) > 12);
    };
    gLogicHooks.mPlaceObject(FindLocalCharacter(), FindPlaceByRoad(384, 2), {});
    ASSERT_TRUE(mGame->WaitUntil([&] { return FindWhoever(isFighting); }));
    gLogicHooks.mPlaceObject(FindLocalCharacter(), FindPlaceByRoad(360), {});
    EXPECT_TRUE(mGame->WaitUntil([&] { return FindWhoever(isAway); }));
    mGame->Wait(5, kFrame);
    gLogicHooks.mPlaceObject(FindLocalCharacter(), FindPlaceByRoad(60), {});
    AgeMemories(50);
    EXPECT_TRUE(mGame->WaitUntil([&] { return !FindWhoever(isAway); }));
    EXPECT_EQ(mGame->TakeOutput(), "");
}

/// A player who is shot while the lorries wait in a bay continues there from the checkpoint. They leave as soon
/// afterwards as they would have, with him on the bed on which he stood.
TEST_F(Convoy, GoesOnFromACheckpoint)
{
    Start(kQuick);
    FindActor(FindLocalCharacter())->SetHealth(1e6f);
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kFirstConvoyLorryId + 2)->mSpeed > 1; }, kFrame));
    BringLorries(ConvoyBay::Ford, 20);
    EXPECT_TRUE(Reach(RaiseBarObjective, ObjectiveState::Ready, 20));
    mGame->Wait(8, kFrame);
    GetOn(*FindVehicle(kFirstConvoyLorryId));
    SendEntityMessage(*GetObjectives().FindClassInstance(RaiseBarObjective),
                      CreateEntityMessage(MessageId::CompleteObjective));
    mGame->Wait(4, kFrame);
    ASSERT_TRUE(HasCheckpoint() && mGame->Run("Dravik2.Checkpoint.Load"));
    ASSERT_TRUE(mGame->WaitUntil([] { return GetLevelState() == LevelState::Restore; }) && mGame->ReachPlay());
    for (u32 lorry = 0; lorry < kConvoyLorries; ++lorry)
    {
        EXPECT_LT(
            Length3(FindVehicle(kFirstConvoyLorryId + lorry)->GetPosition() - FindConvoyPlace(ConvoyBay::Ford, lorry)),
            1);
    }
    for (const TurretClient *gun : GetTurretClients())
    {
        EXPECT_EQ(gun->GetAttachParent(), kFirstConvoyLorryId);
    }
    EXPECT_TRUE(Reach(FirstBoardObjective + u32(ConvoyBay::Ford), ObjectiveState::Completed, 8));
    EXPECT_TRUE(mGame->WaitUntil([] { return FindVehicle(kFirstConvoyLorryId + 2)->mSpeed > 3; }, kFrame));
    for (u32 lorry = 0; lorry < kConvoyLorries; ++lorry)
    {
        EXPECT_GT(GetNorth(lorry), FindConvoyPlace(ConvoyBay::Ford, lorry).z + 2);
        EXPECT_FALSE(FindVehicle(kFirstConvoyLorryId + lorry)->IsDamageable()) << "its wreck would stop the others";
    }
    EXPECT_LT(Length3(FindActor(FindLocalCharacter())->GetPosition() - FindVehicle(kFirstConvoyLorryId)->GetPosition()),
              3);
    EXPECT_EQ(mGame->TakeOutput(), "");
}

/// Without this threat, players would have no reason to stop the tank.
TEST_F(Convoy, IsLostToTheTankWhenNobodyStopsIt)
{
    Start(kQuick);
    FindActor(FindLocalCharacter())->SetHealth(1e6f);
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kFirstConvoyLorryId + 2)->mSpeed > 1; }, kFrame));
    BringLorries(ConvoyBay::Quarry, 20);
    EXPECT_TRUE(Reach(HoldQuarryObjective, ObjectiveState::Ready, 20));
    EventLinkSet begins;
    AddStartOfTank(begins, 3);
    FireLinkSet(begins, kNoEntity);
    PutTank(kTanksEnd + 6);
    const auto areLost = [](u32 wanted)
    {
        u32 count = 0;
        for (u32 lorry = 0; lorry < kConvoyLorries; ++lorry)
        {
            count += FindVehicle(kFirstConvoyLorryId + lorry)->IsDestroyed();
        }
        return count >= wanted;
    };
    EXPECT_TRUE(mGame->WaitUntil([&] { return areLost(1); }, kFrame));
    EXPECT_TRUE(mGame->WaitUntil([&] { return areLost(2); }, kFrame));
    EXPECT_EQ(mGame->TakeOutput(), "");
}

/// The lorry first blows its horn, because the player may just be away from his keyboard.
TEST_F(Convoy, SetsAsideWhoStandsInItsWayForGood)
{
    Start(kQuick);
    const f32 start = GetNorth(0), health = FindActor(FindLocalCharacter())->GetHealth();
    gLogicHooks.mPlaceObject(FindLocalCharacter(), FindPlaceByRoad(start + 6, -0.4f), {});
    EXPECT_TRUE(mGame->WaitUntil([&] { return GetNorth(0) > start + 15; }, kFrame));
    EXPECT_EQ(FindActor(FindLocalCharacter())->GetHealth(), health);
    EXPECT_EQ(mGame->TakeOutput(), "");
}

/// Each lorry needs a can, and players can carry only one at a time. The lorries leave as soon as a player is on a bed.
TEST_F(Convoy, LeavesTheSawmillOnceAllTanksAreFull)
{
    Start(kQuick);
    FindActor(FindLocalCharacter())->SetHealth(1e6f);
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kFirstConvoyLorryId + 2)->mSpeed > 1; }, kFrame));
    BringLorries(ConvoyBay::Ford, 20);
    EXPECT_TRUE(Reach(RaiseBarObjective, ObjectiveState::Ready, 20));
    mGame->Wait(8, kFrame);
    BringLorries(ConvoyBay::Sawmill, 8); // they turn sharply there
    EXPECT_TRUE(Reach(FindFuelObjective, ObjectiveState::Ready, 20));
    const auto count = [](EntityId id) { return GetObjectives().FindClassInstance(id)->mContent.mCount; };
    for (u32 can = 0; can < kFuelCans; ++can)
    {
        Use(BesideCan(can), 2);
        EXPECT_EQ(count(FindFuelObjective), can + 1);
        if (can == 0)
        {
            Use(BesideCan(can + 1), 2);
            EXPECT_EQ(count(FindFuelObjective), 1u);
        }
        Use(FindConvoyPlace(ConvoyBay::Sawmill, 1) + Vector3{3, -0.3f, 0}, 3.5f);
        EXPECT_EQ(count(CarryFuelObjective), can + 1);
    }
    const auto searches = [](const Actor &actor)
    { return actor.GetHealth() > 0 && Length3(actor.GetPosition() - BesideCan(0)) < 12; };
    EXPECT_TRUE(FindWhoever(searches)) << "the noise wakes whoever is near";
    const Vehicle &lorry = *FindVehicle(kFirstConvoyLorryId);
    GetOn(lorry);
    EXPECT_TRUE(Reach(FirstBoardObjective + u32(ConvoyBay::Sawmill), ObjectiveState::Completed, 8));
    EXPECT_TRUE(mGame->WaitUntil([&] { return lorry.mSpeed > 3; }, kFrame));
    EXPECT_LT(Length3(FindActor(FindLocalCharacter())->GetPosition() - lorry.GetPosition()), 3) << "he rides along";
    ManGun(lorry);
    EXPECT_EQ(mGame->TakeOutput(), "");
}

/// Counts the signs on the screen for the tank and for later objectives.
static u32 CountSigns()
{
    u32 count = 0;
    for (EntityId id = StopTankObjective; id <= FetchSatchelObjective; ++id)
    {
        const ObjectiveContent &content = GetObjectives().FindClassInstance(id)->mContent;
        for (u32 i = 0; content.mState == ObjectiveState::Ready && i < content.mMarkers.GetCount(); ++i)
        {
            count += GetObjectiveMarkers().FindClassInstance(content.mMarkers[i])->IsActive();
        }
    }
    return count;
}

/// The dead attack the waiting lorries, and the comrades get off. After that the tank starts as soon as a player
/// reaches the ruins, and drives until a satchel explodes below it. The remaining dead disappear when nobody is
/// looking.
TEST_F(Convoy, HoldsTheQuarryAndStopsTheTank)
{
    Start(kQuick);
    FindActor(FindLocalCharacter())->SetHealth(1e6f);
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kFirstConvoyLorryId + 2)->mSpeed > 1; }, kFrame));
    BringLorries(ConvoyBay::Quarry, 20);
    EXPECT_TRUE(Reach(HoldQuarryObjective, ObjectiveState::Ready, 20));
    const Objective &hold = *GetObjectives().FindClassInstance(HoldQuarryObjective);
    const Vehicle &last = *FindVehicle(kFirstConvoyLorryId + kConvoyLorries - 1);
    const u32 riders = last.CountOccupants(), enemies = CountLivingEnemies();
    EXPECT_TRUE(mGame->WaitUntil([&] { return last.CountOccupants() == riders - 6; }, kFrame));
    EXPECT_TRUE(mGame->WaitUntil([&] { return CountLivingEnemies() > enemies; }, kFrame));
    EXPECT_TRUE(hold.IsTimerRunning());
    SendEntityMessage(hold, CreateEntityMessage(MessageId::CompleteObjective));
    EXPECT_TRUE(Reach(StopTankObjective, ObjectiveState::Ready, 2));
    EXPECT_TRUE(Reach(FetchSatchelObjective, ObjectiveState::Ready, 6));
    EXPECT_EQ(CountSigns(), 1u);
    Vehicle &tank = *FindVehicle(kOldTankId);
    gLogicHooks.mPlaceObject(FindLocalCharacter(), OnValleyGround(37, 1021), {}); // the ruins where satchels lie
    EXPECT_TRUE(mGame->WaitUntil([&] { return tank.mSpeed > 0.5f; }, kFrame));
    EXPECT_EQ(CountSigns(), 1u) << "where to lay one";
    gLogicHooks.mPlaceObject(FindLocalCharacter(), FindTanksPlace(1036), {});
    EXPECT_TRUE(mGame->WaitUntil([&] { return tank.mSpeed > 2; }, kFrame)) << "he needn't wait for long";
    EXPECT_FALSE(IsAnyPlayerBusy());
    for (const f32 post : {1060.0f, 1012.0f})
    {
        PutTank(post + 3);
        EXPECT_TRUE(mGame->WaitUntil([&] { return tank.GetPosition().z < post - 1; }, kFrame));
        EXPECT_EQ(CountSigns(), 1u);
    }
    const ObjectiveMarker &lastTrap = *GetObjectiveMarkers().FindClassInstance(GetMarkerId(StopTankObjective, 3));
    EXPECT_FALSE(lastTrap.IsActive());
    gLogicHooks.mPlaceObject(FindLocalCharacter(), OnValleyGround(31, 861), {}); // another one lies there
    EXPECT_TRUE(mGame->WaitUntil([&] { return lastTrap.IsActive(); }, kFrame));
    EXPECT_EQ(CountSigns(), 1u);
    gLogicHooks.mPlaceObject(FindLocalCharacter(), FindTanksPlace(1036), {});
    PutTank(1050);
    EXPECT_TRUE(IsAnyPlayerBusy()) << "else he would begin again before its gun";
    constexpr f32 kPlace = 1100;
    PutTank(kPlace + 8);
    Trap *satchel = LaySatchel(kPlace);
    EXPECT_TRUE(mGame->WaitUntil([&] { return tank.GetPosition().z < kPlace + 3; }, kFrame));
    EXPECT_FALSE(tank.IsDestroyed());
    satchel->TakeDamage(MakeDamageEvent(HashName("Bullet"), FindLocalCharacter(), 100), true, true);
    EXPECT_TRUE(Reach(StopTankObjective, ObjectiveState::Completed, 4));
    EXPECT_TRUE(Reach(FirstBoardObjective + u32(ConvoyBay::Quarry), ObjectiveState::Ready, 3));
    const auto standsOnWayBack = [](const Actor &actor)
    { return actor.mBlueprintName == HashName("Drudge") && actor.GetPosition().z > 900; };
    EXPECT_FALSE(FindWhoever(standsOnWayBack)) << "the tank got past the ruins: players would see him appear";

    const Vehicle &first = *FindVehicle(kFirstConvoyLorryId);
    GetOn(first);
    ASSERT_TRUE(mGame->WaitUntil([&] { return first.mSpeed > 1; }, kFrame));
    const char16_t *farewell = FindText(HashName(Names::kSpokenTexts), HashName("Column.Stay"));
    ASSERT_TRUE(farewell);
    bool isExplained = false;
    f32 nearest = 0; // metres
    u32 left = CountRaidersOfPass(nearest);
    EXPECT_GT(left, 0u);
    for (f32 time = 0, distance = 0; time < 20; time += kFrame)
    {
        mGame->Frame(kFrame);
        isExplained = isExplained || std::u16string(GetSubtitle()) == farewell;
        const u32 count = CountRaidersOfPass(distance);
        if (count < left)
        {
            std::printf(
                "%.1f s: %u of %u vanish, the nearest %.0f m away\n", f64(time), left - count, left, f64(nearest));
        }
        left = count;
        nearest = distance;
    }
    EXPECT_EQ(left, 0u);
    EXPECT_TRUE(isExplained) << "why is the last lorry empty?";
    EXPECT_EQ(mGame->TakeOutput(), "");
}

/// All three come through the pass, each in its own lane, and nothing stands in it.
TEST_F(Convoy, IsWonAtTheFort)
{
    Start(kQuick);
    FindActor(FindLocalCharacter())->SetHealth(1e6f);
    gAreCutscenesSkipped = false;
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kFirstConvoyLorryId + 2)->mSpeed > 1; }, kFrame));
    // Killing its driver stops the tank, and nobody needs to fight the rest of it.
    DamageEvent shot = MakeDamageEvent(HashName("Bullet"), kOldTankId, 110, FindLocalCharacter());
    shot.mPart = static_cast<i32>(VehicleAttribute::kHatch);
    FindVehicle(kOldTankId)->TakeDamage(shot, false, true);
    EXPECT_FALSE(FindVehicle(kOldTankId)->IsDestroyed());
    EXPECT_TRUE(mGame->WaitUntil([] { return FindVehicle(kOldTankId)->IsDestroyed(); }, kFrame));
    mGame->Wait(2, kFrame);
    const Objective &board = *GetObjectives().FindClassInstance(FirstBoardObjective + u32(ConvoyBay::Quarry));
    EXPECT_EQ(board.mContent.mState, ObjectiveState::NotReady) << "no lorry is there yet";
    BringLorries(ConvoyBay::Fort, 110);
    EXPECT_TRUE(Reach(EscortObjective, ObjectiveState::Completed, 45));
    ExpectVictory();
    EXPECT_EQ(mGame->TakeOutput(), "");
}

/// The tank drives from the pass to its last position, and nothing stops it. Prints where it is.
TEST_F(Convoy, DISABLED_TankComesAllTheWay)
{
    Start(kQuick);
    FindActor(FindLocalCharacter())->SetHealth(1e6f);
    EventLinkSet begins;
    AddStartOfTank(begins, 1);
    FireLinkSet(begins, kNoEntity);
    const Vehicle &tank = *FindVehicle(kOldTankId);
    LaySatchel(1150); // on which it rolls
    for (f32 time = 0; time < 300 && tank.GetPosition().z > kTanksEnd + 5; time += 20)
    {
        mGame->Wait(20, kFrame);
        std::printf("%.0f ", static_cast<f64>(tank.GetPosition().z));
    }
    EXPECT_LT(tank.GetPosition().z, kTanksEnd + 5);
}

/// The player's tasks without the fights: he can't be hurt. Prints the time of each. With LOADS=1 he continues from a
/// checkpoint in each bay.
TEST_F(Convoy, DISABLED_WholeWay)
{
    Start(kQuick);
    FindActor(FindLocalCharacter())->SetHealth(1e6f);
    const auto getOn = [&](ConvoyBay bay)
    {
        if (std::getenv("LOADS"))
        {
            mGame->Wait(3, kFrame);
            ASSERT_TRUE(SaveCheckpoint() && mGame->Run("Dravik2.Checkpoint.Load"));
            ASSERT_TRUE(mGame->WaitUntil([] { return GetLevelState() == LevelState::Restore; }) && mGame->ReachPlay());
            FindActor(FindLocalCharacter())->SetHealth(1e6f);
        }
        gLogicHooks.mPlaceObject(FindLocalCharacter(), FindConvoyPlace(bay, 1) + Vector3{3, -0.3f, 0}, {});
    };
    EXPECT_TRUE(Reach(RaiseBarObjective, ObjectiveState::Ready, 90));
    mGame->Wait(3, kFrame);
    Use(GetTollCrank() + Vector3{-1.2f, 1.2f, 1.8f}, 0.2f);
    EXPECT_TRUE(Reach(RaiseBarObjective, ObjectiveState::Completed, 60));
    getOn(ConvoyBay::Ford);
    EXPECT_TRUE(Reach(FindFuelObjective, ObjectiveState::Ready, 90));
    for (u32 can = 0; can < kFuelCans; ++can)
    {
        Use(BesideCan(can), 2);
        Use(FindConvoyPlace(ConvoyBay::Sawmill, 1) + Vector3{3, -0.3f, 0}, 3.5f);
    }
    EXPECT_TRUE(Reach(FindFuelObjective, ObjectiveState::Completed, 3));
    EXPECT_TRUE(Reach(CarryFuelObjective, ObjectiveState::Completed, 3));
    getOn(ConvoyBay::Sawmill);
    EXPECT_TRUE(Reach(HoldQuarryObjective, ObjectiveState::Ready, 90));
    EXPECT_TRUE(Reach(HoldQuarryObjective, ObjectiveState::Completed, 160));
    mGame->Wait(20, kFrame);
    FindVehicle(kOldTankId)->TakeDamage(MakeDamageEvent(HashName("Test"), FindLocalCharacter(), 1e6f), true, true);
    EXPECT_TRUE(Reach(StopTankObjective, ObjectiveState::Completed, 3));
    getOn(ConvoyBay::Quarry);
    gAreCutscenesSkipped = false;
    EXPECT_TRUE(Reach(EscortObjective, ObjectiveState::Completed, 120));
    ExpectVictory();
    EXPECT_EQ(mGame->TakeOutput(), "");
}

/// The comrades on the last lorry get off at the quarry and shoot at the attackers. Prints what they think.
TEST_F(Convoy, DISABLED_ComradesFight)
{
    Start(kQuick);
    FindActor(FindLocalCharacter())->SetHealth(1e6f);
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kFirstConvoyLorryId + 2)->mSpeed > 1; }, kFrame));
    BringLorries(ConvoyBay::Quarry, 20);
    EXPECT_TRUE(Reach(HoldQuarryObjective, ObjectiveState::Ready, 20));
    const EntityId first = kFirstConvoyRiderId + 2 * Vehicle::kSeats + 2;
    for (f32 time = 0; time < 80; time += 10)
    {
        mGame->Wait(10, kFrame);
        const Actor *comrade = FindActor(first), *nearest = nullptr;
        for (const Actor *actor : GetActors())
        {
            const auto away = [&](const Actor &other) { return Length3(other.GetPosition() - comrade->GetPosition()); };
            const bool isEnemy = comrade && actor->GetTeam() != comrade->GetTeam() && actor->GetHealth() > 0;
            nearest = isEnemy && (!nearest || away(*actor) < away(*nearest)) ? actor : nearest;
        }
        std::printf("%.0f s: %u enemies. %s\n",
                    static_cast<f64>(time),
                    CountLivingEnemies(),
                    comrade ? DescribeMind(*comrade, nearest).c_str() : "gone");
    }
}

/// The things that the player finds there are enough to destroy it.
TEST_F(Convoy, DISABLED_TankFallsToASatchelOrThreeGrenades)
{
    Start(kQuick);
    FindActor(FindLocalCharacter())->SetHealth(1e6f);
    Vehicle *tank = FindVehicle(kOldTankId);
    const auto blow = [&](const char *item)
    {
        const Blueprint *blueprint = FindBlueprint(kItemCategory, HashName(item));
        const Bounds bounds = tank->GetPhysicsComponent()->GetPhysicsBodyBounds();
        ExplosionRecord blast;
        blast.mDamageType = kBlastDamage;
        blast.mInstigator = FindLocalCharacter();
        blast.mDamage = GetBlueprintFloat(blueprint, ThrownAttribute::kExplosionDamage, 0);
        blast.mInnerRadius = GetBlueprintFloat(blueprint, ThrownAttribute::kInnerRadius, 0);
        blast.mOuterRadius = GetBlueprintFloat(blueprint, ThrownAttribute::kOuterRadius, 0);
        blast.mPosition = OnValleyGround(bounds.x.mMin - 1, bounds.GetCentre().z) + kWorldUp * 0.1f;
        const f32 before = tank->GetHealth();
        ApplyExplosion(blast);
        mGame->Wait(0.5f, kFrame);
        return before - tank->GetHealth();
    };
    const f32 health = tank->GetHealth(), grenade = blow("grenade");
    EXPECT_LT(2 * grenade, health);
    EXPECT_GE(3 * grenade, health);
    tank->SetHealth(health, health);
    blow("satchel");
    EXPECT_TRUE(tank->IsDestroyed()) << tank->GetHealth() << " of " << health;
    EXPECT_TRUE(Reach(StopTankObjective, ObjectiveState::Completed, 2));
}

/// Players can't get into the fort either. Tries all ground that can be walked on, in steps of a metre.
TEST_F(Convoy, NobodyLeavesTheValley)
{
    Start(kQuick);
    constexpr i32 kWest = -300, kSouth = -250, kWidth = 600, kLength = 1700;
    constexpr f32 kHighestStep = 1.3f, kDeadlyDepth = -kFortInValley.y - 12;
    constexpr f32 kNothing = 1000, kUntried = -2000;
    const auto findHeight = [](i32 cell)
    {
        RayHit hit(400);
        const Vector3 sky = At(static_cast<f32>(kWest + cell % kWidth), static_cast<f32>(kSouth + cell / kWidth), 200);
        const bool isGround =
            RayTestStaticQuads({.mStart = sky, .mDirection = kWorldDown, .mLength = 400}, hit) && hit.mNormal.y < -0.7f;
        return isGround ? 200 - hit.mDistance : kNothing;
    };
    std::vector<f32> heights(kWidth * kLength, kUntried);
    const Vector3 start = FindPlaceByRoad(38, 4);
    std::vector<i32> open = {(i32(start.z) - kSouth) * kWidth + i32(start.x) - kWest};
    heights[size_t(open[0])] = findHeight(open[0]);
    f32 farthest = 0, south = 0, north = 0;
    for (size_t i = 0; i < open.size(); ++i)
    {
        const i32 cell = open[i], x = kWest + cell % kWidth, z = kSouth + cell / kWidth;
        farthest = std::max(farthest, GetDistanceToRoad(f32(x), f32(z)));
        south = std::min(south, f32(z));
        north = std::max(north, f32(z));
        const bool isInRavine = z > 1255 && heights[size_t(cell)] < kDeadlyDepth;
        ASSERT_LT(z, 1290) << "beyond the ravine, at " << x;
        ASSERT_LT(farthest, 100) << "at " << x << ' ' << z;
        ASSERT_GT(south, -100) << "at " << x;
        for (const i32 next : {cell - 1, cell + 1, cell - kWidth, cell + kWidth})
        {
            f32 &height = heights[size_t(next)];
            if (!isInRavine && height == kUntried)
            {
                const f32 found = findHeight(next);
                if (found - heights[size_t(cell)] < kHighestStep)
                {
                    height = found;
                    open.push_back(next);
                }
            }
        }
    }
    EXPECT_GT(north, 1284) << "the bridge is whole";
    std::printf("%.0f m beside the road, %.0f m south\n", f64(farthest), f64(-south));
}

/// Pictures to look at: build/pictures/convoy_glint_*.png, riflemen at the mill who aim at the player.
TEST_F(Convoy, DISABLED_GlintsLook)
{
    Start({.mWidth = 960, .mHeight = 540, .mDrawsWorld = false});
    FindActor(FindLocalCharacter())->SetHealth(1e6f);
    const Vector3 mill = At(13, 404, 1.5f), place = FindPlaceByRoad(358, 1) + kWorldUp * 0.1f;
    gLogicHooks.mPlaceObject(
        FindLocalCharacter(), place, MatrixFromDirection(Normalised({mill.x - place.x, 0, mill.z - place.z})));
    const EffectTemplate *glint = FindEffectTemplate(HashName(Names::kGlintEffect));
    const auto isSeen = [&]
    {
        return std::ranges::any_of(GetEffects(),
                                   [&](const EffectInstance *effect) { return effect->GetTemplate() == glint; });
    };
    for (u32 number = 0; number < 3; ++number)
    {
        if (mGame->WaitUntil(isSeen, kFrame))
        {
            mGame->Wait(0.05f, 0.05f);
            Look(*mGame, "convoy_glint_" + std::to_string(number));
        }
        mGame->Wait(1, kFrame);
    }
}

/// Pictures to look at: build/pictures/convoy_*.png, the tank and the comrades at the quarry.
TEST_F(Convoy, DISABLED_FightsLook)
{
    Start({.mWidth = 960, .mHeight = 540, .mDrawsWorld = false});
    FindActor(FindLocalCharacter())->SetHealth(1e6f);
    EventLinkSet begins;
    AddStartOfTank(begins);
    AddRaid(begins, ConvoyBay::Fort);
    begins.AddLink(MessageId::ReadyObjective, StopTankObjective);
    begins.AddLink(MessageId::ReadyObjective, FetchSatchelObjective, 1);
    FireLinkSet(begins, kNoEntity);
    gLogicHooks.mPlaceObject(FindLocalCharacter(), FindPlaceByRoad(985, -3) + kWorldUp * 0.1f, {});
    mGame->Wait(3, kFrame);
    Look(*mGame, "convoy_orders");
    gLogicHooks.mPlaceObject(FindLocalCharacter(), FindPlaceByRoad(1090, 5), {});
    mGame->Wait(9, kFrame);
    const Vector3 tank = FindVehicle(kOldTankId)->GetPosition();
    LookFrom(*mGame, tank + At(6, -14, 2.4f), tank + kWorldUp, "convoy_tank");
    std::printf("tank at %.0f, enemies %u\n", static_cast<f64>(tank.z), CountLivingEnemies());
}

/// Pictures to look at: build/pictures/valley_*.png. VIEW=name takes only one.
TEST_F(Convoy, DISABLED_Looks)
{
    Start({.mWidth = 960, .mHeight = 540, .mDrawsWorld = false});
    const auto near = [](f32 north, f32 aside, f32 height)
    { return FindPlaceByRoad(north, aside) + kWorldUp * height; };
    const auto at = [](f32 x, f32 z, f32 height) { return OnValleyGround(x, z) + kWorldUp * height; };
    const struct
    {
        const char *mName;
        Vector3 mEye, mTarget;
    } views[] = {
        {"start", near(-4, 1, 1.7f), near(60, 0, 2)},
        {"lorries", near(52, 5, 1.7f), near(30, 0, 1.5f)},
        {"road", near(180, 0, 1.7f), near(240, 0, 2)},
        {"sunset", near(356, 3, 1.7f), near(326, -90, 10)},
        {"ford_bay", near(318, 2, 1.7f), near(400, 0, 2)},
        {"ford", near(356, 1, 1.7f), at(10, 408, 3)},
        {"mill", near(392, -6, 1.7f), at(13, 411, 4)},
        {"brook", near(376, 3, 1.6f), near(380, 40, 0)},
        {"mill_inside", at(10, 410, 1.6f), at(15.5f, 409, 1)},
        {"bend", near(500, 0, 1.7f), near(580, 0, 2)},
        {"sawmill", near(618, 2, 1.7f), at(-39, 641, 3)},
        {"sawmill_inside", at(-34, 640, 1.7f), at(-42, 644, 1)},
        {"quarry", near(832, 0, 1.7f), at(40, 860, 3)},
        {"quarry_inside", at(28, 850, 1.7f), at(48, 862, 4)},
        {"ledge", at(57, 866, 1.7f), near(1060, 0, 1)},
        {"below_pass", near(960, 0, 1.7f), near(1060, 0, 2)},
        {"ruins", near(1006, -3, 1.7f), at(37, 1021, 1)},
        {"ruins_behind", at(41, 1016, 1.7f), at(35, 1021.4f, 0.8f)},
        {"ambush", near(976, 8, 1.7f), near(1010, 1, 1)},
        {"pass", near(1080, 0, 1.7f), near(1180, 0, 2)},
        {"fort", near(1196, 0, 1.7f), kFortInValley + At(0, 0, 8)},
        {"above", near(300, -60, 70), near(420, 0, 0)},
        {"far_above", near(700, -90, 90), near(860, 20, 0)},
    };
    const char *chosen = std::getenv("VIEW");
    for (const auto &view : views)
    {
        if (!chosen || std::string(view.mName).starts_with(chosen))
        {
            LookFrom(*mGame, view.mEye, view.mTarget, std::string("valley_") + view.mName);
        }
    }
    EXPECT_EQ(mGame->TakeOutput(), "");
}

/// The README's picture.
TEST_F(Convoy, DISABLED_Ford)
{
    Start({.mWidth = 1280, .mHeight = 720, .mShadowDetail = 3, .mHasEffects = true, .mDrawsWorld = false});
    ASSERT_TRUE(mGame->Run("Render.Enable.GUI 0"));
    FindActor(FindLocalCharacter())->SetActorOptionByte(true);
    EmptyTheFort(*mGame);
    FindVehicle(kFirstConvoyLorryId)
        ->Teleport(FindPlaceByRoad(378, -5) + kWorldUp * 0.1f,
                   QuaternionFromMatrix3(MatrixFromDirection(GetRoadHeading(376))));
    const Vector3 place = FindPlaceByRoad(366, 2);
    const auto lookAt = [&place](const Vector3 &target)
    {
        const Vector3 way = Normalised(target - place - kWorldUp * 1.6f);
        gLogicHooks.mPlaceObject(FindLocalCharacter(), place, MatrixFromDirection(way));
        FindLocalPlayerActor()->GetCharacterCamera()->SetCameraLookDirection(way);
    };
    lookAt(FindPlaceByRoad(400, 7) + kWorldUp);
    mGame->Wait(1);
    const std::pair<const char *, Vector3> enemies[] = {{"Drudge", FindPlaceByRoad(384, 1)},
                                                        {"Fuse", FindPlaceByRoad(387, 4)},
                                                        {"Drudge", FindPlaceByRoad(389, -1)},
                                                        {"Rifleman", FindPlaceByRoad(393, 1)},
                                                        {"Climber", FindPlaceByRoad(385, 7)},
                                                        {"Drudge", FindPlaceByRoad(389, 9)},
                                                        {"Rifleman", FindPlaceByRoad(394, -4)}};
    for (const auto &[kind, where] : enemies)
    {
        AddEnemy(kind, where);
    }
    FeedMouseButton(1, true);
    mGame->Wait(0.8f);
    Look(*mGame, "convoy_ford");
    FeedMouseButton(1, false);
}
}
