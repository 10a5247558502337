// A lorry on the test road.

#include "game/objects/vehicles/truck.h"

#include "audio/sounds/sound_events.h"
#include "core/text/name_hash.h"
#include "data/characters/character_names.h"
#include "entity/classes/logic/logic_hooks.h"
#include "frontend/hud/prompts.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/damage_event.h"
#include "game/characters/reference_points.h"
#include "game/moves/framework/move_manager.h"
#include "game/objects/lift.h"
#include "game/objects/vehicles/vehicle_client.h"
#include "game/weapons/item.h"
#include "physics/collision/ray_cast.h"
#include "tests/program/road_game.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr EntityId kLorry = 2500, kFirstRider = 2510, kWalker = 2530, kEnemy = 2531;
static constexpr f32 kWalkersPlace = 32, kBesideRoad = 6; // metres along it and from its middle

namespace
{
class Drive : public RoadGame
{
protected:
    void SetUp() override
    {
        ASSERT_NO_FATAL_FAILURE(StartRoad(
            [this](Stream &file)
            {
                EntityId riders[Vehicle::kSeats];
                for (u32 seat = 0; seat < Vehicle::kSeats; ++seat)
                {
                    Actor rider(riders[seat] = kFirstRider + seat);
                    rider.mBlueprintName = CharacterName::kSoldier;
                    rider.GiveFirstItems();
                    WriteOnRoad(file, rider, 4 + static_cast<f32>(seat), -5);
                }
                Actor walker(kWalker);
                walker.mBlueprintName = CharacterName::kSoldier;
                WriteOnRoad(file, walker, kWalkersPlace, kBesideRoad);
                Truck lorry(kLorry);
                lorry.mBlueprintName = HashName("Lorry");
                lorry.SetPassengers(riders);
                lorry.mUnloadsWhenStopped = true;
                WriteOnRoad(file, lorry, 12);
                WriteMore(file);
            }));
        ASSERT_TRUE(FindVehicle(kLorry));
    }

    virtual void WriteMore(Stream &) {}

    void Tell(MessageId id) const { RoadGame::Tell(kLorry, id); }
    static f32 GetWay() { return RoadGame::GetWay(kLorry); }

    void StandOnTheBed()
    {
        const Vehicle &lorry = *FindVehicle(kLorry);
        const Matrix3 turn = lorry.GetOrientation();
        gLogicHooks.mPlaceObject(
            FindLocalPlayerActor()->GetId(), lorry.GetPosition() + ToWorld(turn, {0, -1.3f, -1.2f}), turn);
        mGame->Wait(1);
    }
};

struct Ride
{
    f32 mMostAside = 0, mHighest = 0, mLowest = 0, mMostJerk = 0, mSeconds = 0, mWay = 0;
};
}

/// Returns the height of the origin, using the physics body.
static f32 GetHeightAboveGround(const Vector3 &place)
{
    RayHit hit;
    const bool isFound =
        RayTestStaticWorld({.mStart = place + kWorldUp * 2, .mDirection = kWorldDown, .mLength = 30}, hit);
    return isFound ? hit.mDistance - 2 : 1e9f;
}

/// The whole road, three times, which takes half a minute. Prints the measurements.
TEST_F(Drive, DISABLED_FollowsTheRoadAtAnyFrameRate)
{
    for (const f32 rate : {30.0f, 60.0f, 144.0f})
    {
        SendEntityMessage(*FindVehicle(kLorry), CreateEntityMessage(MessageId::BrakeVehicle, FlagPayload{1}));
        mGame->Wait(4);
        FindVehicle(kLorry)->Teleport(TestRoad::GetPlace(12) + kWorldUp * 0.1f, {});
        mGame->Wait(1);
        Tell(MessageId::StartDriving);
        Ride ride;
        f32 lastPitch = 0, lastChange = 0;
        const f32 start = GetWay(), time = 1 / rate;
        for (; ride.mSeconds < 60 && ride.mWay < 250; ride.mSeconds += time)
        {
            mGame->Frame(time);
            const Vehicle *lorry = FindVehicle(kLorry);
            ASSERT_TRUE(lorry);
            const Vector3 place = lorry->GetPosition();
            f32 aside = 0;
            ride.mWay = TestRoad::FindAlong(place, aside) - start;
            const f32 height = GetHeightAboveGround(place);
            ride.mMostAside = std::max(ride.mMostAside, std::fabs(aside));
            ride.mHighest = std::max(ride.mHighest, height);
            ride.mLowest = std::min(ride.mLowest, height);
            const f32 pitch = FindPlacedObject(kLorry)->GetOrientation().GetForward().y;
            ride.mMostJerk = std::max(ride.mMostJerk, std::fabs(pitch - lastPitch - lastChange));
            lastChange = pitch - lastPitch;
            lastPitch = pitch;
        }
        std::printf("%3.0f frames a second: %.0f m in %.1f s, %.2f m off the middle, %.2f to %.2f m above the ground, "
                    "nods by %.3f degrees a frame\n",
                    static_cast<f64>(rate),
                    static_cast<f64>(ride.mWay),
                    static_cast<f64>(ride.mSeconds),
                    static_cast<f64>(ride.mMostAside),
                    static_cast<f64>(ride.mLowest),
                    static_cast<f64>(ride.mHighest),
                    static_cast<f64>(ride.mMostJerk * 180 / kPi));
        EXPECT_GE(ride.mWay, 250);
        EXPECT_LT(ride.mMostAside, 0.6f);
        EXPECT_LT(ride.mHighest, 0.3f);
        EXPECT_EQ(mGame->TakeOutput(), "");
    }
}

TEST_F(Drive, EightStaySeatedAndAreHitInTheirSeats)
{
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kLorry)->CountOccupants() == Vehicle::kSeats; }));
    Tell(MessageId::StartDriving);
    f32 farthest = 0;
    for (const f32 end = GetWay() + 8; GetWay() < end;)
    {
        mGame->Frame();
        for (u32 seat = 0; seat < Vehicle::kSeats; ++seat)
        {
            const ActorClient *rider = FindActorClient(kFirstRider + seat);
            ASSERT_TRUE(rider && rider->IsAlive());
            ASSERT_TRUE(rider->IsInMove());
            ASSERT_EQ(rider->GetMoveManager()->GetCurrentMove()->GetId(), MoveId::kVehiclePassengerIdle);
            Vector3 place;
            const NameHash locator = HashName(("Seat" + std::to_string(seat)).c_str());
            ASSERT_TRUE(GetEntityLocatorTransform(kLorry, locator, &place, nullptr));
            farthest = std::max(farthest, Length3(rider->GetPosition() - place));
            EXPECT_LT(Length3(FindActor(rider->GetId())->GetPosition() - place), 0.5f) << "his body stays behind";
        }
    }
    EXPECT_LT(farthest, 0.01f);
    // Shots from the left, at the head of the middle rider on that side, and at the boards below him.
    const Vector3 left = -FindPlacedObject(kLorry)->GetOrientation().GetRight();
    const Vector3 head = GetCharacterUpperPoint(*FindActorClient(kFirstRider + 3));
    const auto hit = [&](const Vector3 &target)
    {
        RayHit result;
        CastRay({.mStart = target + left * 5, .mDirection = -left, .mLength = 10}, result);
        return result.mEntity;
    };
    EXPECT_EQ(hit(head), kFirstRider + 3);
    EXPECT_EQ(hit(head + kWorldDown * 0.8f), kLorry);
}

