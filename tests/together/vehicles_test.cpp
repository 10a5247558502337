// A lorry and its riders as a guest sees them.

#include "game/objects/vehicles/truck.h"

#include "core/text/name_hash.h"
#include "data/characters/character_names.h"
#include "entity/classes/logic/logic_hooks.h"
#include "flow/checkpoint.h"
#include "flow/level_states.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/damage_event.h"
#include "game/characters/players.h"
#include "game/characters/reference_points.h"
#include "game/moves/framework/move_manager.h"
#include "game/objects/vehicles/armoured_car.h"
#include "game/objects/vehicles/passenger_car.h"
#include "game/objects/vehicles/tank.h"
#include "game/objects/vehicles/vehicle_attributes.h"
#include "game/objects/vehicles/vehicle_client.h"
#include "play/level_state.h"
#include "tests/program/test_road.h"
#include "tests/together/friends.h"

namespace Kovra
{
static constexpr EntityId kLorry = 2500, kFirstRider = 2510;
static constexpr EntityId kGuestsPlayer = 1001;
static constexpr EntityId kTank = 2501, kCar = 2502, kStaffCar = 2503, kCommander = 2530, kDriver = 2531;

namespace
{
struct Ride
{
    Vector3 mLorry;
    Vector3 mRiders[Vehicle::kSeats];
    f32 mFarthest = 0; // of a rider from his seat
    u32 mSitting = 0, mLiving = 0;
    Vector3 mGuest, mHost; // players, in the lorry's space
    f32 mGuestHurt = 0;
};
}

static Ride See(GameDriver &)
{
    Ride ride;
    const PlacedClientObject *lorry = FindPlacedObject(kLorry);
    ride.mLorry = lorry ? lorry->GetPosition() : Vector3();
    for (const ActorClient *actor : GetActorClients())
    {
        if (!lorry || actor->GetPlayerId() == kNoEntity)
        {
            continue;
        }
        const bool isGuest = actor->GetPlayerId() == kGuestsPlayer;
        (isGuest ? ride.mGuest : ride.mHost) = ToLocal(lorry->GetOrientation(), actor->GetPosition() - ride.mLorry);
        if (isGuest)
        {
            ride.mGuestHurt = actor->GetMaximumHealth() - actor->GetHealth();
        }
    }
    for (u32 seat = 0; seat < Vehicle::kSeats; ++seat)
    {
        const ActorClient *rider = FindActorClient(kFirstRider + seat);
        Vector3 place;
        if (!rider ||
            !GetEntityLocatorTransform(kLorry, HashName(("Seat" + std::to_string(seat)).c_str()), &place, nullptr))
        {
            continue;
        }
        ride.mRiders[seat] = rider->GetPosition();
        ride.mLiving += rider->IsAlive();
        const Move *move = rider->GetMoveManager() ? rider->GetMoveManager()->GetCurrentMove() : nullptr;
        if (move && move->GetId() == MoveId::kVehiclePassengerIdle)
        {
            ++ride.mSitting;
            ride.mFarthest = std::max(ride.mFarthest, Length3(rider->GetPosition() - place));
        }
    }
    return ride;
}

namespace
{
/// The vehicles of the dead, as a machine shows them.
struct War
{
    Vector3 mBarrels[2];                  // which way they point: tank, armoured car
    f32 mDoubts[2][2] = {{1, 1}, {1, 1}}; // the tank's and the car's, of both players
    bool mIsHatchOpen = false, mLooksOut = false, mIsTrackTorn = false, mIsWreck = false;
};
}

static War SeeWar(GameDriver &)
{
    War war;
    for (u32 i = 0; i < 2; ++i)
    {
        const auto *client = static_cast<const VehicleClient *>(FindPhysicalObjectClient(i == 0 ? kTank : kCar));
        Matrix3 barrel;
        war.mIsWreck |= i == 1 && client && client->IsDestroyed();
        if (!client || !client->GetAwareness() ||
            !GetEntityLocatorTransform(client->GetId(), GunLocator::kMuzzles[0], nullptr, &barrel))
        {
            continue;
        }
        war.mBarrels[i] = Normalised(barrel.GetForward());
        std::copy_n(client->GetAwareness()->mDoubts, 2, war.mDoubts[i]);
        war.mIsHatchOpen |= client->IsHatchOpen();
        war.mIsTrackTorn |= i == 0 && client->IsWheelBroken(1);
    }
    const ActorClient *commander = FindActorClient(kCommander);
    const Move *move =
        commander && commander->GetMoveManager() ? commander->GetMoveManager()->GetCurrentMove() : nullptr;
    war.mLooksOut = move && move->GetId() == HashName("Dravik2_Move_TankCommanderEmergedIdle");
    return war;
}

/// The guest stands in front of the guns of the dead, which aim at him.
static void SeeTheDeadFight(Party &party)
{
    const War before = party[1].Ask(SeeWar);
    EXPECT_TRUE(before.mIsHatchOpen && before.mLooksOut);
    EXPECT_EQ(before.mDoubts[0][1], 1) << "it knows of nobody yet";
    party[0].Do(
        [](GameDriver &)
        {
            for (Actor *actor : GetActors())
            {
                if (actor->GetPlayerId() != kNoEntity && actor->GetId() != FindLocalCharacter())
                {
                    actor->SetHealth(1e5f);
                    gLogicHooks.mPlaceObject(actor->GetId(), TestRoad::GetPlace(308, 30) + kWorldUp * 0.1f, {});
                }
            }
        });
    ASSERT_TRUE(party.WaitUntil([&] { return party[1].Ask(SeeWar).mDoubts[0][1] == 0; }));
    party.Wait(5);
    const War host = party[0].Ask(SeeWar), guest = party[1].Ask(SeeWar);
    for (u32 i = 0; i < 2; ++i)
    {
        EXPECT_GT(Dot3(host.mBarrels[i], guest.mBarrels[i]), 0.98f) << i;
        EXPECT_EQ(guest.mDoubts[i][0], 1) << "of the host they know nothing";
    }
    EXPECT_LT(Dot3(guest.mBarrels[0], before.mBarrels[0]), 0.95f) << "the turret has turned";
    // A checkpoint in the middle of the fight.
    party[0].Do([](GameDriver &) { EXPECT_TRUE(SaveCheckpoint()); });
    party.Wait(1);
    party[0].Do([](GameDriver &) { RequestLevelRestart(true); });
    party.Wait(0.5f);
    const auto isPlaying = [](GameDriver &) { return GetLevelState() == LevelState::Play; };
    ASSERT_TRUE(party.WaitUntil([&] { return party[0].Ask(isPlaying) && party[1].Ask(isPlaying); }));
    party.Wait(1);
    const War again = party[1].Ask(SeeWar);
    for (u32 i = 0; i < 2; ++i)
    {
        EXPECT_GT(Dot3(party[0].Ask(SeeWar).mBarrels[i], again.mBarrels[i]), 0.98f) << i;
        EXPECT_GT(Dot3(guest.mBarrels[i], again.mBarrels[i]), 0.95f) << i;
    }
    EXPECT_EQ(again.mDoubts[0][1], 0) << "it still knows of him";
    party[0].Do(
        [](GameDriver &)
        {
            DamageEvent blast = MakeDamageEvent(kBlastDamage, kTank, 200);
            blast.mDirection = -FindVehicle(kTank)->GetOrientation().GetRight();
            SendDamageEvent(blast);
            FindVehicle(kCar)->TakeDamage(MakeDamageEvent(HashName("Test"), kCar, 1e6f), true, true);
        });
    party.Wait(1);
    const War after = party[1].Ask(SeeWar);
    EXPECT_TRUE(after.mIsTrackTorn);
    EXPECT_TRUE(after.mIsWreck);
    EXPECT_FALSE(after.mIsHatchOpen);
}

TEST(VehiclesTogether, GuestsSeeRidersSitDieAndGetOff)
{
    const TestFolder folder;
    GameDriver::LinkDataWithoutLevels();
    Party party(2, kUsualLine, {.mDataFolder = folder.GetPath(), .mDrawsWorld = false});
    party[0].Do(
        [](GameDriver &game)
        {
            ASSERT_TRUE(game.ReachFrontEnd());
            WriteTestRoad("Envs/Road.pc",
                          [](Stream &file)
                          {
                              EntityId riders[Vehicle::kSeats];
                              for (u32 seat = 0; seat < Vehicle::kSeats; ++seat)
                              {
                                  Actor rider(riders[seat] = kFirstRider + seat);
                                  rider.mBlueprintName = CharacterName::kSoldier;
                                  WriteOnRoad(file, rider, 4 + static_cast<f32>(seat), -5);
                              }
                              Truck lorry(kLorry);
                              lorry.mBlueprintName = HashName("Lorry");
                              lorry.SetPassengers(riders);
                              WriteOnRoad(file, lorry, 12);
                              Actor commander(kCommander);
                              commander.mBlueprintName = HashName("Marksman");
                              WriteOnRoad(file, commander, 300, 6);
                              Tank tank(kTank);
                              tank.mBlueprintName = HashName("Tank");
                              tank.SetCommander(kCommander);
                              WriteOnRoad(file, tank, 300);
                              ArmouredCar car(kCar);
                              car.mBlueprintName = HashName("ArmouredCar");
                              WriteOnRoad(file, car, 320);
                              Actor driver(kDriver);
                              driver.mBlueprintName = CharacterName::kSoldier;
                              WriteOnRoad(file, driver, 150, 6);
                              PassengerCar staffCar(kStaffCar);
                              staffCar.mBlueprintName = HashName("StaffCar");
                              staffCar.SetPassengers({&kDriver, 1});
                              WriteOnRoad(file, staffCar, 150);
                          });
        });
    ASSERT_TRUE(party.Begin("Road"));
    ASSERT_TRUE(party.WaitUntil([&] { return party[0].Ask(See).mSitting == Vehicle::kSeats; }));
    party.Wait(1);
    ASSERT_EQ(party[1].Ask(See).mSitting, Vehicle::kSeats);
    // Both players ride on its bed, too.
    party[0].Do(
        [](GameDriver &)
        {
            for (const Actor *actor : GetActors())
            {
                if (actor->GetPlayerId() != kNoEntity)
                {
                    const Vehicle &lorry = *FindVehicle(kLorry);
                    const f32 along = actor->GetPlayerId() == kGuestsPlayer ? -1.9f : -0.9f;
                    gLogicHooks.mPlaceObject(
                        actor->GetId(), lorry.GetPosition() + ToWorld(lorry.GetOrientation(), {0, -1.25f, along}), {});
                }
            }
        });
    party.Wait(1);
    const Vector3 stand = party[1].Ask(See).mGuest, hostsStand = party[0].Ask(See).mHost;
    EXPECT_NEAR(stand.y, -1.14f, 0.06f);
    party[0].Do([](GameDriver &)
                { SendEntityMessage(*FindVehicle(kLorry), CreateEntityMessage(MessageId::StartDriving)); });
    f32 farthest = 0, behind = 0;
    for (u32 i = 0; i < 20; ++i)
    {
        party.Wait(0.25f);
        const Ride host = party[0].Ask(See), guest = party[1].Ask(See);
        farthest = std::max(farthest, guest.mFarthest);
        behind = std::max(behind, Length3(host.mLorry - guest.mLorry));
        EXPECT_EQ(guest.mSitting, Vehicle::kSeats);
        EXPECT_LT(Length3(guest.mGuest - stand), 0.5f) << "as he sees it";
        EXPECT_LT(Length3(host.mGuest - stand), 0.4f) << "as the host sees him";
        EXPECT_LT(Length3(host.mHost - hostsStand), 0.4f);
        EXPECT_LT(Length3(guest.mHost - hostsStand), 0.4f) << "as the guest sees the host's player";
        EXPECT_EQ(host.mGuestHurt, 0);
    }
    EXPECT_LT(farthest, 0.01f) << "off their seats";
    EXPECT_LT(behind, 2) << "the lorry";
    party[0].Do(
        [](GameDriver &)
        {
            SendDamageEvent(MakeDamageEvent(kUnbandedDamage, kFirstRider + 4, 1000));
            SendDamageEvent(MakeDamageEvent(kUnbandedDamage, kDriver, 1000));
            SendEntityMessage(*FindVehicle(kLorry), CreateEntityMessage(MessageId::BrakeVehicle, FlagPayload{1}));
            FindVehicle(kLorry)->EjectOccupants(Vehicle::kAllSeats);
        });
    party.Wait(16);
    const Ride host = party[0].Ask(See), guest = party[1].Ask(See);
    EXPECT_EQ(guest.mSitting, 0u);
    EXPECT_EQ(guest.mLiving, Vehicle::kSeats - 1);
    for (u32 seat = 0; seat < Vehicle::kSeats; ++seat)
    {
        EXPECT_LT(Length3(host.mRiders[seat] - guest.mRiders[seat]), 0.3f) << seat;
    }
    for (u32 i = 0; i < 2; ++i)
    {
        const auto getWay = [](GameDriver &)
        { return Length3(FindActorClient(kDriver)->GetPosition() - FindPlacedObject(kStaffCar)->GetPosition()); };
        EXPECT_GT(party[i].Ask(getWay), 1) << "he has fallen out of his car";
    }
    SeeTheDeadFight(party);
    party[0].Do([](GameDriver &) { EXPECT_TRUE(SaveCheckpoint()); });
    party[0].Do([](GameDriver &) { RequestLevelRestart(true); });
    party.Wait(0.5f);
    const auto isPlaying = [](GameDriver &) { return GetLevelState() == LevelState::Play; };
    ASSERT_TRUE(party.WaitUntil([&] { return party[0].Ask(isPlaying) && party[1].Ask(isPlaying); }));
    party.Wait(2);
    for (u32 i = 0; i < 2; ++i)
    {
        const auto sits = [](GameDriver &) { return !FindActorClient(kFirstRider + 4)->IsRagdoll(); };
        EXPECT_TRUE(party[i].Ask(sits)) << "the dead keep their seats after a restart, too";
    }
    for (u32 i = 0; i < 2; ++i)
    {
        EXPECT_EQ(party[i].TakeOutput(), "") << i;
    }
}
}
