#include "data/column/old_tank.h"

#include "ai/guidance/guidance_entities.h"
#include "ai/perception/vehicle_sight.h"
#include "core/text/name_hash.h"
#include "data/column/convoy.h"
#include "data/column/valley.h"
#include "data/data_set.h"
#include "data/level/link_sets.h"
#include "data/name_for_hash.h"
#include "entity/core/entity_record.h"
#include "entity/messages/entity_message.h"
#include "game/objects/markup_nodes.h"
#include "game/objects/vehicles/tank.h"
#include "game/objects/vehicles/vehicle_attributes.h"

#include <iterator>
#include <vector>

namespace Kovra
{
namespace
{
constexpr EntityId kFirstNodeId = 2381, kFirstWayId = 2386, kFirstTargetId = 2390;
constexpr char kName[] = "OldTank", kEyes[] = "OldTank.Eyes";
constexpr f32 kWay[] = {1168, kTanksEnd}; // metres north
constexpr f32 kAside = -2.2f;             // its wreck leaves room for the lorries
constexpr f32 kSpeed = 1.25f;             // metres a second
constexpr f32 kSight = 26;                // metres
}

/// Weaker than those that still have a crew: a satchel is enough, or three grenades.
void AddOldTank(DataSet &data)
{
    BlueprintAttributeData health = BlueprintAttributeData::Float("", 780);
    health.mName = VehicleAttribute::kMaximumHealth;
    BlueprintAttributeData eyes = BlueprintAttributeData::Hash("", HashName(kEyes));
    eyes.mName = VehicleSightAttribute::kEyes;
    // It rolls on while it fires: so a satchel can be laid in its way.
    BlueprintAttributeData stops = BlueprintAttributeData::Bool("", false);
    stops.mName = VehicleAttribute::kStopsToFight;
    const BlueprintAttributeData attributes[] = {health, eyes, stops};
    data.AddBlueprint(NameForHash("", kVehicleCategory).mText, {HashName(kName), HashName("Tank"), attributes});

    // In the mist it doesn't see who comes through the woods until he is near.
    BlueprintAttributeData range = BlueprintAttributeData::Float("", kSight);
    range.mName = VehicleSightAttribute::kPlaces[2].mRange;
    data.AddBlueprint("AI", {HashName(kEyes), HashName("Tank.Eyes"), {&range, 1}});
}

/// One after the other, from where it stands at last, and again those that it has missed.
static EventLinkRef LinkToLorries(Stream &file, LinkSets &links)
{
    constexpr f32 kForEach = 20; // seconds
    constexpr u32 kRounds = 3;
    EventLinkSet comes;
    for (u32 lorry = 0; lorry < kConvoyLorries; ++lorry)
    {
        ShootAtTarget target(kFirstTargetId + lorry);
        target.mPosition = FindConvoyPlace(ConvoyBay::Quarry, lorry) + kWorldUp * 1.2f;
        WriteEntityChunk(target, 0, file);
        for (u32 round = 0; round < kRounds; ++round)
        {
            comes.AddLink(MessageId::SetShootAt,
                          kOldTankId,
                          EntityFlagPayload{.mEntity = target.GetId(), .mFlag = true},
                          kForEach * static_cast<f32>(round * kConvoyLorries + lorry));
        }
    }
    return links.Add(kReachedEvent, std::move(comes));
}

void WriteOldTank(Stream &file, LinkSets &links, EventLinkSet &&isStopped)
{
    const EventLinkRef hasCome = LinkToLorries(file, links);
    constexpr u32 kNodes = std::size(kWay);
    for (u32 node = 0; node < kNodes; ++node)
    {
        GuidanceNode post(kFirstNodeId + node);
        post.mPosition = FindPlaceByRoad(kWay[node], kAside);
        post.SetRotation(QuaternionFromMatrix3(MatrixFromDirection(-GetRoadHeading(kWay[node]))));
        const EntityId wayOn = kFirstWayId + node;
        post.SetNodeLinks({&wayOn, node + 1 < kNodes ? 1u : 0u});
        if (post.SetEventLinks({&hasCome, node + 1 < kNodes ? 0u : 1u}))
        {
            WriteEntityChunk(post, 0, file);
        }
        std::vector<Vector3> places;
        for (f32 north = kWay[node]; node + 1 < kNodes && north >= kWay[node + 1]; north -= 4)
        {
            places.push_back(FindPlaceByRoad(north, kAside));
        }
        GuidanceSpline way(wayOn);
        if (!places.empty() &&
            way.Connect(post.GetId(), post.GetId() + 1, {places.data(), static_cast<u32>(places.size())}))
        {
            WriteEntityChunk(way, 0, file);
        }
    }
    Tank tank(kOldTankId);
    tank.mBlueprintName = HashName(kName);
    tank.SetTransform(
        FindPlaceByRoad(kWay[0], kAside) + kWorldUp * 0.1f, MatrixFromDirection(-GetRoadHeading(kWay[0])), false);
    const EventLinkRef link = links.Add(EventFirstThreshold, std::move(isStopped));
    if (tank.SetEventLinks({&link, 1}))
    {
        WriteEntityChunk(tank, 0, file);
    }
}

void AddStartOfTank(EventLinkSet &links, f32 delay)
{
    links.AddLink(MessageId::SetVehicleSpeed, kOldTankId, VehicleSpeedPayload{.mMostSpeed = kSpeed}, delay);
    links.AddLink(MessageId::StartDriving, kOldTankId, delay + 0.1f);
}
}
