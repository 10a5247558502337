#include "data/fort/column.h"

#include "core/text/name_hash.h"
#include "data/fort/assault.h"
#include "data/fort/fort_plan.h"
#include "data/fort/land.h"
#include "data/level/breakables.h"
#include "data/level/glows.h"
#include "data/level/ride.h"
#include "data/level/shapes.h"
#include "data/sounds/game_sounds.h"
#include "entity/classes/effects/dynamic_light.h"
#include "entity/core/entity_record.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/event_links.h"
#include "game/objects/lift.h"

#include <vector>

namespace Kovra
{
namespace
{
constexpr EntityId kHornId = 2749;
constexpr EntityId kFirstTruckId = 2750; // each with its path, the two ends of that, and two lamps
constexpr EntityId kIdsOfTruck = 6;
constexpr u32 kTrucks = 3;

constexpr char kTruck[] = "Truck";
constexpr f32 kStart = -104, kEnd = -51; // of the first one, metres north; farther down would be out of the world
constexpr f32 kDistance = 9;             // from one to the next
constexpr f32 kDrive = 11;               // seconds
}

static void AddBox(WorldMesh &mesh, const PlanBox &box, Stuff stuff)
{
    const f32 x = (box.mWest + box.mEast) / 2, height = (box.mBottom + box.mTop) / 2;
    AddBeam(mesh,
            At(x, box.mSouth, height),
            At(x, box.mNorth, height),
            box.mEast - box.mWest,
            box.mTop - box.mBottom,
            GetSurface(stuff));
}

/// It is only seen from afar, and against its own light. It drives north.
static void WriteTruck(Stream &file)
{
    constexpr PlanBox kWheel = {0.75f, 1.05f, -0.45f, 0.45f, 0, 0.9f};
    WorldMesh truck;
    AddBox(truck, {-0.6f, 0.6f, 1.3f, 2.9f, 0.7f, 1.5f}, Stuff::Iron); // bonnet
    AddBox(truck, {-1, 1, -0.1f, 1.3f, 0.6f, 2.2f}, Stuff::Timber);    // cab
    AddBox(truck, {-1.05f, 1.05f, -3.4f, -0.2f, 0.8f, 1.4f}, Stuff::Planks);
    AddBox(truck, {-1, 1, -3.35f, -0.25f, 1.4f, 2.7f}, Stuff::Plaster); // canvas
    for (const f32 axle : {2.1f, -1.4f, -2.5f})
    {
        for (const f32 side : {-0.9f, 0.9f})
        {
            AddBox(truck,
                   {kWheel.mWest + side - 0.9f,
                    kWheel.mEast + side - 0.9f,
                    axle + kWheel.mSouth,
                    axle + kWheel.mNorth,
                    kWheel.mBottom,
                    kWheel.mTop},
                   Stuff::Iron);
        }
    }
    for (const f32 side : {-0.62f, 0.62f})
    {
        AddBox(truck, {side - 0.14f, side + 0.14f, 2.85f, 2.98f, 1, 1.28f}, Stuff::LampGlass);
    }
    WriteSolid(file, kTruck, truck);
}

static void WriteHeadlight(Stream &file, EntityId id, EntityId truck, f32 side)
{
    LightDefinition lamp;
    lamp.mColour = {1, 0.86f, 0.6f};
    lamp.mIntensity = 2.5f;
    lamp.mShape.mRadius = 16;
    lamp.mTarget = truck;
    lamp.mTargetOffset = At(side, 3.4f, 1.15f);
    AddCorona(lamp, 4.5f);
    lamp.mFlags |= LightDefinition::FarCorona; // from the tower the road is far away
    DynamicLight entity(id);
    entity.SetDefinition(lamp);
    entity.SetEntityEnabled(false);
    WriteEntityChunk(entity, 0, file);
}

void WriteColumn(Stream &file)
{
    constexpr u32 kPlaces = 12;
    WriteSwitchedSound(file, kHornId, kHornPhonon);
    WriteTruck(file);
    for (u32 number = 0; number < kTrucks; ++number)
    {
        const EntityId id = kFirstTruckId + number * kIdsOfTruck;
        std::vector<Vector3> road;
        for (u32 i = 0; i < kPlaces; ++i)
        {
            const f32 way = kStart + (kEnd - kStart) * static_cast<f32>(i) / (kPlaces - 1);
            road.push_back(FindRoad(way - kDistance * static_cast<f32>(number)));
        }
        WriteRide(file,
                  {.mPath = id + 1,
                   .mStart = id + 2,
                   .mEnd = id + 3,
                   .mPlaces = {road.data(), kPlaces},
                   .mSeconds = kDrive,
                   .mStartsGently = false,
                   .mTurns = true,
                   .mBlocksWay = false});
        Lift truck(id);
        truck.SetModelPartWord(HashName(kTruck), 0);
        truck.SetTransform(road[0], {}, false);
        truck.SetPath(id + 1);
        WriteEntityChunk(truck, 0, file);
        WriteHeadlight(file, id + 4, id, -0.62f);
        WriteHeadlight(file, id + 5, id, 0.62f);
    }
}

void AddArrival(EventLinkSet &links)
{
    constexpr f32 kBetween = 0.7f; // seconds
    links.AddLink(MessageId::Trigger, kHornId);
    links.AddLink(MessageId::PlayLine, ToAllMachines, KeyValuePayload{HashName("Headlights")});
    for (u32 number = 0; number < kTrucks; ++number)
    {
        const EntityId id = kFirstTruckId + number * kIdsOfTruck;
        const f32 delay = kBetween * static_cast<f32>(number);
        links.AddLink(MessageId::StartLift, id, delay);
        links.AddLink(MessageId::Activate, id + 4, delay);
        links.AddLink(MessageId::Activate, id + 5, delay);
    }
}
}
