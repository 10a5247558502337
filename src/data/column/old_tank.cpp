#include "data/column/old_tank.h"

#include "ai/guidance/guidance_entities.h"
#include "ai/perception/vehicle_sight.h"
#include "core/text/name_hash.h"
#include "data/column/convoy.h"
#include "data/column/valley.h"
#include "data/data_set.h"
#include "data/level/link_sets.h"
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
constexpr f32 kWay[] = {1168, 1060, 1012, 936, kTanksEnd}; // metres north
constexpr f32 kAside = -2.2f;                              // so that the wreck leaves room for the lorries
constexpr f32 kSpeed = 1.25f;                              // metres a second
constexpr f32 kHurry = 4.5f;                               // metres a second, while the mist hides it
constexpr f32 kSight = 20;                                 // metres
constexpr f32 kReaction = 2.5f;                            // seconds until it recognises an enemy
constexpr f32 kTurretRate = 13;                            // degrees a second; too slow for players who run past
constexpr f32 kBurnsOutAfter = 4;                          // seconds
}

/// Weaker than tanks that still have a crew: it is destroyed by one satchel, three grenades, or a shot through the
/// driver's hatch.
void AddOldTank(DataSet &data)
{
    using Data = BlueprintAttributeData;
    const Data attributes[] = {Data::Float(VehicleAttribute::kMaximumHealth, 780),
                               Data::Float(GunAttribute::kTurnRates[0], kTurretRate),
                               Data::Float(TankAttribute::kBurnsOutAfter, kBurnsOutAfter),
                               Data::Hash(VehicleSightAttribute::kEyes, HashName(kEyes)),
                               // No machine gun: players hit by a shell have time to hide before the next one.
                               Data::Hash(GunAttribute::kLightWeapon, 0),
                               // It keeps rolling while it fires, so that a satchel can be laid in its path.
                               Data::Bool(VehicleAttribute::kStopsToFight, false)};
    data.AddBlueprint(kVehicleCategory, {HashName(kName), HashName("Tank"), attributes});

    // In the mist it notices people in the woods only at close range.
    const Data sight[] = {Data::Float(VehicleSightAttribute::kPlaces[2].mRange, kSight),
                          Data::Float(VehicleSightAttribute::kReactionTime, kReaction)};
    data.AddBlueprint("AI", {HashName(kEyes), HashName("Tank.Eyes"), sight});
}

Vector3 FindTanksPlace(f32 north)
{
    return FindPlaceByRoad(north, kAside);
}

static void AddTanksSpeed(EventLinkSet &links, f32 speed)
{
    links.AddLink(MessageId::SetVehicleSpeed, kOldTankId, VehicleSpeedPayload{.mMostSpeed = speed});
}

/// From its last post, it shoots at the lorries one after the other, then again at those that it has missed.
static EventLinkRef LinkToLorries(Stream &file, LinkSets &links)
{
    constexpr f32 kForEach = 20; // seconds
    constexpr u32 kRounds = 3;
    EventLinkSet comes;
    SwitchDanger(comes, true);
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

void WriteOldTank(Stream &file, LinkSets &links, EventLinkSet (&&comes)[kTankPosts], EventLinkSet &&isStopped)
{
    constexpr u32 kNodes = std::size(kWay);
    static_assert(kNodes == kTankPosts + 2);
    EventLinkRef news[kNodes];
    AddTanksSpeed(comes[0], kSpeed);
    for (u32 post = 0; post < kTankPosts; ++post)
    {
        news[post + 1] = links.Add(kReachedEvent, std::move(comes[post]));
    }
    news[kNodes - 1] = LinkToLorries(file, links);
    for (u32 node = 0; node < kNodes; ++node)
    {
        GuidanceNode post(kFirstNodeId + node);
        post.mPosition = FindTanksPlace(kWay[node]);
        post.SetRotation(QuaternionFromMatrix3(MatrixFromDirection(-GetRoadHeading(kWay[node]))));
        const EntityId wayOn = kFirstWayId + node;
        post.SetNodeLinks({&wayOn, node + 1 < kNodes ? 1u : 0u});
        if (post.SetEventLinks({&news[node], node > 0 ? 1u : 0u}))
        {
            WriteEntityChunk(post, 0, file);
        }
        std::vector<Vector3> places;
        for (f32 north = kWay[node]; node + 1 < kNodes && north >= kWay[node + 1]; north -= 4)
        {
            places.push_back(FindTanksPlace(north));
        }
        GuidanceSpline way(wayOn);
        if (!places.empty() && way.Connect(post.GetId(), post.GetId() + 1, places))
        {
            WriteEntityChunk(way, 0, file);
        }
    }
    Tank tank(kOldTankId);
    tank.mBlueprintName = HashName(kName);
    tank.SetTransform(FindTanksPlace(kWay[0]) + kWorldUp * 0.1f, MatrixFromDirection(-GetRoadHeading(kWay[0])), false);
    EventLinkSet warning;
    warning.AddLink(MessageId::PlayLine, ToAllMachines, KeyValuePayload{HashName("Column.Turret")});
    const EventLinkRef events[] = {links.Add(EventFirstThreshold, std::move(isStopped)),
                                   links.Add(kVehicleSpotsEnemy, std::move(warning))};
    if (tank.SetEventLinks(events))
    {
        WriteEntityChunk(tank, 0, file);
    }
}

void AddStartOfTank(EventLinkSet &links, f32 delay)
{
    AddTanksSpeed(links, kSpeed);
    links.AddLink(MessageId::StartDriving, kOldTankId, delay + 0.1f);
}

void AddHurryOfTank(EventLinkSet &links)
{
    AddTanksSpeed(links, kHurry);
}
}