TEST_F(Drive, StopsForItsPeopleAndWhenItsDriverIsDead)
{
    const auto isStopped = [] { return FindVehicle(kLorry)->mSpeed == 0; };
    const auto drives = [] { return FindVehicle(kLorry)->mSpeed > 2; };
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kLorry)->CountOccupants() == Vehicle::kSeats; }));
    FindActor(kWalker)->Teleport(TestRoad::GetPlace(kWalkersPlace), {});
    SendEntityMessage(*FindActor(kWalker), CreateEntityMessage(MessageId::PauseAi, EntityFlagPayload{0, 1}));
    Tell(MessageId::StartDriving);
    ASSERT_TRUE(mGame->WaitUntil(drives));
    ASSERT_TRUE(mGame->WaitUntil(isStopped));
    EXPECT_GT(FindActor(kWalker)->GetHealth(), 0);
    EXPECT_LT(Length3(FindActor(kWalker)->GetPosition() - FindVehicle(kLorry)->GetPosition()), 8);
    FindActor(kWalker)->Teleport(TestRoad::GetPlace(kWalkersPlace, kBesideRoad), {});
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kLorry)->mSpeed > 5; }));
    // A player who jumps in front of the lorry when it can't stop any more isn't hurt either.
    const ActorClient *player = FindLocalPlayerActor();
    const f32 health = player->GetHealth();
    gLogicHooks.mPlaceObject(player->GetId(), TestRoad::GetPlace(GetWay() + 4, 0.5f), {});
    ASSERT_TRUE(mGame->WaitUntil(isStopped));
    EXPECT_EQ(player->GetHealth(), health);
    const SoundEvent &horn = *FindSoundEvent(HashName("Vehicle.Horn"));
    EXPECT_FALSE(horn.mWasPlayed) << "nobody who plays was in its way";
    mGame->Wait(3);
    EXPECT_TRUE(horn.mWasPlayed);
    gLogicHooks.mPlaceObject(player->GetId(), TestRoad::GetPlace(8, 5), {});
    ASSERT_TRUE(mGame->WaitUntil(drives));
    SendDamageEvent(MakeDamageEvent(kUnbandedDamage, kFirstRider, 1000));
    SendDamageEvent(MakeDamageEvent(kUnbandedDamage, kFirstRider + 4, 1000));
    ASSERT_TRUE(mGame->WaitUntil(isStopped));
    mGame->Wait(1);
    EXPECT_TRUE(isStopped());
    // The dead stay in their seats. The others get off.
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kLorry)->CountOccupants() == 2; }));
    for (const u32 seat : {0u, 4u})
    {
        Vector3 place;
        const ActorClient *rider = FindActorClient(kFirstRider + seat);
        ASSERT_TRUE(rider && !rider->IsAlive() && !rider->IsRagdoll());
        GetEntityLocatorTransform(kLorry, HashName(("Seat" + std::to_string(seat)).c_str()), &place, nullptr);
        EXPECT_LT(Length3(rider->GetPosition() - place), 0.01f);
    }
    FindVehicle(kLorry)->TakeDamage(MakeDamageEvent(HashName("Test"), kLorry, 1e6f), true, true);
    mGame->Wait(0.5f);
    EXPECT_TRUE(FindActorClient(kFirstRider + 4)->IsRagdoll()) << "still on the burning wreck";
    Vector3 place;
    ASSERT_TRUE(GetEntityLocatorTransform(kLorry, HashName("Seat0"), &place, nullptr));
    EXPECT_FALSE(FindActorClient(kFirstRider)->IsRagdoll()) << "he stays in his cab";
    EXPECT_LT(Length3(FindActorClient(kFirstRider)->GetPosition() - place), 0.05f);
    if (std::getenv("PICTURES"))
    {
        mGame->Wait(4);
        Look("wreck_cab", kLorry, {-2.6f, -2, 2.2f}, {0, -1.3f, 0.4f});
    }
    EXPECT_EQ(mGame->TakeOutput(), "");
}

/// The riders have got off. The player mustn't slide, nor jerk relative to the visible lorry.
TEST_F(Drive, APlayerStandsWalksAndShootsOnItsBed)
{
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kLorry)->CountOccupants() == Vehicle::kSeats; }));
    FindVehicle(kLorry)->EjectOccupants(Vehicle::kAllSeats);
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kLorry)->CountOccupants() == 0; }));
    mGame->Wait(3); // the last one needs the tail
    const PlacedClientObject *lorry = FindPlacedObject(kLorry);
    const ActorClient *player = FindLocalPlayerActor();
    const auto getPlace = [&]
    { return ToLocal(lorry->GetOrientation(), player->GetPosition() - lorry->GetPosition()); };
    gLogicHooks.mPlaceObject(
        player->GetId(), lorry->GetPosition() + ToWorld(lorry->GetOrientation(), {0, -1.3f, -1.2f}), {});
    mGame->Wait(1);
    f32 worstJerk = 0;
    const auto ride = [&](f32 seconds)
    {
        Vector3 before = getPlace(), lastWay;
        const Vector3 start = before;
        for (f32 time = 0; time < seconds; time += GameDriver::kFrameTime)
        {
            mGame->Frame();
            const Vector3 way = getPlace() - before;
            worstJerk = time > 0 ? std::max(worstJerk, Length3(way - lastWay)) : worstJerk;
            lastWay = way;
            before = getPlace();
        }
        return before - start;
    };
    EXPECT_NEAR(getPlace().y, -1.14f, 0.05f) << "on the bed";
    Tell(MessageId::StartDriving);
    EXPECT_LT(Length3(ride(9)), 0.2f); // over the bumps
    EXPECT_GT(FindVehicle(kLorry)->mSpeed, 8);
    EXPECT_LT(worstJerk, 0.03f);
    FeedKey('S', true);
    const Vector3 walked = ride(0.6f);
    FeedKey('S', false);
    EXPECT_GT(Length3(walked), 0.4f);
    EXPECT_NEAR(getPlace().y, -1.14f, 0.05f);
    FeedMouseButton(0, true);
    ride(0.2f);
    FeedMouseButton(0, false);
    EXPECT_EQ(player->GetCurrentWeapon()->GetState(), ItemState::Acting);

    // In a bend his view turns with the lorry.
    const auto getHeading = [](const Vector3 &way) { return std::atan2(way.x, way.z); };
    const auto getLorrys = [&] { return getHeading(lorry->GetOrientation().GetForward()); };
    ASSERT_TRUE(mGame->WaitUntil([] { return GetWay() > TestRoad::kBend - 10; }));
    const f32 lorrys = getLorrys();
    const f32 aside = std::remainder(getHeading(player->GetAimDirection()) - lorrys, 2 * kPi);
    ASSERT_TRUE(mGame->WaitUntil([] { return GetWay() > TestRoad::kBend + 25; }));
    EXPECT_GT(std::fabs(std::remainder(getLorrys() - lorrys, 2 * kPi)), 0.25f);
    EXPECT_NEAR(std::remainder(getHeading(player->GetAimDirection()) - getLorrys(), 2 * kPi), aside, 0.03f);
    EXPECT_EQ(mGame->TakeOutput(), "");
}

