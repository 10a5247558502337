// Vehicles of the dead: an armoured car and a tank on the test road, and how a player stops them.

#include "ai/guidance/guidance_entities.h"
#include "ai/perception/vehicle_sight.h"
#include "core/maths/scalar.h"
#include "core/text/name_hash.h"
#include "data/characters/character_names.h"
#include "entity/core/entity_lists.h"
#include "entity/core/entity_record.h"
#include "entity/messages/event_links.h"
#include "game/cameras/bulletcam/bullet_cam.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/damage_event.h"
#include "game/characters/players.h"
#include "game/characters/reference_points.h"
#include "game/moves/framework/move_manager.h"
#include "game/moves/player/player_object.h"
#include "game/objects/markup_nodes.h"
#include "game/objects/trap.h"
#include "game/objects/vehicles/armoured_car.h"
#include "game/objects/vehicles/tank.h"
#include "game/objects/vehicles/vehicle_attributes.h"
#include "game/objects/vehicles/vehicle_client.h"
#include "game/spawners/spawn_point.h"
#include "game/weapons/firearm.h"
#include "game/weapons/shot_score.h"
#include "game/weapons/weapon_attributes.h"
#include "physics/collision/ray_cast.h"
#include "physics/physics_component.h"
#include "render/models/model_instance.h"
#include "tests/program/look.h"
#include "tests/program/road_game.h"

#include <cmath>

namespace Kovra
{
static constexpr EntityId kCar = 2500, kTank = 2501, kCommander = 2510;
static constexpr EntityId kPlaceToShootAt = 2520;
static constexpr EntityId kNobodySeen = 2521;                    // active until the tank has seen somebody
static constexpr EntityId kCornerNode = 2300, kCornerWay = 2310; // three and two of them

/// A way beside the road that turns towards it, at a right angle.
static void WriteCorner(Stream &file)
{
    const Vector3 places[] = {TestRoad::GetPlace(30, -14), TestRoad::GetPlace(48, -14), TestRoad::GetPlace(48, -4)};
    for (u32 i = 0; i < 3; ++i)
    {
        GuidanceNode node(kCornerNode + i);
        node.mPosition = places[i];
        const EntityId wayOn = kCornerWay + i;
        node.SetNodeLinks({&wayOn, i < 2 ? 1u : 0u});
        WriteEntityChunk(node, 0, file);
        if (i < 2)
        {
            GuidanceSpline way(wayOn);
            ASSERT_TRUE(way.Connect(node.GetId(), node.GetId() + 1, {places + i, 2}));
            WriteEntityChunk(way, 0, file);
        }
    }
}

namespace
{
class WarVehicles : public RoadGame
{
protected:
    void SetUp() override
    {
        ASSERT_NO_FATAL_FAILURE(StartRoad(
            [](Stream &file)
            {
                ArmouredCar car(kCar);
                car.mBlueprintName = HashName("ArmouredCar");
                WriteOnRoad(file, car, 150);
                Actor commander(kCommander);
                commander.mBlueprintName = HashName("Marksman");
                WriteOnRoad(file, commander, 60, -8);
                Tank tank(kTank);
                tank.mBlueprintName = HashName("Tank");
                tank.SetCommander(kCommander);
                EventLinkSet sees[1];
                sees[0].AddLink(MessageId::Deactivate, kNobodySeen);
                WriteLinkSetsChunk(file, sees);
                const EventLinkRef event = {kVehicleSpotsEnemy, 0};
                ASSERT_TRUE(tank.SetEventLinks({&event, 1}));
                WriteOnRoad(file, tank, 60);
                WriteEntityChunk(ShootAtTarget(kNobodySeen), 0, file);
                ShootAtTarget target(kPlaceToShootAt);
                target.mPosition = TestRoad::GetPlace(72, 30) + kWorldUp * 2;
                WriteEntityChunk(target, 0, file);
                WriteCorner(file);
            }));
        ASSERT_TRUE(FindVehicle(kCar) && FindVehicle(kTank));
    }

