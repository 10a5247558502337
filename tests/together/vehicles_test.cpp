// A lorry and its riders as a guest sees them.

#include "game/objects/vehicles/truck.h"

#include "core/text/name_hash.h"
#include "data/characters/character_names.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/damage_event.h"
#include "game/characters/reference_points.h"
#include "game/moves/framework/move_manager.h"
#include "tests/program/test_road.h"
#include "tests/together/friends.h"

namespace Kovra
{
static constexpr EntityId kLorry = 2500, kFirstRider = 2510;

namespace
{
struct Ride
{
    Vector3 mLorry;
    Vector3 mRiders[Vehicle::kSeats];
    f32 mFarthest = 0; // of a rider from his seat
    u32 mSitting = 0, mLiving = 0;
};
}

static Ride See(GameDriver &)
{
    Ride ride;
    const PlacedClientObject *lorry = FindPlacedObject(kLorry);
    ride.mLorry = lorry ? lorry->GetPosition() : Vector3();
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
                          });
        });
    ASSERT_TRUE(party.Begin("Road"));
    ASSERT_TRUE(party.WaitUntil([&] { return party[0].Ask(See).mSitting == Vehicle::kSeats; }));
    party.Wait(1);
    ASSERT_EQ(party[1].Ask(See).mSitting, Vehicle::kSeats);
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
    }
    EXPECT_LT(farthest, 0.01f) << "off their seats";
    EXPECT_LT(behind, 2) << "the lorry";
    party[0].Do(
        [](GameDriver &)
        {
            SendDamageEvent(MakeDamageEvent(kUnbandedDamage, kFirstRider + 4, 1000));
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
        EXPECT_EQ(party[i].TakeOutput(), "") << i;
    }
}
}