/// Players are told that mines need the ground, whether they have already selected one or not.
TEST_F(Drive, TakesNoMines)
{
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kLorry)->CountOccupants() == Vehicle::kSeats; }));
    StandOnTheBed();
    const ActorClient &player = *FindLocalPlayerActor();
    const auto isTold = []
    {
        const HUDPrompt *prompt = GetHUDPrompts().GetInformation();
        return prompt && prompt->mTextKey == HashName("Item.NoGround") && GetPromptText(*prompt);
    };
    EXPECT_FALSE(isTold());
    mGame->PressKey('5');
    EXPECT_TRUE(mGame->WaitUntil(isTold));
    gLogicHooks.mPlaceObject(player.GetId(), TestRoad::GetPlace(30, 4), {});
    EXPECT_TRUE(mGame->WaitUntil([&] { return !isTold(); }));
    mGame->PressKey('5');
    mGame->Wait(0.5f);
    EXPECT_FALSE(isTold());
    StandOnTheBed();
    const Item *mine = player.GetSelectedItem();
    ASSERT_TRUE(mine && mine->GetKind() == ItemKind::Placeable);
    const u32 count = mine->GetCount();
    mGame->HoldKey('G', 0.3f);
    EXPECT_TRUE(mGame->WaitUntil(isTold));
    mGame->Wait(2);
    EXPECT_EQ(mine->GetCount(), count);
}

/// Players who look up see the sky, not the bench beside them from below, and can turn round without a leap.
TEST_F(Drive, KeepsTheCameraAboveItsBenches)
{
    constexpr f32 kBenchTop = 1.59f; // metres above the wheels' lowest point
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kLorry)->CountOccupants() == Vehicle::kSeats; }));
    const Vehicle &lorry = *FindVehicle(kLorry);
    const Matrix3 turn = lorry.GetOrientation();
    StandOnTheBed();
    const ActorClient &player = *FindLocalPlayerActor();
    for (const f32 side : {-1.0f, 1.0f})
    {
        ThirdPersonCamera &camera = *player.GetCharacterCamera();
        camera.SetCameraLookDirection(ToWorld(turn, Normalised(Vector3{side, -2, 0})));
        mGame->Wait(1.5f);
        EXPECT_LT(ToLocal(turn, camera.mPosition - lorry.GetPosition()).y, -kBenchTop) << side;
    }
    f32 largest = 0; // metres in a frame
    for (f32 yaw = kPi / 2; yaw < 2.5f * kPi; yaw += 0.03f)
    {
        ThirdPersonCamera &camera = *player.GetCharacterCamera();
        const Vector3 before = camera.mPosition;
        camera.SetCameraLookDirection(ToWorld(turn, Normalised(Vector3{std::sin(yaw), -0.6f, std::cos(yaw)})));
        mGame->Frame();
        largest = std::max(largest, yaw > kPi ? Length3(camera.mPosition - before) : 0);
    }
    EXPECT_LT(largest, 0.2f) << "it leaps while he turns round";

    // While he climbs down its side, the camera follows over the boards, and the lorry doesn't push it to his neck.
    const ThirdPersonCamera &camera = *player.GetCharacterCamera();
    const auto getPlace = [&] { return ToLocal(turn, camera.mPosition - lorry.GetPosition()); };
    constexpr f32 kSide = 1.05f; // metres from its middle
    player.GetCharacterCamera()->SetCameraLookDirection(ToWorld(turn, {1, 0, 0}));
    mGame->Wait(0.5f);
    mGame->HoldKey('W', 0.3f);
    mGame->PressKey(kKeySpace);
    f32 nearest = 9, lowest = 9;
    EXPECT_TRUE(mGame->WaitUntil(
        [&]
        {
            nearest = std::min(nearest, Length3(camera.mPosition - player.GetPosition()));
            lowest = std::min(lowest, getPlace().x < kSide ? -getPlace().y : 9);
            return getPlace().x > kSide;
        }));
    EXPECT_GT(nearest, 1.7f);
    EXPECT_GT(lowest, kBenchTop + 0.1f);

    // With his back to it he sees himself, not its boards from within, nor the gun on its bed when he looks down.
    for (const f32 down : {0.0f, 0.5f})
    {
        player.GetCharacterCamera()->SetCameraLookDirection(ToWorld(turn, Normalised(Vector3{1, down, 0})));
        mGame->Wait(1);
        EXPECT_GT(getPlace().x, kSide) << down;
    }

    // When it drives past behind him, the camera makes room in time.
    Tell(MessageId::StartDriving);
    ASSERT_TRUE(mGame->WaitUntil([&] { return lorry.mSpeed > 7; }));
    const f32 along = GetWay() + 15;
    const Vector3 place = TestRoad::GetPlace(along, kSide + 1);
    const Matrix3 away = MatrixFromDirection(Normalised(place - TestRoad::GetPlace(along)));
    gLogicHooks.mPlaceObject(player.GetId(), place + kWorldUp * 0.1f, away);
    player.GetCharacterCamera()->SetCameraLookDirection(away.GetForward());
    while (GetWay() < along)
    {
        mGame->Frame();
    }
    EXPECT_GT(std::fabs(ToLocal(lorry.GetOrientation(), camera.mPosition - lorry.GetPosition()).x), kSide);
    EXPECT_EQ(mGame->TakeOutput(), "");
}

