#pragma once

// For tests on the test road.

#include "game/objects/vehicles/vehicle_client.h"
#include "tests/program/look.h"
#include "tests/program/player.h"
#include "tests/program/test_road.h"

namespace Kovra
{
/// Derive from it, and call StartRoad first.
class RoadGame : public testing::Test
{
protected:
    /// Starts the game on the road. write: adds entities.
    void StartRoad(const std::function<void(Stream &file)> &write)
    {
        GameDriver::LinkDataWithoutLevels();
        GameOptions options = kWithPictures;
        options.mDataFolder = mFolder.GetPath();
        mGame = std::make_unique<Player>(options);
        ASSERT_TRUE(mGame->ReachFrontEnd());
        WriteTestRoad("Envs/Road.pc", write);
        ASSERT_TRUE(mGame->StartLevel("Road"));
    }

    static void Tell(EntityId vehicle, MessageId id)
    {
        SendEntityMessage(*FindVehicle(vehicle), CreateEntityMessage(id));
    }
    /// Returns how far along the road a vehicle is, in metres.
    static f32 GetWay(EntityId vehicle)
    {
        f32 aside = 0;
        return TestRoad::FindAlong(FindVehicle(vehicle)->GetPosition(), aside);
    }
    /// Takes a picture. from, at: in the vehicle's own space.
    void Look(const char *name, EntityId vehicle, const Vector3 &from, const Vector3 &at = {0, -1.1f, 0})
    {
        const PlacedClientObject *object = FindPlacedObject(vehicle);
        const Matrix3 heading = MatrixFromDirection(object->GetOrientation().GetForward());
        LookFrom(
            *mGame, object->GetPosition() + ToWorld(heading, from), object->GetPosition() + ToWorld(heading, at), name);
    }

    const TestFolder mFolder;
    std::unique_ptr<Player> mGame;
};
}
