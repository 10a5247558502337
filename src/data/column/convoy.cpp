#include "data/column/convoy.h"

#include "ai/guidance/guidance_entities.h"
#include "ai/perception/senses_settings.h"
#include "core/text/name_hash.h"
#include "data/characters/character_names.h"
#include "data/column/valley.h"
#include "data/data_set.h"
#include "data/level/glows.h"
#include "data/level/link_sets.h"
#include "data/name_for_hash.h"
#include "data/textures/noise.h"
#include "entity/classes/effects/dynamic_light.h"
#include "entity/core/entity_record.h"
#include "entity/messages/entity_message.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/damage_event.h"
#include "game/objects/vehicles/truck.h"
#include "game/objects/vehicles/vehicle_attributes.h"

#include <algorithm>
#include <iterator>
#include <vector>

namespace Kovra
{
namespace
{
constexpr EntityId kFirstNodeId = 2340, kFirstWayId = 2355; // by lorry, then by bay
constexpr EntityId kFirstHeadlightId = 2370;                // two for each lorry
constexpr f32 kBetweenLanes = 0.4f;                         // metres: each finds its own way again when it sets out
constexpr char kComrade[] = "Comrade", kConvoyLorry[] = "Lorry.Convoy";
constexpr u32 kSeatsInCab = 2;
constexpr f32 kBetweenStarts = 3; // seconds
constexpr u16 kReachedEvent = 11; // of a node, when a lorry has come to it
static_assert(std::size(kBays) == kConvoyBays);

constexpr EntityId GetNodeId(u32 lorry, u32 bay)
{
    return kFirstNodeId + lorry * kConvoyBays + bay;
}
}

static f32 GetNorth(u32 bay, u32 lorry)
{
    return kBays[bay].mNorth - kLorrySpacing * static_cast<f32>(lorry);
}

/// Before the pass they keep to the right: the tank's wreck may stand on the left.
static f32 GetLane(u32 lorry, f32 north)
{
    return kBetweenLanes * (static_cast<f32>(lorry) - 1) + 2.5f * SmoothStep(1035, 1060, north);
}

Vector3 FindConvoyPlace(ConvoyBay bay, u32 lorry)
{
    const u32 number = static_cast<u32>(bay);
    const f32 north = GetNorth(number, lorry);
    return FindPlaceByRoad(north, kBays[number].mSide * kBayAside + GetLane(lorry, north));
}

/// Out of one bay, along the road, and into the next.
static void WriteWay(Stream &file, u32 lorry, u32 bay)
{
    constexpr f32 kStep = 5; // metres
    const f32 start = GetNorth(bay, lorry), end = GetNorth(bay + 1, lorry);
    const u32 steps = static_cast<u32>((end - start) / kStep);
    std::vector<Vector3> places;
    for (u32 i = 0; i <= steps; ++i)
    {
        const f32 north = BlendValue(start, end, static_cast<f32>(i) / static_cast<f32>(steps));
        const f32 aside = kBays[bay].mSide * SmoothStep(start + kBayTurn, start, north) +
                          kBays[bay + 1].mSide * SmoothStep(end - kBayTurn, end, north);
        places.push_back(FindPlaceByRoad(north, aside * kBayAside + GetLane(lorry, north)));
    }
    GuidanceSpline way(kFirstWayId + lorry * kConvoyBays + bay);
    if (way.Connect(GetNodeId(lorry, bay), GetNodeId(lorry, bay + 1), {places.data(), static_cast<u32>(places.size())}))
    {
        WriteEntityChunk(way, 0, file);
    }
}

static void WriteNode(Stream &file, u32 lorry, u32 bay, const EventLinkRef &arrival)
{
    GuidanceNode node(GetNodeId(lorry, bay));
    node.mPosition = FindConvoyPlace(static_cast<ConvoyBay>(bay), lorry);
    node.SetRotation(QuaternionFromMatrix3(MatrixFromDirection(GetRoadHeading(GetNorth(bay, lorry)))));
    const EntityId wayOn = kFirstWayId + lorry * kConvoyBays + bay;
    node.SetNodeLinks({&wayOn, bay + 1 < kConvoyBays ? 1u : 0u});
    if (node.SetEventLinks({&arrival, 1}))
    {
        WriteEntityChunk(node, 0, file);
    }
}

static void WriteHeadlights(Stream &file, u32 lorry)
{
    for (u32 side = 0; side < 2; ++side)
    {
        LightDefinition lamp;
        lamp.mColour = {1, 0.86f, 0.6f};
        lamp.mTarget = kFirstConvoyLorryId + lorry;
        lamp.mTargetOffset = {side == 0 ? -0.68f : 0.68f, -1.24f, 2.5f};
        lamp.mIntensity = 1.1f;
        lamp.mShape.mRadius = 18;
        lamp.mShape.mInnerLimit = kPi * 30 / 180;
        lamp.mShape.mOuterLimit = kPi * 80 / 180;
        lamp.mFlags |= LightDefinition::LimitCone;
        AddCorona(lamp, 0.9f);
        DynamicLight entity(kFirstHeadlightId + 2 * lorry + side);
        entity.SetDefinition(lamp);
        WriteEntityChunk(entity, 0, file);
    }
}

/// A driver and a second man in each; the last one also has comrades on its bed.
static void WriteLorry(Stream &file, u32 lorry, const EventLinkRef &loss)
{
    const Vector3 place = FindConvoyPlace(ConvoyBay::Start, lorry);
    const Matrix3 heading = MatrixFromDirection(GetRoadHeading(GetNorth(0, lorry)));
    const u32 count = lorry + 1 == kConvoyLorries ? Vehicle::kSeats : kSeatsInCab;
    EntityId riders[Vehicle::kSeats];
    for (u32 seat = 0; seat < count; ++seat)
    {
        Actor rider(riders[seat] = kFirstConvoyRiderId + Vehicle::kSeats * lorry + seat);
        rider.mBlueprintName = seat < kSeatsInCab ? CharacterName::kSoldier : HashName(kComrade);
        rider.GiveFirstItems();
        rider.SetTransform(FindPlaceByRoad(GetNorth(0, lorry) - 2 + static_cast<f32>(seat), -4), heading, false);
        WriteEntityChunk(rider, 0, file);
    }
    Truck truck(kFirstConvoyLorryId + lorry);
    truck.mBlueprintName = HashName(kConvoyLorry);
    truck.SetPassengers({riders, count});
    truck.SetTransform(place + kWorldUp * 0.1f, heading, false);
    if (truck.SetEventLinks({&loss, 1}))
    {
        WriteEntityChunk(truck, 0, file);
    }
    WriteHeadlights(file, lorry);
}

void WriteConvoy(Stream &file, LinkSets &links, EventLinkSet (&&arrivals)[kConvoyBays], EventLinkSet &&loss)
{
    const EventLinkRef isLost = links.Add(EventFirstThreshold, std::move(loss));
    for (u32 bay = 0; bay < kConvoyBays; ++bay)
    {
        const EventLinkRef arrival = links.Add(kReachedEvent, std::move(arrivals[bay]));
        for (u32 lorry = 0; lorry < kConvoyLorries; ++lorry)
        {
            WriteNode(file, lorry, bay, arrival);
            if (bay + 1 < kConvoyBays)
            {
                WriteWay(file, lorry, bay);
            }
        }
    }
    for (u32 lorry = 0; lorry < kConvoyLorries; ++lorry)
    {
        WriteLorry(file, lorry, isLost);
    }
}

void AddComrades(DataSet &data)
{
    const auto hash = [](NameHash name, NameHash value)
    {
        BlueprintAttributeData attribute = BlueprintAttributeData::Hash("", value);
        attribute.mName = name;
        return attribute;
    };
    std::vector<BlueprintAttributeData> comrade = {hash(ActorAttribute::kBehaviourTree, HashName("Rifleman")),
                                                   hash(ActorAttribute::kAiWeaponBlueprint, HashName("Aim"))};
    for (const auto &sense : {SenseAttribute::kEyes, SenseAttribute::kEars, SenseAttribute::kTouch})
    {
        for (u32 mood = 0; mood < 4; ++mood)
        {
            comrade.push_back(hash(sense[mood], HashName(mood < 2 ? "Rifleman.Calm" : "Rifleman.Alert")));
        }
    }
    data.AddBlueprint(
        "Actor", {HashName(kComrade), CharacterName::kSoldier, {comrade.data(), static_cast<u32>(comrade.size())}});

    // Three kegs are the end of one. Bullets hardly hurt it: nobody could hold a bay else.
    const auto number = [](NameHash name, f32 value)
    {
        BlueprintAttributeData attribute = BlueprintAttributeData::Float("", value);
        attribute.mName = name;
        return attribute;
    };
    const NameHash boards = HashName("Lorry.Convoy.Boards");
    const BlueprintAttributeData factors[] = {number(HashName("Bullet"), 0.03f), number(kBlastDamage, 1)};
    data.AddBlueprint(NameForHash("", kDamageTableCategory).mText, {boards, 0, factors});
    const BlueprintAttributeData lorry[] = {number(VehicleAttribute::kMaximumHealth, 270),
                                            hash(ActorAttribute::kDamageTable, boards)};
    data.AddBlueprint(NameForHash("", kVehicleCategory).mText, {HashName(kConvoyLorry), HashName("Lorry"), lorry});
}

void AddComradesGetOff(EventLinkSet &links)
{
    constexpr u32 kOnBed = Vehicle::kAllSeats & ~((1u << kSeatsInCab) - 1);
    links.AddLink(MessageId::EjectOccupants, kFirstConvoyLorryId + kConvoyLorries - 1, WordPayload{kOnBed << 1}, 12);
}

void AddDeparture(EventLinkSet &links, ConvoyBay bay, f32 delay)
{
    for (u32 lorry = 0; lorry < kConvoyLorries; ++lorry)
    {
        const f32 time = delay + kBetweenStarts * static_cast<f32>(lorry);
        const EntityId id = kFirstConvoyLorryId + lorry;
        links.AddLink(MessageId::DriveToNode, id, WordPayload{GetNodeId(lorry, static_cast<u32>(bay))}, time);
        links.AddLink(MessageId::KeepWhenDriverDies, id, time); // somebody else takes the wheel
        links.AddLink(MessageId::StartDriving, id, time + 0.1f);
    }
}
}