/// Players who raise and lower the gun on it see no jerk, however fast it drives.
TEST_F(Drive, KeepsTheViewCalmWhilePlayersAimOnIt)
{
    const Vehicle &lorry = *FindVehicle(kLorry);
    ASSERT_TRUE(mGame->WaitUntil([&] { return lorry.CountOccupants() == Vehicle::kSeats; }));
    Tell(MessageId::StartDriving);
    ASSERT_TRUE(mGame->WaitUntil([&] { return lorry.mSpeed > 7; }));
    const ActorClient &player = *FindLocalPlayerActor();
    const Matrix3 turn = lorry.GetOrientation();
    gLogicHooks.mPlaceObject(player.GetId(), lorry.GetPosition() + ToWorld(turn, {0, -1.3f, -1.2f}), turn);
    player.GetCharacterCamera()->SetCameraLookDirection(-turn.GetForward());
    mGame->Wait(0.7f, GameDriver::kFrameTime);
    const auto getOffset = [&] { return player.GetCharacterCamera()->mPosition - player.GetPosition(); };
    f32 largest = 0; // metres in a frame
    for (const bool isAiming : {true, false})
    {
        FeedMouseButton(1, isAiming);
        for (f32 time = 0; time < 0.4f; time += GameDriver::kFrameTime)
        {
            const Vector3 before = getOffset();
            mGame->Frame();
            largest = std::max(largest, Length3(getOffset() - before));
        }
        EXPECT_EQ(player.GetCharacterCamera()->mState == CameraState::Aim, isAiming);
    }
    EXPECT_LT(largest, 0.1f);
}

/// Players can't climb over its side while it is fast: it would drive on through them.
TEST_F(Drive, KeepsPlayersOnItWhileItIsFast)
{
    const Vehicle &lorry = *FindVehicle(kLorry);
    ASSERT_TRUE(mGame->WaitUntil([&] { return lorry.CountOccupants() == Vehicle::kSeats; }));
    Tell(MessageId::StartDriving);
    ASSERT_TRUE(mGame->WaitUntil([&] { return lorry.mSpeed > 7; }));
    const ActorClient &player = *FindLocalPlayerActor();
    const Matrix3 turn = lorry.GetOrientation();
    gLogicHooks.mPlaceObject(player.GetId(), lorry.GetPosition() + ToWorld(turn, {0, -1.3f, -1.2f}), turn);
    player.GetCharacterCamera()->SetCameraLookDirection(turn.GetRight());
    mGame->Wait(0.5f);
    mGame->HoldKey('W', 0.3f);
    mGame->PressKey(kKeySpace);
    mGame->Wait(0.2f);
    EXPECT_FALSE(player.IsInMove());
    SendEntityMessage(*FindVehicle(kLorry), CreateEntityMessage(MessageId::BrakeVehicle, FlagPayload{1}));
    ASSERT_TRUE(mGame->WaitUntil([&] { return lorry.mSpeed == 0; }));
    mGame->Wait(0.5f);
    mGame->PressKey(kKeySpace);
    EXPECT_TRUE(mGame->WaitUntil([&] { return player.IsInMove(); }));
    EXPECT_EQ(mGame->TakeOutput(), "");
}

namespace
{
class BesideWreck : public Drive
{
protected:
    static constexpr EntityId kWreck = 2532;

    void WriteMore(Stream &file) override
    {
        Lift wreck(kWreck);
        wreck.SetModelPartWord(HashName("lorry_wreck"), 0);
        wreck.SetStateFlag(Lift::Fixed, true);
        WriteOnRoad(file, wreck, 40);
    }
};
}

/// Players with their back to the wreck of an earlier column look away from it, not out of its fire.
TEST_F(BesideWreck, KeepsTheCameraOut)
{
    constexpr f32 kSide = 1.05f; // metres from its middle
    const auto &wreck = *FindPlacedObject(kWreck);
    const ActorClient &player = *FindLocalPlayerActor();
    const Matrix3 away = MatrixFromDirection(wreck.GetOrientation().GetRight());
    gLogicHooks.mPlaceObject(player.GetId(), TestRoad::GetPlace(40, kSide + 0.6f) + kWorldUp * 0.1f, away);
    player.GetCharacterCamera()->SetCameraLookDirection(away.GetForward());
    mGame->Wait(1.5f);
    const Vector3 camera = player.GetCharacterCamera()->mPosition - wreck.GetPosition();
    EXPECT_GT(ToLocal(wreck.GetOrientation(), camera).x, kSide);
}

namespace
{
class GettingOn : public Drive
{
protected:
    static constexpr f32 kBed = 1.14f, kFrame = 1.0f / 30; // metres, seconds

    struct Way
    {
        const char *mName;
        f32 mAlong;    // where the lorry stands
        Vector3 mFrom; // in its space
        Vector3 mAhead;
        f32 mGround; // metres above its wheels, where he ends up
    };

    /// Gets on with the key for climbing walls.
    void GetOn(const Way &way)
    {
        SCOPED_TRACE(way.mName);
        Vehicle *lorry = FindVehicle(kLorry);
        if (std::fabs(GetWay() - way.mAlong) > 3)
        {
            lorry->Teleport(TestRoad::GetPlace(way.mAlong) + kWorldUp * 0.1f, {});
            mGame->Wait(1);
        }
        const Matrix3 turn = lorry->GetOrientation();
        const ActorClient *player = FindLocalPlayerActor();
        const Vector3 from = lorry->GetPosition() + ToWorld(turn, way.mFrom) + kWorldUp * 0.05f;
        const Vector3 ahead = ToWorld(turn, way.mAhead);
        gLogicHooks.mPlaceObject(player->GetId(), from, MatrixFromDirection(ahead));
        player->GetCharacterCamera()->SetCameraLookDirection(ahead);
        mGame->Wait(0.4f, kFrame);
        mGame->PressKey(kKeySpace);
        const bool takesPictures = std::getenv("PICTURES") != nullptr;
        for (u32 picture = 0; takesPictures && picture < 8; ++picture)
        {
            const Vector3 side = ToWorld(turn, std::fabs(way.mAhead.x) > 0.5f ? Vector3{0, 0, -1} : Vector3{1, 0, 0});
            LookFrom(*mGame,
                     lorry->GetPosition() + ToWorld(turn, way.mFrom) + side * 4.5f + kWorldUp * 2,
                     lorry->GetPosition() + ToWorld(turn, way.mFrom) + kWorldUp,
                     std::string("board_") + way.mName + std::to_string(picture));
        }
        mGame->Wait(1.8f, kFrame);
        const Vector3 place = ToLocal(turn, player->GetPosition() - lorry->GetPosition());
        EXPECT_NEAR(-place.y, way.mGround, 0.12f);
        EXPECT_EQ(std::fabs(place.x) < 1.1f && std::fabs(place.z) < 3, way.mGround > 0);
    }
};
}

