/*
 * Writes a column of lorries, each of them a Lift on its own path along the road, with two pairs
 * of lamps that are switched off at first. WriteColumn creates the entities; AddArrival and
 * AddNearLamps only add links, which find their targets by the same id arithmetic. AddArrival
 * starts the lorries with their far lamps, and AddNearLamps later exchanges these for the near
 * ones. FindPlaceOnWay gives both the paths and the final stands, so a stand agrees with where its
 * path ends.
 */
#include "data/fort/relief.h"

#include "core/text/name_hash.h"
#include "data/fort/fort_plan.h"
#include "data/fort/land.h"
#include "data/level/glows.h"
#include "data/level/level_sounds.h"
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
constexpr EntityId kFirstTruckId = 2750; // each followed by its path, the path's two ends, and its lamps
// Offsets from a lorry's id: path 1, ends 2 and 3, far lamps 4 and 5, near lamps 6 and 7. Three
// lorries fill 2750 to 2773; a fourth would need ids up to 2781 and run into the heralds of the
// assault, which begin at 2780.
constexpr EntityId kFarLamps = 4, kNearLamps = 6, kIdsOfTruck = 8;

constexpr char kTruck[] = "lorry";
constexpr Vector3 kHeadlight = At(0.68f, 2.5f, 1.24f); // the right one, in front of its glass
constexpr f32 kStart = -104, kEnd = -51; // of the first lorry, metres north; farther down would be out of the world
constexpr f32 kDistance = 9;             // between two lorries
constexpr u32 kPlaces = 12;              // on each path
constexpr f32 kDrive = 11;               // seconds
}

static void WriteLamp(Stream &file, EntityId id, const LightDefinition &lamp)
{
    DynamicLight entity(id);
    entity.SetDefinition(lamp);
    entity.SetEntityEnabled(false);
    WriteEntityChunk(entity, 0, file);
}

static void WriteHeadlights(Stream &file, EntityId truck)
{
    for (u32 side = 0; side < 2; ++side)
    {
        LightDefinition lamp;
        lamp.mColour = {1, 0.86f, 0.6f};
        lamp.mTarget = truck;
        lamp.mTargetOffset = {side == 0 ? -kHeadlight.x : kHeadlight.x, kHeadlight.y, kHeadlight.z};
        lamp.mIntensity = 2.5f;
        lamp.mShape.mRadius = 16;
        AddCorona(lamp, 4.5f);
        lamp.mFlags |= LightDefinition::FarCorona; // the road is far away from the tower
        WriteLamp(file, truck + kFarLamps + side, lamp);

        // Goes on with the same definition, so the near lamp keeps the colour, target, offset and
        // FarCorona flag of the far one.
        lamp.mIntensity = 0.6f;
        lamp.mShape.mRadius = 12;
        lamp.mShape.mInnerLimit = kPi * 40 / 180;
        lamp.mShape.mOuterLimit = kPi * 90 / 180;
        lamp.mFlags |= LightDefinition::LimitCone;
        AddCorona(lamp, 0.6f);
        WriteLamp(file, truck + kNearLamps + side, lamp);
    }
}

static Vector3 FindPlaceOnWay(u32 number, u32 place)
{
    // Divides by kPlaces - 1 so that the last place falls exactly on kEnd. The first lorry goes
    // from -104 to -51, the third, 18 metres behind, from -122 to -69.
    const f32 way = kStart + (kEnd - kStart) * static_cast<f32>(place) / (kPlaces - 1);
    return FindRoad(way - kDistance * static_cast<f32>(number));
}

LorryStand FindLorryStand(u32 number)
{
    const Vector3 place = FindPlaceOnWay(number, kPlaces - 1);
    // Looks along the last step of the path, because the road may bend before it.
    return {place, Normalised(place - FindPlaceOnWay(number, kPlaces - 2))};
}

void WriteColumn(Stream &file)
{
    WriteSwitchedSound(file, kHornId, kHornPhonon);
    for (u32 number = 0; number < kColumnLorries; ++number)
    {
        const EntityId id = kFirstTruckId + number * kIdsOfTruck;
        std::vector<Vector3> road;
        for (u32 i = 0; i < kPlaces; ++i)
        {
            road.push_back(FindPlaceOnWay(number, i));
        }
        // The ride gets a view into road, so the vector must outlive this call.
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
        WriteHeadlights(file, id);
    }
}

void AddArrival(EventLinkSet &links)
{
    constexpr f32 kBetween = 0.7f; // seconds
    links.AddLink(MessageId::Trigger, kHornId);
    links.AddLink(MessageId::PlayLine, ToAllMachines, KeyValuePayload{HashName("Headlights")});
    for (u32 number = 0; number < kColumnLorries; ++number)
    {
        const EntityId id = kFirstTruckId + number * kIdsOfTruck;
        // Lorries set out after 0, 0.7 and 1.4 seconds, each with its lamps at the same moment.
        const f32 delay = kBetween * static_cast<f32>(number);
        links.AddLink(MessageId::StartLift, id, delay);
        links.AddLink(MessageId::Activate, id + kFarLamps, delay);
        links.AddLink(MessageId::Activate, id + kFarLamps + 1, delay);
    }
}

void AddNearLamps(EventLinkSet &links)
{
    for (u32 lamp = 0; lamp < 2 * kColumnLorries; ++lamp)
    {
        // Runs over both sides of all lorries in one loop: lamp 5 is side 1 of the third lorry, so
        // 2767 here, with its far lamp at 2771 and its near one at 2773.
        const EntityId id = kFirstTruckId + lamp / 2 * kIdsOfTruck + lamp % 2;
        links.AddLink(MessageId::Deactivate, id + kFarLamps);
        links.AddLink(MessageId::Activate, id + kNearLamps);
    }
}
}
