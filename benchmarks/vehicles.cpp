// Eight lorries in a column, with eight people on each who see, think and look around. Measures what they add to a
// frame of the empty road, on all threads, with nothing drawn.

#include "bench.h"
#include "data/characters/character_names.h"
#include "game/characters/actor.h"
#include "game/objects/vehicles/truck.h"
#include "tests/program/player.h"
#include "tests/program/test_road.h"

#include <ctime>

namespace Kovra
{
// The lorries' ids have to stay below the passengers': there is room for 100 lorries.
static constexpr EntityId kFirstLorry = 2500, kFirstPassenger = 2600;

static void WriteLorries(Stream &file, u32 count)
{
    constexpr f32 kGap = 14; // metres
    for (u32 i = 0; i < count; ++i)
    {
        const f32 along = 10 + kGap * static_cast<f32>(i);
        EntityId riders[Vehicle::kSeats];
        for (u32 seat = 0; seat < Vehicle::kSeats; ++seat)
        {
            // Gives each rider an id of its own and notes it for the lorry's list. With eight
            // seats, seat 3 of lorry 2 gets 2600 + 16 + 3 = 2619.
            Actor rider(riders[seat] = kFirstPassenger + Vehicle::kSeats * i + seat);
            rider.mBlueprintName = CharacterName::kSoldier;
            WriteOnRoad(file, rider, along + static_cast<f32>(seat), -5);
        }
        Truck lorry(kFirstLorry + i);
        lorry.mBlueprintName = HashName("Lorry");
        lorry.SetPassengers({riders, Vehicle::kSeats});
        WriteOnRoad(file, lorry, along);
    }
}

/// Returns the seconds that a frame takes while they drive.
static f64 MeasureRoad(u32 lorries)
{
    constexpr u32 kFrames = 600;
    const TestFolder folder;
    GameDriver::LinkDataWithoutLevels();
    Player game({.mWidth = 160, .mHeight = 90, .mDataFolder = folder.GetPath(), .mDrawsWorld = false});
    if (!game.ReachFrontEnd())
    {
        __builtin_trap();
    }
    WriteTestRoad("Envs/Road.pc", [lorries](Stream &file) { WriteLorries(file, lorries); });
    const auto areFull = []
    {
        // Stays true when there are no vehicles, so the wait ends on the empty road too.
        bool areAll = true;
        for (const Vehicle *lorry : GetVehicles())
        {
            areAll &= lorry->CountOccupants() == Vehicle::kSeats;
        }
        return areAll;
    };
    if (!game.StartLevel("Road") || !game.WaitUntil(areFull))
    {
        __builtin_trap();
    }
    for (u32 i = 0; i < lorries; ++i)
    {
        SendEntityMessage(*FindVehicle(kFirstLorry + i), CreateEntityMessage(MessageId::StartDriving));
    }
    // Lets the lorries get going before the clock starts.
    game.Wait(3, GameDriver::kFrameTime);
    // std::clock counts the processor time of the whole process: work on all threads adds up, and
    // time spent asleep between frames doesn't count.
    const std::clock_t start = std::clock();
    for (u32 frame = 0; frame < kFrames; ++frame)
    {
        game.Frame();
    }
    return f64(std::clock() - start) / CLOCKS_PER_SEC / kFrames;
}

void Bench_vehicles()
{
    constexpr u32 kLorries = 8;
    const f64 empty = MeasureRoad(0);
    const f64 full = MeasureRoad(kLorries);
    // Both roads run the same number of frames, so the difference leaves what the lorries and
    // their riders add.
    ReportBenchmark("vehicles: 8 lorries with 64 riders, a frame", full - empty, 0, 3e-3);
}
}