/// Over the tail and the sides, from the ground and from a bank beside it, and down again, with the key for climbing
/// walls.
TEST_F(GettingOn, TakesAPlayerOnItsBedAndOff)
{
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kLorry)->CountOccupants() == Vehicle::kSeats; }));
    mGame->Wait(1); // he doesn't listen at first
    GetOn({"among others", 12, {0, 0, -3.7f}, {0, 0, 1}, kBed});
    FindVehicle(kLorry)->EjectOccupants(Vehicle::kAllSeats);
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kLorry)->CountOccupants() == 0; }));
    mGame->Wait(3);
    for (u32 seat = 0; seat < Vehicle::kSeats; ++seat) // out of the way
    {
        FindActor(kFirstRider + seat)->Teleport(TestRoad::GetPlace(25 + 2 * static_cast<f32>(seat), 9), {});
    }
    const Way ways[] = {{"tail", 12, {0, 0, -3.7f}, {0, 0, 1}, kBed},
                        {"over the right side", 12, {0.1f, -kBed, -1.5f}, {1, 0, 0}, 0},
                        {"side", 12, {1.8f, 0, -1.2f}, {-1, 0, 0}, kBed + 0.41f},
                        {"bank", TestRoad::kBank + 11, {-1.9f, -1.05f, -1.5f}, {1, 0, 0}, kBed + 0.41f}};
    for (const Way &way : ways)
    {
        GetOn(way);
    }
    // He rides along, and the lorry doesn't treat him as an obstacle.
    Tell(MessageId::StartDriving);
    ASSERT_TRUE(mGame->WaitUntil([] { return GetWay() > 35; }));
    const auto isAboard = []
    {
        const Vector3 way = FindLocalPlayerActor()->GetPosition() - FindVehicle(kLorry)->GetPosition();
        return std::hypot(way.x, way.z) < 3 && way.y < -1;
    };
    EXPECT_TRUE(isAboard());
    ASSERT_TRUE(SaveCheckpoint());
    ASSERT_TRUE(mGame->Run("Dravik2.Checkpoint.Load") &&
                mGame->WaitUntil([] { return GetLevelState() == LevelState::Restore; }) && mGame->ReachPlay());
    mGame->Wait(2);
    EXPECT_GT(FindVehicle(kLorry)->mSpeed, 5);
    EXPECT_TRUE(isAboard()) << "from a checkpoint he rides on";
    // Over the tail he can just walk off.
    SendEntityMessage(*FindVehicle(kLorry), CreateEntityMessage(MessageId::BrakeVehicle, FlagPayload{1}));
    mGame->Wait(3);
    FindLocalPlayerActor()->GetCharacterCamera()->SetCameraLookDirection(
        -FindVehicle(kLorry)->GetOrientation().GetForward());
    mGame->HoldKey('W', 2.5f);
    EXPECT_LT(std::fabs(GetHeightAboveGround(FindLocalPlayerActor()->GetPosition())), 0.2f);
    EXPECT_EQ(mGame->TakeOutput(), "");
}

namespace
{
/// An enemy waits beside the road.
class UnderFire : public Drive
{
protected:
    void WriteMore(Stream &file) override
    {
        Actor enemy(kEnemy);
        enemy.mBlueprintName = HashName("Rifleman");
        WriteOnRoad(file, enemy, 130, -12);
    }
};
}

TEST_F(UnderFire, EverybodyGetsOffAndKnowsOfTheEnemy)
{
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kLorry)->CountOccupants() == Vehicle::kSeats; }));
    EXPECT_EQ(FindVehicle(kLorry)->mNearestEnemy, kNoEntity) << "too far away";
    Tell(MessageId::StartDriving);
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kLorry)->CountOccupants() < Vehicle::kSeats; }));
    EXPECT_EQ(FindVehicle(kLorry)->mNearestEnemy, kEnemy);
    EXPECT_EQ(FindVehicle(kLorry)->mSpeed, 0);
    const Vector3 place = FindVehicle(kLorry)->GetPosition();
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kLorry)->CountOccupants() == 0; }));
    const auto isOff = [](u32 seat) { return !FindActorClient(kFirstRider + seat)->IsInMove(); };
    for (u32 seat = 0; seat < Vehicle::kSeats; ++seat)
    {
        ASSERT_TRUE(mGame->WaitUntil([&] { return isOff(seat); }));
        const Actor *rider = FindActor(kFirstRider + seat);
        const Vector3 way = ToLocal(FindVehicle(kLorry)->GetOrientation(), rider->GetPosition() - place);
        EXPECT_GT(rider->GetHealth(), 0);
        EXPECT_TRUE(std::fabs(way.x) > 1.2f || way.z < -2.8f) << "he stands in the lorry";
        EXPECT_LT(std::fabs(GetHeightAboveGround(rider->GetPosition())), 0.2f);
    }
    EXPECT_LT(Length3(FindVehicle(kLorry)->GetPosition() - place), 0.05f) << "they push it away";
    mGame->Wait(2);
    for (u32 seat = 0; seat < Vehicle::kSeats; ++seat)
    {
        const Item *weapon = FindActorClient(kFirstRider + seat)->GetCurrentWeapon();
        EXPECT_TRUE(weapon && weapon->GetState() == ItemState::Ready) << seat << " has his rifle on his back";
    }
    EXPECT_EQ(mGame->TakeOutput(), "");
}

/// An enemy in front of the lorry is thrown. One who is touched by its side is hurt equally at any frame rate.
TEST_F(UnderFire, RunsOverWhoStandsInItsWay)
{
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kLorry)->CountOccupants() == Vehicle::kSeats; }));
    Vehicle *lorry = FindVehicle(kLorry);
    static_cast<Truck *>(lorry)->mUnloadsWhenStopped = false;
    Actor *enemy = FindActor(kEnemy);
    SendEntityMessage(*enemy, CreateEntityMessage(MessageId::PauseAi, EntityFlagPayload{0, 1}));
    enemy->SetHealth(1000);
    f32 hurt[2] = {};
    for (u32 i = 0; i < 2; ++i)
    {
        constexpr f32 kRates[] = {30, 120};
        lorry->Teleport(TestRoad::GetPlace(12) + kWorldUp * 0.1f, {});
        enemy->Teleport(TestRoad::GetPlace(28, 1.3f), {});
        mGame->Wait(1);
        const f32 before = enemy->GetHealth();
        Tell(MessageId::StartDriving);
        for (f32 time = 0; time < 15 && GetWay() < 35; time += 1 / kRates[i])
        {
            mGame->Frame(1 / kRates[i]);
        }
        hurt[i] = before - enemy->GetHealth();
        SendEntityMessage(*lorry, CreateEntityMessage(MessageId::BrakeVehicle, FlagPayload{1}));
        mGame->Wait(2, 1.0f / 30);
    }
    // Enemies who see the lorry coming get out of its way. Those who can't are run over.
    lorry->Teleport(TestRoad::GetPlace(12) + kWorldUp * 0.1f, {});
    SendEntityMessage(*enemy, CreateEntityMessage(MessageId::PauseAi, EntityFlagPayload{0, 0}));
    const f32 health = enemy->GetHealth();
    enemy->Teleport(TestRoad::GetPlace(45, 0.2f),
                    QuaternionFromMatrix3(MatrixFromDirection(-TestRoad::GetHeading(45))));
    Tell(MessageId::StartDriving);
    ASSERT_TRUE(mGame->WaitUntil([] { return GetWay() > 50; }));
    EXPECT_EQ(FindActor(kEnemy)->GetHealth(), health);
    SendEntityMessage(*enemy, CreateEntityMessage(MessageId::PauseAi, EntityFlagPayload{0, 1}));
    SendEntityMessage(*lorry, CreateEntityMessage(MessageId::BrakeVehicle, FlagPayload{1}));
    mGame->Wait(2, 1.0f / 30);
    lorry->Teleport(TestRoad::GetPlace(12) + kWorldUp * 0.1f, {});
    enemy->Teleport(TestRoad::GetPlace(45), {});
    Tell(MessageId::StartDriving);
    ASSERT_TRUE(mGame->WaitUntil([&] { return FindActor(kEnemy)->GetHealth() <= 0; }));
    const Vector3 place = FindActorClient(kEnemy)->GetPosition();
    EXPECT_GT(hurt[0], 0);
    EXPECT_NEAR(hurt[0], hurt[1], 0.1f);
    const f32 speed = lorry->mSpeed;
    EXPECT_GT(speed, 5);
    mGame->Wait(0.15f);
    if (std::getenv("PICTURES"))
    {
        LookFrom(*mGame, place + TestRoad::GetHeading(45) * 2 + Vector3{7, -2, 0}, place, "runs_over");
    }
    mGame->Wait(0.85f);
    EXPECT_GT(Length3(FindActorClient(kEnemy)->GetPosition() - place), 3);
    EXPECT_GT(lorry->mSpeed, speed) << "it hardly notices";
    EXPECT_EQ(mGame->TakeOutput(), "");
}