    /// Returns the angle in radians between the barrel and the direction from it to the place.
    static f32 GetAimError(EntityId vehicle, const Vector3 &place)
    {
        Vector3 muzzle;
        Matrix3 barrel;
        GetEntityLocatorTransform(vehicle, GunLocator::kMuzzles[0], &muzzle, &barrel);
        return std::acos(ClampValue(Dot3(Normalised(barrel.GetForward()), Normalised(place - muzzle)), -1, 1));
    }
    /// Returns whether the vehicle is sure that it sees the player.
    static bool IsSure(EntityId vehicle)
    {
        const auto *client = static_cast<const VehicleClient *>(FindPhysicalObjectClient(vehicle));
        return client && client->GetAwareness() && client->GetAwareness()->mDoubts[0] == 0;
    }

    static Actor &GetPlayer() { return *FindActor(FindLocalCharacter()); }

    /// Returns the gun in its current state.
    static const Firearm &GetGun(EntityId vehicle, NameHash group)
    {
        return static_cast<const Firearm &>(
            *FindPhysicalObjectClient(vehicle)->GetItemHolder()->GetCurrentCategoryItem(group));
    }
    void SaveAndRestart()
    {
        ASSERT_TRUE(SaveCheckpoint() && RestartFromCheckpoint(true));
        ASSERT_TRUE(mGame->WaitUntil([] { return GetLevelState() == LevelState::Restore; }) && mGame->ReachPlay());
    }
};
}

/// Returns what a shot from there hits first.
static RayHit ShootAt(EntityId vehicle, const Vector3 &from, const Vector3 &at)
{
    const PlacedClientObject *object = FindPlacedObject(vehicle);
    const Vector3 start = object->GetPosition() + ToWorld(object->GetOrientation(), from);
    const Vector3 end = object->GetPosition() + ToWorld(object->GetOrientation(), at);
    RayHit hit;
    CastRay({.mStart = start, .mDirection = Normalised(end - start), .mLength = 20}, hit);
    return hit;
}

/// Damages the part as a hit by a rifle does.
static void ShootPart(EntityId vehicle, NameHash part, NameHash type = kWeakPartDamage, f32 damage = 1023)
{
    DamageEvent event = MakeDamageEvent(type, vehicle, damage);
    event.mPart = static_cast<i32>(part);
    SendDamageEvent(event);
}

TEST_F(WarVehicles, FightAndAreBeaten)
{
    constexpr f32 kFrame = 1.0f / 20;
    const auto stand = [](f32 along, f32 aside)
    { GetPlayer().Teleport(TestRoad::GetPlace(along, aside) + kWorldUp * 0.1f, {}); };
    // Where its way turns, the tank stops and does so on the spot.
    stand(330, 30);
    FindVehicle(kTank)->Teleport(TestRoad::GetPlace(32, -14) + kWorldUp * 0.1f, {});
    mGame->Wait(0.5f, kFrame);
    Tell(kTank, MessageId::StartDriving);
    const auto turns = [] { return FindVehicle(kTank)->mDriveState == DriveState::TurningOnSpot; };
    ASSERT_TRUE(mGame->WaitUntil(turns, kFrame));
    const Vector3 corner = FindVehicle(kTank)->GetPosition();
    EXPECT_LT(Length3(corner - TestRoad::GetPlace(48, -14)), 2);
    ASSERT_TRUE(mGame->WaitUntil([&] { return !turns(); }, kFrame));
    EXPECT_LT(Length3(FindVehicle(kTank)->GetPosition() - corner), 0.3f);
    EXPECT_GT(Dot3(FindVehicle(kTank)->GetOrientation().GetForward(), Vector3{1, 0, 0}), 0.8f);
    const auto isThere = [] { return Length3(FindVehicle(kTank)->GetPosition() - TestRoad::GetPlace(48, -4)) < 1.5f; };
    ASSERT_TRUE(mGame->WaitUntil(isThere, kFrame));
    FindVehicle(kTank)->Teleport(TestRoad::GetPlace(60) + kWorldUp * 0.1f, {});

    // The car shoots as it comes, and goes on driving. It may miss.
    stand(195, 9);
    const u32 full = GetGun(kCar, kWeaponGroup).GetClipRounds();
    Tell(kCar, MessageId::StartDriving);
    ASSERT_TRUE(mGame->WaitUntil([&] { return GetGun(kCar, kWeaponGroup).GetClipRounds() < full; }, kFrame));
    EXPECT_GT(FindVehicle(kCar)->mSpeed, 1.5f);
    // After a checkpoint in the middle of a burst, the car continues the burst.
    GetPlayer().SetDamageable(false);
    const auto countLeft = [] { return GetGun(kCar, kWeaponGroup).GetBurstLeft(); };
    ASSERT_TRUE(mGame->WaitUntil([&] { return countLeft() > 2; }, 1.0f / 60));
    const u32 left = countLeft(), loaded = GetGun(kCar, kWeaponGroup).GetClipRounds();
    SaveAndRestart();
    EXPECT_TRUE(mGame->WaitUntil([&] { return countLeft() == 0; }, 1.0f / 60));
    EXPECT_EQ(GetGun(kCar, kWeaponGroup).GetClipRounds(), loaded - left);
    // The car's plates hold, but its drum doesn't.
    const f32 health = FindVehicle(kCar)->GetHealth();
    SendDamageEvent(MakeDamageEvent(HashName("Bullet"), kCar, 110));
    EXPECT_GT(FindVehicle(kCar)->GetHealth(), health - 20);
    EXPECT_EQ(ShootAt(kCar, {0, -1.2f, -8}, {0.3f, -1.15f, 0}).mPart,
              static_cast<i32>(VehicleAttribute::kWeakParts[0]));
    // A tyre bursts, and the car limps until it is repaired. That doesn't happen while it can't be hurt.
    DamageEvent shot = MakeDamageEvent(HashName("Bullet"), kCar, 110);
    shot.mBone = ShootAt(kCar, {5, -0.5f, 1.45f}, {0, -0.45f, 1.45f}).mBone;
    SendDamageEvent(shot);
    EXPECT_LT(FindVehicle(kCar)->GetSpeedOnRims(), 0.8f);
    Tell(kCar, MessageId::RestoreHealth);
    FindVehicle(kCar)->SetDamageable(false);
    SendDamageEvent(shot);
    EXPECT_EQ(FindVehicle(kCar)->GetSpeedOnRims(), 1);
    FindVehicle(kCar)->SetDamageable(true);
    // Shooting the drum with a rifle scores the whole car.
    DamageEvent drum = MakeDamageEvent(kWeakPartDamage, kCar, 1023);
    drum.mPart = static_cast<i32>(VehicleAttribute::kWeakParts[0]);
    ShotScore score(static_cast<const Firearm &>(*FindLocalPlayerActor()->GetCurrentWeapon()), 1, true);
    score.NotePoint(GetEntityMiddlePoint(GetPlayer()), BulletPathSegment::Kind::Start, {});
    score.NoteHit(shot, nullptr);
    EXPECT_EQ(score.GetScore(), 0);
    score.NoteHit(drum, nullptr);
    EXPECT_GT(score.GetScore(), 0);
    ShootPart(kCar, VehicleAttribute::kWeakParts[0]);
    EXPECT_TRUE(FindVehicle(kCar)->IsDestroyed());

    // A checkpoint after the tank's first shot: it knows where the player is, aims at him and reloads. The wreck stays.
    constexpr f32 kStraight = 0.12f;
    stand(100, 16);
    const auto isAimed = [&] { return GetAimError(kTank, GetEntityMiddlePoint(GetPlayer())) < kStraight; };
    const auto getLoadingTime = [] { return GetGun(kTank, kVehicleGroup).GetTimeToShot(); };
    EXPECT_TRUE(FindEntity(kNobodySeen)->IsActive());
    ASSERT_TRUE(mGame->WaitUntil([&] { return getLoadingTime() > 4; }, kFrame));
    const f32 loadingTime = getLoadingTime();
    SaveAndRestart();
    EXPECT_GT(getLoadingTime(), loadingTime - 1.5f);
    mGame->Wait(0.3f, kFrame);
    EXPECT_TRUE(IsSure(kTank));
    EXPECT_FALSE(FindEntity(kNobodySeen)->IsActive()) << "levels hear that it has seen him";
    EXPECT_TRUE(isAimed());
    EXPECT_NE(GetGun(kTank, kVehicleGroup).GetState(), ItemState::Ready);
    EXPECT_TRUE(FindVehicle(kCar)->IsDestroyed());
    EXPECT_EQ(FindModelClientObject(kCar)->GetModel()->GetPart(0)->mId, HashName("armoured_car_wreck_rear"));
    EXPECT_LT(Length3(FindPlacedObject(kCar)->GetPosition() - FindVehicle(kCar)->GetPosition()), 0.5f);
    stand(330, 30);
    GetPlayer().SetDamageable(true);

    // The tank's commander looks out until somebody shoots. After that he can't be hit.
    auto &tank = static_cast<Tank &>(*FindVehicle(kTank));
    ASSERT_TRUE(mGame->WaitUntil([&] { return tank.IsHatchOpen(); }, kFrame));
    SendDamageEvent(MakeDamageEvent(HashName("Bullet"), kTank, 500));
    EXPECT_EQ(tank.GetHealth(), tank.GetMaximumHealth());
    mGame->Wait(1, kFrame);
    EXPECT_FALSE(tank.IsHatchOpen());
    const auto isInMove = [](const char *name)
    {
        const Move *move = FindActorClient(kCommander)->GetMoveManager()->GetCurrentMove();
        return move && move->GetId() == HashName(name);
    };
    ASSERT_TRUE(mGame->WaitUntil([&] { return isInMove("Dravik2_Move_TankCommanderIdle"); }, kFrame)) << "he sits";
    SendDamageEvent(MakeDamageEvent(HashName("Bullet"), kCommander, 500));
    EXPECT_GT(FindActor(kCommander)->GetHealth(), 0);
    // It drives until it sees somebody, and stands to shoot.
    Tell(kTank, MessageId::StartDriving);
    ASSERT_TRUE(mGame->WaitUntil([&] { return tank.mSpeed > 1; }, kFrame));
    GetPlayer().mHealthChange = {};
    stand(115, 6);
    ASSERT_TRUE(mGame->WaitUntil([&] { return tank.mSpeed == 0; }, kFrame));
    const auto isHurt = [] { return GetPlayer().GetHealth() < GetPlayer().GetMaximumHealth(); };
    ASSERT_TRUE(mGame->WaitUntil(isHurt, kFrame));
    // The tank searches where it last saw the player. Without its driver it doesn't drive on when he has gone.
    const Vector3 last = GetEntityMiddlePoint(GetPlayer());
    stand(330, 30);
    mGame->Wait(1, kFrame);
    EXPECT_LT(GetAimError(kTank, last), 0.15f);
    ShootPart(kTank, VehicleAttribute::kHatch, HashName("Bullet"), 110);
    mGame->Wait(14, kFrame);
    Tell(kTank, MessageId::StartDriving);
    mGame->Wait(2, kFrame);
    EXPECT_EQ(tank.mSpeed, 0);
    // From the side its fuel is exposed.
    EXPECT_EQ(ShootAt(kTank, {9, -1.8f, -4}, {1, -1.7f, -1.75f}).mPart,
              static_cast<i32>(VehicleAttribute::kWeakParts[1]));
    EXPECT_NE(ShootAt(kTank, {2, -1.6f, 12}, {1, -1.3f, -1.75f}).mPart,
              static_cast<i32>(VehicleAttribute::kWeakParts[1]));
    ShootPart(kTank, VehicleAttribute::kWeakParts[1]);
    EXPECT_FALSE(tank.IsDestroyed());
    ShootPart(kTank, VehicleAttribute::kWeakParts[1]);
    EXPECT_TRUE(tank.IsDestroyed());
    mGame->Wait(1, kFrame);
    EXPECT_EQ(FindActor(kCommander)->GetHealth(), 0);
    EXPECT_EQ(mGame->TakeOutput(), "");
}

TEST_F(WarVehicles, AreToldWhereToShootStopOnMinesAndCanBeMarked)
{
    constexpr f32 kFrame = 1.0f / 20;
    GetPlayer().Teleport(TestRoad::GetPlace(330, 50) + kWorldUp * 0.1f, {});
    mGame->Wait(1, kFrame);
    const Item *cannon =
        static_cast<GunVehicle *>(FindVehicle(kTank))->GetInventory()->GetCurrentCategoryItem(kVehicleGroup);
    ASSERT_TRUE(cannon);
    const auto order = [](EntityId target) {
        SendEntityMessage(*FindVehicle(kTank),
                          CreateEntityMessage(MessageId::SetShootAt, EntityFlagPayload{target, 1}));
    };
    order(kPlaceToShootAt);
    const Vector3 place = TestRoad::GetPlace(72, 30) + kWorldUp * 2;
    ASSERT_TRUE(mGame->WaitUntil([&] { return cannon->GetState() == ItemState::Acting; }, kFrame));
    EXPECT_LT(GetAimError(kTank, place), 0.1f);
    order(kNoEntity);

    // A player lays a mine on the tank's way, which explodes under its track.
    Actor &player = GetPlayer();
    ChangeInventoryItem(player.mItems, kItemGroup, HashName("mine"), 1);
    const Vector3 ahead = TestRoad::GetPlace(80, 1.1f);
    ASSERT_TRUE(PlaceExplosive({.mPosition = ahead, .mItem = HashName("mine"), .mWireEnd = ahead}, player));
    mGame->Wait(2, kFrame);
    auto &tank = static_cast<Tank &>(*FindVehicle(kTank));
    Tell(kTank, MessageId::StartDriving);
    ASSERT_TRUE(mGame->WaitUntil([&] { return tank.GetSpeedOnRims() == 0; }, kFrame));
    EXPECT_TRUE(tank.IsWheelBroken(1)) << "the right one";
    mGame->Wait(3, kFrame);
    EXPECT_EQ(tank.mSpeed, 0);
    EXPECT_LT(GetWay(kTank), 83);
    EXPECT_FALSE(tank.IsDestroyed());

    // Players can mark the tank through binoculars until it is a wreck.
    GetPlayer().Teleport(TestRoad::GetPlace(20, 30) + kWorldUp * 0.1f, {});
    mGame->Wait(1, kFrame);
    const auto look = [&](f32 seconds)
    {
        for (; seconds > 0; seconds -= kFrame)
        {
            ThirdPersonCamera &camera = *FindLocalPlayerActor()->GetCharacterCamera();
            const Bounds box = FindPhysicalObjectClient(kTank)->GetPhysicsComponent()->GetPhysicsBodyBounds();
            camera.SetCameraLookDirection(Normalised(box.GetCentre() - camera.mPosition));
            mGame->Frame(kFrame);
        }
    };
    FeedKey('B', true);
    look(0.1f);
    FeedKey('B', false);
    look(2.5f);
    ASSERT_EQ(GetLocalPlayer()->mTagging.GetLookTarget(), kTank);
    FeedMouseButton(0, true);
    look(0.2f);
    FeedMouseButton(0, false);
    look(0.5f);
    const TagMarker *marker = FindTagMarker(kTank);
    ASSERT_TRUE(marker);
    EXPECT_GT((FindPlacedObject(kTank)->GetPosition() - marker->mAnchor).y, 2) << "over its roof";
    EXPECT_TRUE(FindVehicle(kTank)->IsTagged());
    if (std::getenv("PICTURES"))
    {
        ShowWorldPasses(true);
        look(0.1f);
        mGame->TakePicture("marked_tank");
    }
    for (u32 i = 0; i < 2; ++i)
    {
        ShootPart(kTank, VehicleAttribute::kWeakParts[1]);
    }
    look(1);
    EXPECT_FALSE(FindTagMarker(kTank)) << "a wreck is no danger";
    EXPECT_EQ(mGame->TakeOutput(), "");
}

TEST_F(WarVehicles, CommanderInHisOpenHatchCanBeShotFromTheGround)
{
    GetPlayer().SetDamageable(false);
    GetPlayer().Teleport(TestRoad::GetPlace(45, -2) + kWorldUp * 0.1f, {});
    mGame->Wait(1);
    const auto isOpen = [] { return static_cast<Tank &>(*FindVehicle(kTank)).IsHatchOpen(); };
    ASSERT_TRUE(mGame->WaitUntil(isOpen));
    mGame->Wait(2); // until he is out
    FeedMouseButton(2, true);
    for (f32 time = 0; time < 1; time += GameDriver::kFrameTime)
    {
        const Vector3 head = GetCharacterUpperPoint(*FindActorClient(kCommander));
        FindLocalPlayerActor()->GetCharacterCamera()->SetCameraLookDirection(
            Normalised(head - GetCurrentView().mPosition));
        mGame->Frame();
    }
    mGame->Click();
    FeedMouseButton(2, false);
    EXPECT_TRUE(mGame->WaitUntil([] { return FindActor(kCommander)->GetHealth() <= 0; }));
}

/// Measures how dangerous they are: seconds until a player who stands still is hurt, and until he is dead.
TEST_F(WarVehicles, DISABLED_HowDangerousTheyAre)
{
    for (const EntityId id : {kCar, kTank})
    {
        for (const f32 distance : {25.0f, 50.0f, 80.0f})
        {
            const f32 along = GetWay(id) + distance;
            FindVehicle(id == kCar ? kTank : kCar)->Teleport(TestRoad::GetPlace(330, 40), {});
            GetPlayer().Teleport(TestRoad::GetPlace(330, -50), {});
            GetPlayer().SetHealth(GetPlayer().GetMaximumHealth());
            mGame->Wait(14, 1.0f / 30);
            GetPlayer().SetHealth(GetPlayer().GetMaximumHealth());
            GetPlayer().Teleport(TestRoad::GetPlace(along, 3) + kWorldUp * 0.1f, {});
            f32 hurt = -1, time = 0;
            for (; time < 60 && GetPlayer().GetHealth() > 25; time += 1.0f / 30)
            {
                mGame->Frame(1.0f / 30);
                hurt = hurt < 0 && GetPlayer().GetHealth() < GetPlayer().GetMaximumHealth() ? time : hurt;
            }
            std::printf("%s at %.0f m: hurt after %.1f s, nearly dead after %.1f s\n",
                        id == kCar ? "car" : "tank",
                        static_cast<f64>(distance),
                        static_cast<f64>(hurt),
                        static_cast<f64>(time));
        }
    }
}

/// Pictures to look at: build/pictures/car_shot_*.png.
TEST_F(WarVehicles, DISABLED_ShotsIntoTheirFuelAreShown)
{
    GetPlayer().SetDamageable(false);
    GetPlayer().Teleport(TestRoad::GetPlace(115) + kWorldUp * 0.1f, {});
    mGame->Wait(1);
    mGame->Click(2);
    mGame->Wait(1);
    const PlacedClientObject *car = FindPlacedObject(kCar);
    constexpr Vector3 kAim{0.2f, -1.5f, -2.58f}; // above the drum: the bullet falls on its way
    const Vector3 drum = car->GetPosition() + ToWorld(car->GetOrientation(), kAim);
    for (u32 i = 0; i < 6; ++i)
    {
        FindLocalPlayerActor()->GetCharacterCamera()->SetCameraLookDirection(
            Normalised(drum - GetCurrentView().mPosition));
        mGame->Frame();
    }
    mGame->Click();
    ASSERT_TRUE(IsBulletCamActive());
    EXPECT_FALSE(FindVehicle(kCar)->IsDestroyed()) << "the bullet hasn't come yet";
    for (u32 i = 0; i < 40 && IsBulletCamActive(); ++i)
    {
        mGame->Wait(0.25f, GameDriver::kFrameTime);
        if (i % 2 == 0)
        {
            ::Kovra::Look(*mGame, "car_shot_" + std::to_string(i / 2));
        }
    }
    EXPECT_FALSE(IsBulletCamActive());
    EXPECT_TRUE(FindVehicle(kCar)->IsDestroyed());
}

/// Pictures to look at: build/pictures/commander_*.png and track_*.png.
TEST_F(WarVehicles, DISABLED_CommanderAndTracksLook)
{
    GetPlayer().Teleport(TestRoad::GetPlace(330, 50) + kWorldUp * 0.1f, {});
    const auto look = [&](const std::string &name) {
        Look(("commander_" + name).c_str(), kTank, {0.9f, -3.1f, 1.9f}, {-0.2f, -2.6f, 0});
    };
    mGame->Wait(2);
    look("looks_0");
    mGame->Wait(2);
    look("looks_1");
    SendDamageEvent(MakeDamageEvent(HashName("Bullet"), kTank, 10));
    look("ducks_0");
    look("ducks_1");
    mGame->Wait(11);
    look("again");
    SendDamageEvent(MakeDamageEvent(kUnbandedDamage, kCommander, 1000));
    look("dies_0");
    look("dies_1");
    mGame->Wait(1);
    look("dead");
    Tell(kTank, MessageId::StartDriving);
    ASSERT_TRUE(mGame->WaitUntil([] { return GetWay(kTank) > TestRoad::kBumps + 8; }, 1.0f / 60));
    Look("track_bumps", kTank, {4.4f, -0.7f, 1.5f}, {0, -0.7f, 0});
    Look("track_bumps_2", kTank, {4.4f, -0.7f, 1.5f}, {0, -0.7f, 0});
    DamageEvent blast = MakeDamageEvent(kBlastDamage, kTank, 200);
    blast.mDirection = -FindVehicle(kTank)->GetOrientation().GetRight();
    SendDamageEvent(blast);
    mGame->Wait(2);
    EXPECT_EQ(FindVehicle(kTank)->mSpeed, 0);
    Look("track_torn", kTank, {4.6f, -1.9f, 2.5f}, {0.5f, -0.7f, 0});
}

/// Pictures to look at: build/pictures/armoured_car_*.png and tank_*.png. PART=1: the second drum destroys them.
TEST_F(WarVehicles, DISABLED_Look)
{
    GetPlayer().Teleport(TestRoad::GetPlace(-25, -20) + kWorldUp * 0.1f, {});
    mGame->Wait(2);
    Look("armoured_car_front", kCar, {2.2f, -1.7f, 4.4f});
    Look("armoured_car_back", kCar, {-2.6f, -2.3f, -4.2f});
    Look("tank_front", kTank, {3, -1.9f, 5});
    Look("tank_side", kTank, {-5, -1.5f, 0.3f});
    Look("tank_back", kTank, {2.8f, -2.8f, -4.6f});
    GetPlayer().Teleport(TestRoad::GetPlace(115, 7) + kWorldUp * 0.1f, {});
    Tell(kTank, MessageId::StartDriving);
    ASSERT_TRUE(mGame->WaitUntil([] { return GetPlayer().GetHealth() < GetPlayer().GetMaximumHealth(); }, 1.0f / 60));
    Look("tank_fires", kTank, {-4, -2.4f, -5}, {0, -1.8f, 3});
    GetPlayer().Teleport(TestRoad::GetPlace(20, 50) + kWorldUp * 0.1f, {});
    const NameHash part = VehicleAttribute::kWeakParts[std::getenv("PART") ? 1 : 0];
    ShootPart(kTank, part, kWeakPartDamage, 1e5f);
    mGame->Wait(0.4f, 1.0f / 60);
    Look("tank_explodes", kTank, {8, -3.5f, -8});
    mGame->Wait(6, 1.0f / 60);
    Look("tank_wreck", kTank, {4.2f, -2.1f, 5});
    ShootPart(kCar, part, kWeakPartDamage, 1e5f);
    mGame->Wait(6, 1.0f / 60);
    Look("armoured_car_wreck", kCar, {3.2f, -2.1f, 4.4f});
    Look("armoured_car_wreck_behind", kCar, {-2.8f, -2.4f, -4});
}

TEST_F(RoadGame, SpawnersBringVehicles)
{
    constexpr EntityId kPoint = 2530;
    ASSERT_NO_FATAL_FAILURE(StartRoad(
        [](Stream &file)
        {
            SpawnPoint point(kPoint);
            point.mPosition = TestRoad::GetPlace(60);
            point.mTemplates.GrowAndAppend(
                {.mBlueprintName = HashName("Tank"), .mBlueprintCategory = kVehicleCategory});
            WriteEntityChunk(point, 0, file);
        }));
    SendEntityMessage(*FindEntity(kPoint), CreateEntityMessage(MessageId::RequestSpawn, SpawnRequestPayload{}), kPoint);
    const auto findTank = []() -> const Vehicle *
    {
        for (const PhysicalObject *object : GetPhysicalObjects())
        {
            if (const Vehicle *vehicle = FindVehicle(object->GetId()))
            {
                return vehicle;
            }
        }
        return nullptr;
    };
    ASSERT_TRUE(mGame->WaitUntil([&] { return findTank() != nullptr; }));
    EXPECT_EQ(findTank()->GetClassId(), Tank::kClass);
}
}
