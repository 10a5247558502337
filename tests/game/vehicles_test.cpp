#include "game/objects/vehicles/gun_vehicle.h"
#include "game/objects/vehicles/tank.h"
#include "game/objects/vehicles/truck.h"
#include "tests/game/character_fixture.h"

namespace Kovra
{
TEST(ShownAwareness, GrowsEvenlyAndIsLostAtOnce)
{
    ShownAwareness shown;
    const auto &doubt = shown.Get().mDoubts[1];
    VehicleAwareness told;
    const auto tell = [&](f32 now)
    {
        told.mDoubts[1] = now;
        shown.Take(told);
    };
    tell(0.6f);
    shown.Update(0.25f);
    EXPECT_NEAR(doubt, 0.8f, 0.001f);
    tell(0.6f); // it is told again whenever the vehicle moves
    shown.Update(0.25f);
    EXPECT_NEAR(doubt, 0.6f, 0.001f);
    shown.Update(1);
    EXPECT_EQ(doubt, 0.6f);
    tell(0.9f);
    EXPECT_EQ(doubt, 0.9f);
    tell(0);
    EXPECT_EQ(doubt, 0) << "it shoots";
    EXPECT_EQ(shown.Get().mDoubts[0], 1);
}

namespace
{
using Passengers = CharacterTest;
}

TEST_F(Passengers, ComeWithAVehicleThatWasKeptForLater)
{
    auto *truck = new Truck(kNoEntity);
    auto *tank = new Tank(kNoEntity);
    for (Vehicle *vehicle : {static_cast<Vehicle *>(truck), static_cast<Vehicle *>(tank)})
    {
        Actor &passenger = AddCharacter();
        const EntityId id = passenger.GetId();
        vehicle == tank ? tank->SetCommander(id) : truck->SetPassengers({&id, 1});
        vehicle->SetEntityEnabled(false);
        StartObject(*vehicle);
        passenger.SetEntityEnabled(false);
        Play(0.1f);
        EXPECT_FALSE(passenger.IsActive());
        vehicle->SetEntityEnabled(true);
        Play(0.1f);
        EXPECT_TRUE(passenger.IsActive());
    }
}

TEST_F(Passengers, WreckTellsEachOfItsEventsOnce)
{
    LoadNumberedLinks(3);
    auto *truck = new Truck(kNoEntity);
    truck->SetHealth(10, 10);
    truck->SetDamageable(true);
    const EventLinkRef links[] = {{EventFirstThreshold + 50, 0}, {EventFirstThreshold, 1}, {3, 2}};
    ASSERT_TRUE(truck->SetEventLinks(links));
    StartObject(*truck);
    for (const char *heard : {"0 ", "2 1 "})
    {
        SendDamageEvent(MakeDamageEvent(kBullet, truck->GetId(), 6));
        EXPECT_EQ(TakeHeard(), heard);
    }
}
}