/// The riders sit in their seats again, alive or dead, and the lorry drives on.
TEST_F(Drive, GoesOnFromACheckpoint)
{
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kLorry)->CountOccupants() == Vehicle::kSeats; }));
    Tell(MessageId::StartDriving);
    SendDamageEvent(MakeDamageEvent(kUnbandedDamage, kFirstRider + 4, 1000));
    ASSERT_TRUE(mGame->WaitUntil([] { return GetWay() > 40; }));
    const f32 speed = FindVehicle(kLorry)->mSpeed;
    ASSERT_TRUE(SaveCheckpoint());
    mGame->Wait(4);
    ASSERT_GT(GetWay(), 60);
    ASSERT_TRUE(mGame->Run("Dravik2.Checkpoint.Load") &&
                mGame->WaitUntil([] { return GetLevelState() == LevelState::Restore; }) && mGame->ReachPlay());
    EXPECT_LT(GetWay(), 50);
    mGame->Wait(0.5f);
    EXPECT_NEAR(FindVehicle(kLorry)->mSpeed, speed, 3);
    EXPECT_EQ(FindVehicle(kLorry)->CountOccupants(), Vehicle::kSeats);
    for (u32 seat = 0; seat < Vehicle::kSeats; ++seat)
    {
        Vector3 place;
        const ActorClient *rider = FindActorClient(kFirstRider + seat);
        ASSERT_TRUE(rider);
        EXPECT_EQ(rider->IsAlive(), seat != 4);
        EXPECT_TRUE(rider->IsInMove()) << seat;
        GetEntityLocatorTransform(kLorry, HashName(("Seat" + std::to_string(seat)).c_str()), &place, nullptr);
        EXPECT_LT(Length3(rider->GetPosition() - place), 0.01f) << seat;
    }
    // Another one while the riders on the bed get off.
    FindVehicle(kLorry)->EjectOccupants(Vehicle::kAllSeats & ~0b11u);
    SendEntityMessage(*FindVehicle(kLorry), CreateEntityMessage(MessageId::BrakeVehicle, FlagPayload{1}));
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kLorry)->CountOccupants() < 5; }));
    ASSERT_TRUE(SaveCheckpoint());
    ASSERT_TRUE(mGame->Run("Dravik2.Checkpoint.Load") &&
                mGame->WaitUntil([] { return GetLevelState() == LevelState::Restore; }) && mGame->ReachPlay());
    EXPECT_TRUE(mGame->WaitUntil([] { return FindVehicle(kLorry)->CountOccupants() == 3; })) << "the dead one stays";
    mGame->Wait(3);
    EXPECT_EQ(FindVehicle(kLorry)->CountOccupants(), 3u) << "nobody has told those in the cab";
    for (u32 seat = 0; seat < Vehicle::kSeats; ++seat)
    {
        const Vector3 place = FindActor(kFirstRider + seat)->GetPosition();
        EXPECT_LT(std::fabs(GetHeightAboveGround(place)), seat < 2 || seat == 4 ? 1.5f : 0.2f) << seat;
    }
    EXPECT_EQ(mGame->TakeOutput(), "");
}

/// One rider is removed before the checkpoint. Then the driver is shot before they have started.
TEST_F(Drive, RidersWhoAreLeftSitThereAgainAndGetOffWithoutTheirDriver)
{
    constexpr u32 kLeft = Vehicle::kSeats - 1;
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kLorry)->CountOccupants() == Vehicle::kSeats; }));
    DestroyEntityAndNotify(*FindActor(kFirstRider + 6));
    mGame->Wait(0.5f);
    ASSERT_TRUE(SaveCheckpoint());
    ASSERT_TRUE(mGame->Run("Dravik2.Checkpoint.Load") &&
                mGame->WaitUntil([] { return GetLevelState() == LevelState::Restore; }) && mGame->ReachPlay());
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kLorry)->CountOccupants() == kLeft; }));
    SendDamageEvent(MakeDamageEvent(kUnbandedDamage, kFirstRider, 1000));
    EXPECT_TRUE(mGame->WaitUntil([] { return FindVehicle(kLorry)->CountOccupants() == 1; })) << "the dead one stays";
    FindVehicle(kLorry)->Kill(); // as by damage that goes on
    EXPECT_TRUE(FindVehicle(kLorry)->IsDestroyed());
    EXPECT_EQ(mGame->TakeOutput(), "");
}

namespace
{
/// Adds two more lorries in front of the first, with eight riders each.
class ThreeLorries : public Drive
{
protected:
    static constexpr EntityId kOthers[] = {2600, 2620};

    void WriteMore(Stream &file) override
    {
        for (u32 i = 0; i < 2; ++i)
        {
            EntityId riders[Vehicle::kSeats];
            const f32 along = 24 + 12 * static_cast<f32>(i);
            for (u32 seat = 0; seat < Vehicle::kSeats; ++seat)
            {
                Actor rider(riders[seat] = kOthers[i] + 1 + seat);
                rider.mBlueprintName = CharacterName::kSoldier;
                WriteOnRoad(file, rider, along + static_cast<f32>(seat), 5);
            }
            Truck lorry(kOthers[i]);
            lorry.mBlueprintName = HashName("Lorry");
            lorry.SetPassengers(riders);
            WriteOnRoad(file, lorry, along);
        }
    }
};
}

