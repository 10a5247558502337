// What the dead drive: an armoured car and a tank on the test road, and how a player stops them.

#include "core/text/name_hash.h"
#include "data/characters/character_names.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/characters/damage_event.h"
#include "game/characters/players.h"
#include "game/characters/reference_points.h"
#include "game/objects/vehicles/armoured_car.h"
#include "game/objects/vehicles/tank.h"
#include "game/objects/vehicles/vehicle_attributes.h"
#include "game/objects/vehicles/vehicle_client.h"
#include "game/weapons/weapon_attributes.h"
#include "physics/collision/ray_cast.h"
#include "tests/program/look.h"
#include "tests/program/player.h"
#include "tests/program/test_road.h"

#include <cmath>

namespace Kovra
{
static constexpr EntityId kCar = 2500, kTank = 2501, kCommander = 2510;

namespace
{
class WarVehicles : public testing::Test
{
protected:
    void SetUp() override
    {
        GameDriver::LinkDataWithoutLevels();
        mGame = std::make_unique<Player>(
            GameOptions{.mWidth = 960, .mHeight = 540, .mDataFolder = mFolder.GetPath(), .mDrawsWorld = false});
        ASSERT_TRUE(mGame->ReachFrontEnd());
        WriteTestRoad("Envs/Road.pc",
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
                          WriteOnRoad(file, tank, 60);
                      });
        ASSERT_TRUE(mGame->StartLevel("Road"));
        ASSERT_TRUE(FindVehicle(kCar) && FindVehicle(kTank));
    }

    static Actor &GetPlayer() { return *FindActor(FindLocalCharacter()); }
    static void Tell(EntityId vehicle, MessageId id) { SendEntityMessage(*FindVehicle(vehicle), CreateEntityMessage(id)); }
    /// Metres along the road.
    static f32 GetWay(EntityId vehicle)
    {
        f32 aside = 0;
        return TestRoad::FindAlong(FindVehicle(vehicle)->GetPosition(), aside);
    }
    /// From there, in the vehicle's own space, towards its middle.
    void Look(const char *name, EntityId vehicle, const Vector3 &from, const Vector3 &at = {0, -1.1f, 0})
    {
        const PlacedClientObject *object = FindPlacedObject(vehicle);
        const Matrix3 heading = MatrixFromDirection(object->GetOrientation().GetForward());
        LookFrom(*mGame,
                 object->GetPosition() + ToWorld(heading, from),
                 object->GetPosition() + ToWorld(heading, at),
                 name);
    }

    const TestFolder mFolder;
    std::unique_ptr<Player> mGame;
};
}

/// For people: build/pictures/armoured_car_*.png and tank_*.png.
TEST_F(WarVehicles, DISABLED_Look)
{
    GetPlayer().Teleport(TestRoad::GetPlace(-25, -20) + kWorldUp * 0.1f, {});
    std::printf("%s\n", mGame->TakeOutput().c_str());
    for (i32 i = 0; i < 1; ++i)
    {
        for (const EntityId id : {kCar, kTank})
        {
            const Vector3 p = FindVehicle(id)->GetPosition(), q = FindPlacedObject(id)->GetPosition();
            std::printf("%u: %.2f %.2f %.2f, drawn %.2f %.2f %.2f, way %.1f, speed %.2f\n", id, p.x, p.y, p.z, q.x, q.y, q.z, GetWay(id), FindVehicle(id)->mSpeed);
        }
        mGame->Wait(0.25f, 1.0f / 60);
    }
    Look("armoured_car_front", kCar, {3.2f, -1.9f, 5.6f});
    Look("armoured_car_side", kCar, {-5.8f, -1.7f, 0.3f});
    Look("armoured_car_back", kCar, {-3.2f, -2.3f, -5.4f});
    Look("tank_front", kTank, {4.1f, -2, 6.4f});
    Look("tank_side", kTank, {-7, -1.8f, 0.3f});
    Look("tank_back", kTank, {3.6f, -3, -6});
    Look("tank_near", kTank, {-2.2f, -2.1f, 3.6f}, {0.2f, -1.7f, 0});
}
}
