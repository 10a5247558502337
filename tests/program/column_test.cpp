// Several vehicles on the test road, one behind the other, with people on all of them.

#include "core/text/name_hash.h"
#include "data/characters/character_names.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/damage_event.h"
#include "game/characters/players.h"
#include "game/objects/vehicles/passenger_car.h"
#include "game/objects/vehicles/truck.h"
#include "game/objects/vehicles/vehicle_client.h"
#include "tests/program/road_game.h"

#include <algorithm>
#include <cmath>
#include <ctime>

namespace Kovra
{
static constexpr EntityId kFirst = 2500, kFirstRider = 2600, kDrudge = 2590;
static constexpr f32 kGap = 14, kFrame = 1.0f / 20; // metres from one to the next, seconds

namespace
{
class Column : public RoadGame
{
protected:
    /// The first one is a car. drudge: metres along the road where one of the dead stands.
    void Start(u32 vehicles, f32 drudge)
    {
        mCount = vehicles;
        ASSERT_NO_FATAL_FAILURE(StartRoad(
            [&](Stream &file)
            {
                if (drudge > 0)
                {
                    Actor enemy(kDrudge);
                    enemy.mBlueprintName = HashName("Drudge");
                    WriteOnRoad(file, enemy, drudge);
                }
                for (u32 i = 0; i < vehicles; ++i)
                {
                    WriteVehicle(file, i);
                }
            }));
        ASSERT_TRUE(mGame->WaitUntil([&] { return CountRiders() == GetSeats(vehicles); }, kFrame));
    }

    static u32 GetSeats(u32 vehicles) { return vehicles == 0 ? 0 : 4 + 8 * (vehicles - 1); }

    static void WriteVehicle(Stream &file, u32 number)
    {
        const f32 along = 10 + kGap * static_cast<f32>(7 - number);
        EntityId riders[8];
        const u32 count = number == 0 ? 4 : 8;
        for (u32 seat = 0; seat < count; ++seat)
        {
            Actor rider(riders[seat] = kFirstRider + 8 * number + seat);
            rider.mBlueprintName = CharacterName::kSoldier;
            WriteOnRoad(file, rider, along + static_cast<f32>(seat), -5);
        }
        if (number == 0)
        {
            PassengerCar car(kFirst);
            car.mBlueprintName = HashName("StaffCar");
            car.SetPassengers({riders, count});
            WriteOnRoad(file, car, along);
            return;
        }
        Truck lorry(kFirst + number);
        lorry.mBlueprintName = HashName("Lorry");
        lorry.SetPassengers({riders, count});
        WriteOnRoad(file, lorry, along);
    }

    u32 CountRiders() const
    {
        u32 count = 0;
        for (u32 i = 0; i < mCount; ++i)
        {
            count += FindVehicle(kFirst + i)->CountOccupants();
        }
        return count;
    }
    void TellAll(MessageId id) const
    {
        for (u32 i = 0; i < mCount; ++i)
        {
            Tell(kFirst + i, id);
        }
    }
    static f32 GetWay(u32 number) { return RoadGame::GetWay(kFirst + number); }
    void Look(const char *name, const Vector3 &from, const Vector3 &at = {0, -0.9f, 0})
    {
        RoadGame::Look(name, kFirst, from, at);
    }

    u32 mCount = 0;
};
}

TEST_F(Column, KeepsItsGapsAndRunsOverTheDead)
{
    constexpr f32 kPlace = 150; // of who is run over
    Start(3, kPlace);
    if (HasFatalFailure())
    {
        return;
    }
    const Vector3 before = FindActor(kDrudge)->GetPosition();
    TellAll(MessageId::StartDriving);
    f32 closest = 1e9f;
    for (f32 time = 0; time < 40 && GetWay(0) < 200; time += kFrame)
    {
        mGame->Frame(kFrame);
        closest = std::min({closest, GetWay(0) - GetWay(1), GetWay(1) - GetWay(2)});
    }
    EXPECT_GE(GetWay(0), 200);
    EXPECT_GE(GetWay(2), 130) << "the others come, too";
    EXPECT_GT(closest, 6.5f) << "metres between their middles";
    EXPECT_EQ(CountRiders(), GetSeats(3));
    const Actor *drudge = FindActor(kDrudge);
    EXPECT_TRUE(!drudge || drudge->GetHealth() <= 0 || Length3(drudge->GetPosition() - before) > 1);

    // The people in the car get out, each by his own door.
    SendEntityMessage(*FindVehicle(kFirst), CreateEntityMessage(MessageId::BrakeVehicle, FlagPayload{1}));
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kFirst)->mSpeed == 0; }, kFrame));
    SendEntityMessage(*FindVehicle(kFirst), CreateEntityMessage(MessageId::EjectOccupants, WordPayload{1}));
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kFirst)->CountOccupants() == 0; }, kFrame));
    mGame->Wait(4, kFrame);
    for (u32 seat = 0; seat < 4; ++seat)
    {
        const Vector3 way = FindActor(kFirstRider + seat)->GetPosition() - FindVehicle(kFirst)->GetPosition();
        EXPECT_GT(std::fabs(Dot3(way, FindVehicle(kFirst)->GetOrientation().GetRight())), 0.9f) << seat;
    }
    EXPECT_EQ(mGame->TakeOutput(), "");
}