namespace
{
/// Each lorry has its own way on the same road, in and out of a bay.
class LorriesInBays : public ThreeLorries
{
protected:
    static constexpr EntityId kNodes = 3000;
    static constexpr f32 kBay = 80, kBayAside = -5, kEnd = 145; // metres, of the last

    void WriteMore(Stream &file) override
    {
        ThreeLorries::WriteMore(file);
        for (u32 i = 0; i < 3; ++i)
        {
            const f32 ahead = 12 * static_cast<f32>(i);
            WriteWayWithBays(file,
                             kNodes + 10 * i,
                             kNodes + 10 * i + 5,
                             {{10 + ahead, 0}, {kBay + ahead, kBayAside}, {kEnd + ahead, 0}});
        }
    }
};
}

TEST_F(LorriesInBays, WaitThereAndDriveOnWhenTheyAreTold)
{
    const EntityId lorries[] = {kLorry, kOthers[0], kOthers[1]};
    const auto sendOn = [&](u32 lorry, u32 node)
    {
        const WordPayload goal{kNodes + 10 * lorry + node};
        SendEntityMessage(*FindVehicle(lorries[lorry]), CreateEntityMessage(MessageId::DriveToNode, goal));
        RoadGame::Tell(lorries[lorry], MessageId::StartDriving);
        mGame->Wait(3);
    };
    const auto haveArrived = [&](f32 along, f32 aside)
    {
        for (u32 i = 0; i < 3; ++i)
        {
            const Vehicle *lorry = FindVehicle(lorries[i]);
            const Vector3 place = TestRoad::GetPlace(along + 12 * static_cast<f32>(i), aside);
            if (lorry->mSpeed > 0 || Length3(lorry->GetPosition() - place) > 1)
            {
                return false;
            }
        }
        return true;
    };
    for (const EntityId id : lorries)
    {
        ASSERT_TRUE(mGame->WaitUntil([id] { return FindVehicle(id)->CountOccupants() == Vehicle::kSeats; }));
    }
    for (const u32 lorry : {2u, 1u, 0u})
    {
        sendOn(lorry, 1);
    }
    ASSERT_TRUE(mGame->WaitUntil([&] { return haveArrived(kBay, kBayAside); }));
    mGame->Wait(1);
    EXPECT_TRUE(haveArrived(kBay, kBayAside)) << "they wait there";
    // The riders on the last lorry's bed get off, once.
    constexpr u32 kBed = 0b111111000, kDriver = 0b10;
    const auto letOff = [](u32 seats)
    { SendEntityMessage(*FindVehicle(kLorry), CreateEntityMessage(MessageId::EjectOccupants, WordPayload{seats})); };
    letOff(kBed);
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kLorry)->CountOccupants() == 2; }));
    letOff(kDriver);
    mGame->Wait(4);
    EXPECT_EQ(FindVehicle(kLorry)->CountOccupants(), 2u);
    for (u32 seat = 2; seat < Vehicle::kSeats; ++seat)
    {
        const Actor *rider = FindActor(kFirstRider + seat);
        ASSERT_TRUE(rider && rider->GetHealth() > 0);
        FindActor(kFirstRider + seat)->Teleport(TestRoad::GetPlace(kBay + static_cast<f32>(seat), 8), {});
    }
    // The lorry waits for a player in its way, though not for ever.
    const ActorClient *player = FindLocalPlayerActor();
    gLogicHooks.mPlaceObject(player->GetId(), TestRoad::GetPlace(kBay + 24 + 6, kBayAside), {});
    sendOn(2, 2);
    EXPECT_EQ(FindVehicle(lorries[2])->mSpeed, 0);
    EXPECT_TRUE(player->IsAlive());
    // It also waits halfway out of the bay, and those behind don't overtake it.
    gLogicHooks.mPlaceObject(player->GetId(), TestRoad::GetPlace(kBay + 24 + 15, kBayAside / 2), {});
    mGame->Wait(3);
    sendOn(1, 2);
    sendOn(0, 2);
    mGame->Wait(6);
    const f32 halfway = RoadGame::GetWay(lorries[2]);
    EXPECT_LT(RoadGame::GetWay(lorries[1]), halfway - 5);
    // When they stand side by side and block each other, one of them drives on.
    FindVehicle(lorries[1])
        ->Teleport(TestRoad::GetPlace(halfway - 0.5f, -0.3f) + kWorldUp * 0.1f,
                   QuaternionFromMatrix3(MatrixFromDirection(TestRoad::GetHeading(halfway))));
    mGame->Wait(1);
    gLogicHooks.mPlaceObject(player->GetId(), TestRoad::GetPlace(kBay, 7), {});
    EXPECT_TRUE(mGame->WaitUntil([&] { return haveArrived(kEnd, 0); }));
    // Between two other lorries only the tail is free. The riders in the cab wait until one of those has gone.
    Vehicle *middle = FindVehicle(kOthers[0]);
    middle->Teleport(TestRoad::GetPlace(40) + kWorldUp * 0.2f, {});
    const Vector3 place = middle->GetPosition(), right = middle->GetOrientation().GetRight();
    FindVehicle(kLorry)->Teleport(place + right * 2.7f + kWorldUp * 0.2f, {});
    FindVehicle(kOthers[1])->Teleport(place - right * 2.7f + kWorldUp * 0.2f, {});
    mGame->Wait(1);
    middle->EjectOccupants(Vehicle::kAllSeats);
    ASSERT_TRUE(mGame->WaitUntil([&] { return middle->CountOccupants() == 2; }));
    mGame->Wait(2);
    EXPECT_EQ(middle->CountOccupants(), 2u);
    FindVehicle(kLorry)->Teleport(TestRoad::GetPlace(20) + kWorldUp * 0.2f, {});
    FindVehicle(kOthers[1])->Teleport(TestRoad::GetPlace(60) + kWorldUp * 0.2f, {});
    EXPECT_TRUE(mGame->WaitUntil([&] { return middle->CountOccupants() == 0; }));
    EXPECT_EQ(mGame->TakeOutput(), "");
}

/// RATE: frames per second. Prints the measurements.
TEST_F(ThreeLorries, DISABLED_KeepTheirGapsOverBumpsAndThroughTheFord)
{
    const char *rateText = std::getenv("RATE");
    const f32 rate = rateText ? std::strtof(rateText, nullptr) : 30;
    const EntityId lorries[] = {kLorry, kOthers[0], kOthers[1]};
    for (const EntityId id : lorries)
    {
        ASSERT_TRUE(mGame->WaitUntil([id] { return FindVehicle(id)->CountOccupants() == Vehicle::kSeats; }));
        RoadGame::Tell(id, MessageId::StartDriving);
    }
    f32 leastGap = 1e9f, mostGap = 0, highest = 0, seconds = 0;
    for (; seconds < 60 && RoadGame::GetWay(kLorry) < TestRoad::kFord; seconds += 1 / rate)
    {
        mGame->Frame(1 / rate);
        for (u32 i = 0; i < 3; ++i)
        {
            highest = std::max(highest, GetHeightAboveGround(FindVehicle(lorries[i])->GetPosition()));
            const f32 gap = i < 2 ? RoadGame::GetWay(lorries[i + 1]) - RoadGame::GetWay(lorries[i]) : leastGap;
            leastGap = std::min(leastGap, gap);
            mostGap = i < 2 ? std::max(mostGap, gap) : mostGap;
        }
        if (std::getenv("PICTURES") && std::fabs(RoadGame::GetWay(kLorry) - TestRoad::kHill) < 0.2f)
        {
            const Vector3 place = FindVehicle(kOthers[0])->GetPosition();
            LookFrom(*mGame, place + Vector3{9, -3, 16}, place + kWorldUp, "column");
        }
    }
    std::printf("%g a second: %.1f s, gaps of %.1f to %.1f m, %.2f m above the ground\n",
                static_cast<f64>(rate),
                static_cast<f64>(seconds),
                static_cast<f64>(leastGap),
                static_cast<f64>(mostGap),
                static_cast<f64>(highest));
    EXPECT_LT(seconds, 50);
    EXPECT_GT(leastGap, 6);
    EXPECT_LT(highest, 0.3f);
    for (const EntityId id : lorries)
    {
        EXPECT_EQ(FindVehicle(id)->CountOccupants(), Vehicle::kSeats);
    }
    EXPECT_EQ(mGame->TakeOutput(), "");
}

/// Pictures to look at: build/pictures/leave_*.png.
TEST_F(UnderFire, DISABLED_Looks)
{
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kLorry)->CountOccupants() == Vehicle::kSeats; }));
    Tell(MessageId::StartDriving);
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kLorry)->mNearestEnemy != kNoEntity; }, 1.0f / 60));
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kLorry)->CountOccupants() < Vehicle::kSeats; }, 1.0f / 60));
    const char *fromText = std::getenv("VIEW");
    const f32 side = fromText ? std::strtof(fromText, nullptr) : 1.0f;
    for (u32 picture = 0; picture < 24; ++picture)
    {
        const PlacedClientObject *lorry = FindPlacedObject(kLorry);
        const Matrix3 heading = MatrixFromDirection(lorry->GetOrientation().GetForward());
        LookFrom(*mGame,
                 lorry->GetPosition() + ToWorld(heading, {5 * side, -2.4f, -4.6f}),
                 lorry->GetPosition() + ToWorld(heading, {0, -1, -1.2f}),
                 "leave_" + std::to_string(picture / 10) + std::to_string(picture % 10));
    }
}

/// Pictures to look at: build/pictures/dead_*.png.
TEST_F(Drive, DISABLED_TheDeadLook)
{
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kLorry)->CountOccupants() == Vehicle::kSeats; }));
    const auto look = [&](const char *name, const Vector3 &from)
    {
        const PlacedClientObject *lorry = FindPlacedObject(kLorry);
        LookFrom(*mGame,
                 lorry->GetPosition() + ToWorld(lorry->GetOrientation(), from),
                 lorry->GetPosition() + ToWorld(lorry->GetOrientation(), {0, -1.6f, -1}),
                 std::string("dead_") + name);
    };
    for (u32 seat = 0; seat < Vehicle::kSeats; ++seat)
    {
        SendDamageEvent(MakeDamageEvent(kUnbandedDamage, kFirstRider + seat, 1000));
    }
    look("0", {-3.4f, -3.3f, -3});
    look("1", {-3.4f, -3.3f, -3});
    mGame->Wait(1);
    look("left", {-3.4f, -3.3f, -3});
    look("right", {3.2f, -3.2f, -3});
    look("front", {2.2f, -2.2f, 5});
    FindVehicle(kLorry)->TakeDamage(MakeDamageEvent(HashName("Test"), kLorry, 1e6f), true, true);
    look("blast", {5, -3.5f, -8});
    look("thrown", {5, -3.5f, -8});
}

/// Pictures to look at: build/pictures/lorry_*.png.
TEST_F(Drive, DISABLED_Looks)
{
    const auto look = [&](const char *name, const Vector3 &from, const Vector3 &at = {0, -1.1f, 0})
    {
        const PlacedClientObject *lorry = FindPlacedObject(kLorry);
        const Matrix3 heading = MatrixFromDirection(lorry->GetOrientation().GetForward());
        LookFrom(*mGame,
                 lorry->GetPosition() + ToWorld(heading, from),
                 lorry->GetPosition() + ToWorld(heading, at),
                 std::string("lorry_") + name);
    };
    look("front", {3.4f, -1.9f, 6.5f});
    look("side", {-6.5f, -1.9f, -0.5f});
    look("riders", {-3.6f, -3.3f, -4.5f}, {0, -1.9f, -1});
    Tell(MessageId::StartDriving);
    const auto drive = [&](f32 way) { return mGame->WaitUntil([&] { return GetWay() >= way; }, 1.0f / 60); };
    ASSERT_TRUE(drive(TestRoad::kBumps + 8));
    look("bumps", {5, -1.3f, 3});
    ASSERT_TRUE(drive(TestRoad::kHill - 18));
    look("slope", {7, -1.4f, 1});
    ASSERT_TRUE(drive(TestRoad::kBend));
    look("bend", {2.5f, -2.2f, 8});
    // Particles appear only after the scene has been drawn for a while.
    ASSERT_TRUE(mGame->Run("Player.FlyCam 1"));
    ShowWorldPasses(true);
    for (u32 frame = 0; frame < 100; ++frame)
    {
        const PlacedClientObject *lorry = FindPlacedObject(kLorry);
        const Matrix3 heading = MatrixFromDirection(lorry->GetOrientation().GetForward());
        LookAt(lorry->GetPosition() + ToWorld(heading, {8, -3, 6}),
               lorry->GetPosition() + ToWorld(heading, {0, -0.8f, -5}));
        mGame->Frame(1.0f / 30);
    }
    mGame->TakePicture("lorry_dust");
    ShowWorldPasses(false);
    ASSERT_TRUE(mGame->Run("Player.FlyCam 0"));
    ASSERT_TRUE(drive(TestRoad::kFord));
    look("ford", {5.5f, -1.8f, 4.5f});
    FindVehicle(kLorry)->TakeDamage(MakeDamageEvent(HashName("Test"), kLorry, 1e6f), true, true);
    mGame->Wait(0.4f, 1.0f / 60);
    look("explodes", {5, -3.5f, -9});
    mGame->Wait(8, 1.0f / 60);
    look("wreck", {4.6f, -2.1f, 6.5f});
}
}