/// Those in the back die in their seats, and drive on with it.
TEST_F(Column, WhoIsShotInTheFrontOfACarFallsOut)
{
    Start(1, 0);
    const auto getWay = [](u32 seat)
    { return FindActorClient(kFirstRider + seat)->GetPosition() - FindPlacedObject(kFirst)->GetPosition(); };
    TellAll(MessageId::StartDriving);
    ASSERT_TRUE(mGame->WaitUntil([] { return GetWay(0) > 120; }, kFrame));
    for (const u32 seat : {1u, 2u})
    {
        SendDamageEvent(MakeDamageEvent(HashName("Bullet"), kFirstRider + seat, 1000));
    }
    mGame->Wait(4, kFrame);
    EXPECT_GT(Length3(getWay(1)), 15);
    EXPECT_LT(Length3(getWay(2)), 1.5f);
    SendEntityMessage(*FindVehicle(kFirst), CreateEntityMessage(MessageId::BrakeVehicle, FlagPayload{1}));
    mGame->Wait(5, kFrame);
    FindVehicle(kFirst)->Kill();
    mGame->Wait(3, kFrame);
    EXPECT_FALSE(FindActorClient(kFirstRider)->IsRagdoll()) << "in a wreck all stay";
    EXPECT_EQ(mGame->TakeOutput(), "");
}

/// The cost on all threads. Prints milliseconds a frame, at 60 frames a second.
TEST_F(Column, DISABLED_Costs)
{
    const char *vehicles = std::getenv("VEHICLES");
    Start(vehicles ? static_cast<u32>(std::atoi(vehicles)) : 8, 0);
    TellAll(MessageId::StartDriving);
    mGame->Wait(3, 1.0f / 60);
    constexpr u32 kFrames = 600;
    const std::clock_t start = std::clock();
    for (u32 frame = 0; frame < kFrames; ++frame)
    {
        mGame->Frame(1.0f / 60);
    }
    for (u32 i = 0; i < mCount; ++i)
    {
        std::printf("%.0f m, ", static_cast<f64>(GetWay(i)));
    }
    std::printf(
        "%u vehicles: %.2f ms\n", mCount, 1e3 * static_cast<f64>(std::clock() - start) / CLOCKS_PER_SEC / kFrames);
}

/// Pictures to look at: build/pictures/staff_car_*.png.
TEST_F(Column, DISABLED_Looks)
{
    Start(3, 0);
    Look("staff_car_front", {2.4f, -1.6f, 4});
    Look("staff_car_side", {-4.2f, -1.5f, 0.2f});
    Look("staff_car_back", {2.6f, -2, -3.8f});
    TellAll(MessageId::StartDriving);
    ASSERT_TRUE(mGame->WaitUntil([] { return GetWay(0) > 190; }, 1.0f / 60));
    Look("column", {5, -2.4f, 7}, {0, -1, -6});
    SendEntityMessage(*FindVehicle(kFirst), CreateEntityMessage(MessageId::BrakeVehicle, FlagPayload{1}));
    ASSERT_TRUE(mGame->WaitUntil([] { return FindVehicle(kFirst)->mSpeed == 0; }, 1.0f / 60));
    SendEntityMessage(*FindVehicle(kFirst), CreateEntityMessage(MessageId::EjectOccupants, WordPayload{1}));
    mGame->Wait(1.2f, 1.0f / 60);
    Look("staff_car_doors", {3.4f, -2.6f, 3.2f});
}
}
