#include "data/column/convoy.h"

#include "ai/characters/marksmanship.h"
#include "ai/guidance/guidance_entities.h"
#include "ai/perception/senses_settings.h"
#include "core/text/name_hash.h"
#include "data/characters/character_names.h"
#include "data/column/column_mission.h"
#include "data/column/old_tank.h"
#include "data/column/valley.h"
#include "data/data_set.h"
#include "data/level/breakables.h"
#include "data/level/glows.h"
#include "data/level/link_sets.h"
#include "data/level/ride.h"
#include "data/textures/noise.h"
#include "data/trees/minds.h"
#include "data/vehicles/vehicles.h"
#include "entity/classes/effects/dynamic_light.h"
#include "entity/core/entity_record.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/damage_event.h"
#include "game/objects/containers/container_entity.h"
#include "game/objects/pickup.h"
#include "game/objects/turret.h"
#include "game/objects/vehicles/truck.h"
#include "game/objects/vehicles/vehicle_attributes.h"
#include "physics/physics_component.h"
#include "resources/chunks/chunk_file_writer.h"

#include <iterator>
#include <string>
#include <vector>

namespace Kovra
{
namespace
{
constexpr EntityId kFirstNodeId = 2340, kFirstWayId = 2355; // by lorry, then by bay
constexpr EntityId kFirstHeadlightId = 2370;                // two for each lorry
constexpr f32 kBetweenLanes = 0.4f;                         // metres; lets each lorry find its own path again
constexpr char kComrade[] = "Comrade", kComradesAim[] = "Comrade.Aim", kConvoyLorry[] = "Lorry.Convoy";
constexpr char kConvoyBlast[] = "Lorry.Convoy.Blast", kDriver[] = "Driver";
constexpr u32 kSeatsInCab = 2, kComrades = Vehicle::kSeats - kSeatsInCab;
constexpr f32 kBetweenStarts = 3; // seconds
constexpr u16 kKilledEvent = 3;
constexpr u16 kAlarmsAt[] = {90, 65, 40, 20}; // per cent of its health
static_assert(std::size(kBays) == kConvoyBays);

/// Supplies from a lorry. They lie beside it wherever it waits, and are lost with it.
struct Load
{
    u32 mLorry;
    const char *mPickup;
};
constexpr Load kLoads[] = {
    {0, "rifle_rounds"}, {0, "submachine_gun"}, {1, "bandages"}, {1, "grenades"}, {1, "satchels"}};
constexpr EntityId kFirstLoadId = 4000; // by bay, then by index in kLoads
constexpr EntityId kLorryGunId = 4050;  // on the bed of the first lorry
constexpr char kLorryGun[] = "LorryGun";
constexpr EntityId kFirstBlockerId = 4300; // by lorry, then by bay

constexpr EntityId GetNodeId(u32 lorry, u32 bay)
{
    return kFirstNodeId + lorry * kConvoyBays + bay;
}
constexpr EntityId GetHeadlightId(u32 lorry, u32 side)
{
    return kFirstHeadlightId + 2 * lorry + side;
}
}

static f32 GetNorth(u32 bay, u32 lorry)
{
    return kBays[bay].mNorth - kLorrySpacing * static_cast<f32>(lorry);
}

/// Returns metres to the right of the road's middle. Beyond the quarry lorries keep right, because the tank's wreck may
/// be on the left.
static f32 GetLane(u32 lorry, f32 north)
{
    return kBetweenLanes * (static_cast<f32>(lorry) - 1) + 2.5f * SmoothStep(kTanksEnd - 28, kTanksEnd - 8, north);
}

Vector3 FindConvoyPlace(ConvoyBay bay, u32 lorry)
{
    const u32 number = static_cast<u32>(bay);
    const f32 north = GetNorth(number, lorry);
    return FindPlaceByRoad(north, kBays[number].mSide * kBayAside + GetLane(lorry, north));
}

/// Writes the path out of one bay, along the road, and into the next.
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
    if (way.Connect(GetNodeId(lorry, bay), GetNodeId(lorry, bay + 1), places))
    {
        WriteEntityChunk(way, 0, file);
    }
}

static constexpr bool IsWaitingPlace(u32 bay)
{
    return kBays[bay].mSide != 0;
}

static constexpr EntityId GetLoadId(u32 bay, u32 load)
{
    return kFirstLoadId + bay * static_cast<u32>(std::size(kLoads)) + load;
}

static void WriteLoads(Stream &file, u32 bay)
{
    u32 places[kConvoyLorries] = {};
    for (u32 i = 0; i < std::size(kLoads); ++i)
    {
        const Load &load = kLoads[i];
        // In a row at the side of the road, from the lorry's tail on.
        const f32 north = GetNorth(bay, load.mLorry) - 2.4f + 0.9f * static_cast<f32>(places[load.mLorry]++);
        const Vector3 place = FindPlaceByRoad(north, kBays[bay].mSide * (kBayAside - 2.3f)) + kWorldUp * 0.3f;
        PickupObject pickup(GetLoadId(bay, i));
        pickup.mBlueprintName = HashName(load.mPickup);
        pickup.SetPosition(place);
        pickup.SetSpawnPlace(place, {});
        pickup.GetPhysicsComponent()->WakeComponentBody();
        pickup.SetEntityEnabled(false);
        WriteEntityChunk(pickup, 0, file);
    }
}

static void SwitchLoads(EventLinkSet &links, u32 lorry, u32 bay, bool areThere)
{
    for (u32 i = 0; i < std::size(kLoads); ++i)
    {
        if (kLoads[i].mLorry == lorry)
        {
            links.AddLink(areThere ? MessageId::Activate : MessageId::Deactivate, GetLoadId(bay, i));
        }
    }
}

static constexpr EntityId GetBlockerId(u32 lorry, u32 bay)
{
    return kFirstBlockerId + lorry * kConvoyBays + bay;
}

/// Makes the AI walk around a lorry that is parked in the bay.
static void WriteWayRoundLorry(Stream &file, const NavGraph &ways, u32 lorry, u32 bay)
{
    constexpr f32 kBeside = 1.5f, kStep = 1.6f, kAround = 0.9f; // metres, with room to pass
    const Vector3 middle = FindConvoyPlace(static_cast<ConvoyBay>(bay), lorry);
    PlanBox boxes[4];
    for (u32 part = 0; part < std::size(boxes); ++part)
    {
        const f32 along = kStep * (static_cast<f32>(part) - 1.5f);
        const Vector3 place = middle + GetRoadHeading(GetNorth(bay, lorry)) * along;
        boxes[part] = {
            place.x - kBeside, place.x + kBeside, place.z - kAround, place.z + kAround, -place.y - 2, -place.y + 2};
    }
    WriteWayBlocker(file, GetBlockerId(lorry, bay), ways, boxes);
}

static void AddComradesGetOff(EventLinkSet &links)
{
    constexpr u32 kOnBed = Vehicle::kAllSeats & ~((1u << kSeatsInCab) - 1), kLast = kConvoyLorries - 1;
    constexpr f32 kDelay = 1; // seconds
    links.AddLink(MessageId::EjectOccupants, kFirstConvoyLorryId + kLast, WordPayload{kOnBed << 1}, kDelay);
    for (u32 seat = kSeatsInCab; seat < Vehicle::kSeats; ++seat)
    {
        const EntityId comrade = kFirstConvoyRiderId + Vehicle::kSeats * kLast + seat;
        links.AddLink(MessageId::SetDamageable, comrade, FlagPayload{1}, kDelay + 1);
    }
}

/// Lorries can be damaged only where they wait: on the road, a wreck would block those behind it.
static EventLinkRef LinkToStop(LinkSets &links, u32 lorry, u32 bay)
{
    EventLinkSet stops;
    if (IsWaitingPlace(bay))
    {
        stops.AddLink(MessageId::SetDamageable, kFirstConvoyLorryId + lorry, FlagPayload{1});
        SwitchLoads(stops, lorry, bay, true);
        stops.AddLink(MessageId::Activate, GetBlockerId(lorry, bay));
    }
    if (lorry + 1 == kConvoyLorries && bay == static_cast<u32>(ConvoyBay::Quarry))
    {
        stops.AddLink(MessageId::Activate, kFarewellId);
        AddComradesGetOff(stops);
    }
    if (bay > 0 && IsWaitingPlace(bay - 1))
    {
        stops.AddLink(MessageId::Deactivate, GetBlockerId(lorry, bay - 1));
    }
    return links.Add(kReachedEvent, std::move(stops));
}

static void WriteNode(Stream &file, u32 lorry, u32 bay, Span<const EventLinkRef> arrival)
{
    GuidanceNode node(GetNodeId(lorry, bay));
    node.mPosition = FindConvoyPlace(static_cast<ConvoyBay>(bay), lorry);
    node.SetRotation(QuaternionFromMatrix3(MatrixFromDirection(GetRoadHeading(GetNorth(bay, lorry)))));
    const EntityId wayOn = kFirstWayId + lorry * kConvoyBays + bay;
    node.SetNodeLinks({&wayOn, bay + 1 < kConvoyBays ? 1u : 0u});
    if (node.SetEventLinks(arrival))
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
        AddCorona(lamp, 0.6f);
        lamp.mFlags |= LightDefinition::FarCorona;
        DynamicLight entity(GetHeadlightId(lorry, side));
        entity.SetDefinition(lamp);
        WriteEntityChunk(entity, 0, file);
    }
}

static std::string GetComrade(u32 number)
{
    return kComrade + std::to_string(number);
}

/// Each lorry has a driver and a passenger; the last one also carries comrades on its bed. While seated they can't
/// defend themselves, so they die only with their lorry.
static void WriteLorry(Stream &file, u32 lorry, Span<const EventLinkRef> events)
{
    const Vector3 place = FindConvoyPlace(ConvoyBay::Start, lorry);
    const Matrix3 heading = MatrixFromDirection(GetRoadHeading(GetNorth(0, lorry)));
    const u32 count = lorry + 1 == kConvoyLorries ? Vehicle::kSeats : kSeatsInCab;
    EntityId riders[Vehicle::kSeats];
    for (u32 seat = 0; seat < count; ++seat)
    {
        Actor rider(riders[seat] = kFirstConvoyRiderId + Vehicle::kSeats * lorry + seat);
        rider.mBlueprintName =
            seat < kSeatsInCab ? HashName(kDriver) : HashName(GetComrade(seat - kSeatsInCab).c_str());
        rider.GiveFirstItems();
        rider.SetDamageable(false);
        rider.SetTransform(FindPlaceByRoad(GetNorth(0, lorry) - 2 + static_cast<f32>(seat), -4), heading, false);
        WriteEntityChunk(rider, 0, file);
    }
    Truck truck(kFirstConvoyLorryId + lorry);
    truck.mBlueprintName = HashName(kConvoyLorry);
    truck.SetPassengers({riders, count});
    truck.SetTransform(place + kWorldUp * 0.1f, heading, false);
    if (truck.SetEventLinks(events))
    {
        WriteEntityChunk(truck, 0, file);
    }
    WriteHeadlights(file, lorry);
}

static void WriteGun(Stream &file)
{
    Turret gun(kLorryGunId);
    gun.mBlueprintName = HashName(kLorryGun);
    gun.SetTransform(FindConvoyPlace(ConvoyBay::Start, 0), MatrixFromDirection(GetRoadHeading(GetNorth(0, 0))), false);
    WriteEntityChunk(gun, 0, file);
}

void WriteConvoy(Stream &file, LinkSets &links, const NavGraph &ways, EventLinkSet (&&arrivals)[kConvoyBays],
                 EventLinkSet (&&alarms)[kConvoyLorries], EventLinkSet &&loss)
{
    for (u32 bay = 0; bay < kConvoyBays; ++bay)
    {
        const EventLinkRef arrival = links.Add(kReachedEvent, std::move(arrivals[bay]));
        for (u32 lorry = 0; lorry < kConvoyLorries; ++lorry)
        {
            const EventLinkRef events[] = {LinkToStop(links, lorry, bay), arrival};
            WriteNode(file, lorry, bay, events);
            if (bay + 1 < kConvoyBays)
            {
                WriteWay(file, lorry, bay);
            }
            if (IsWaitingPlace(bay))
            {
                WriteWayRoundLorry(file, ways, lorry, bay);
            }
        }
        if (IsWaitingPlace(bay))
        {
            WriteLoads(file, bay);
        }
    }
    const EventLinkRef isLost = links.Add(kKilledEvent, std::move(loss));
    for (u32 lorry = 0; lorry < kConvoyLorries; ++lorry)
    {
        EventLinkSet takesAlong;
        for (u32 bay = 0; bay < kConvoyBays; ++bay)
        {
            if (IsWaitingPlace(bay))
            {
                SwitchLoads(takesAlong, lorry, bay, false);
            }
        }
        AddEndOfSigns(takesAlong, lorry);
        WriteEntityChunk(ContainerEntity(kFirstLorryLeftId + lorry), 0, file);
        takesAlong.AddLink(MessageId::Destroy, kFirstLorryLeftId + lorry);
        for (u32 side = 0; side < 2; ++side)
        {
            takesAlong.AddLink(MessageId::Deactivate, GetHeadlightId(lorry, side));
        }
        if (lorry == 0)
        {
            takesAlong.AddLink(MessageId::Deactivate, kLorryGunId);
        }
        std::vector<EventLinkRef> events = {isLost, links.Add(kKilledEvent, std::move(takesAlong))};
        const u16 alarm = links.Add(0, std::move(alarms[lorry])).mLinkSet;
        for (const u16 percent : kAlarmsAt)
        {
            events.push_back({static_cast<u16>(EventFirstThreshold + percent), alarm});
        }
        WriteLorry(file, lorry, events);
    }
    WriteGun(file);
}

/// Comrades stay with the lorries and fight from cover.
static constexpr char kComradeTree[] = R"(first {
    pace 1 { make_way }
    dodge
    while { knows! 6  alert { first {
        then { nearer 2.4  strike  limit 0.7 { idle } }
        then { lacks cover  knows 2  rest 8 { leave_cover { then {
            find_cover 4  go  keep cover { limit 20 { pace 1 { fight_behind cover } } } } } } }
        then { knows 2  limit 4 { shoot }  limit 1 { pace 1 { sidestep } } }
        limit 2 { watch place } } } }
    then { not { by 4 watch_post }  pace 0.8 { gather watch_post 2 } }
    idle })";

void AddComrades(DataSet &data, ChunkFileWriter &file)
{
    using Data = BlueprintAttributeData;
    std::vector<Data> comrade = {Data::Hash(ActorAttribute::kAiWeaponBlueprint, HashName(kComradesAim))};
    for (const auto &sense : {SenseAttribute::kEyes, SenseAttribute::kEars, SenseAttribute::kTouch})
    {
        for (u32 mood = 0; mood < 4; ++mood)
        {
            comrade.push_back(Data::Hash(sense[mood], HashName("Rifleman.Alert")));
        }
    }
    data.AddBlueprint("Actor", {HashName(kComrade), CharacterName::kSoldier, comrade});
    const Data figure = Data::Hash(HashName("Skin0"), HashName(kCabFigure));
    const Data driver = Data::Hash(ActorAttribute::kAppearance, HashName(kDriver));
    data.AddBlueprint("Appearance", {HashName(kDriver), 0, {&figure, 1}});
    data.AddBlueprint("Actor", {HashName(kDriver), CharacterName::kSoldier, {&driver, 1}});

    // Each post is behind its own block in the quarry's mouth, beside the lane: lorries don't leave while somebody
    // idles in front of them.
    constexpr Vector2 kPosts[kComrades] = {
        {23.4f, 850.6f}, {25.4f, 843.3f}, {30.2f, 858.6f}, {35, 849.6f}, {20.5f, 859.5f}, {40.8f, 860.4f}};
    for (u32 number = 0; number < kComrades; ++number)
    {
        const std::string name = GetComrade(number);
        const NamedPlace post = {"watch_post", OnValleyGround(kPosts[number].x, kPosts[number].y)};
        WriteMind(file, name, kComradeTree, {&post, 1});
        const Data tree = Data::Hash(ActorAttribute::kBehaviourTree, HashName(name.c_str()));
        data.AddBlueprint("Actor", {HashName(name.c_str()), HashName(kComrade), {&tree, 1}});
    }

    // Lets them hold the quarry while the players are elsewhere.
    const Data range = Data::Float(AimAttribute::kFirstRange, 90);
    data.AddBlueprint("AI", {HashName(kComradesAim), HashName("Aim"), {&range, 1}});

    // Three kegs destroy a lorry. Two riflemen need a minute.
    const NameHash boards = HashName("Lorry.Convoy.Boards");
    const Data factors[] = {Data::Float(HashName("Bullet"), 0.2f), Data::Float(kBlastDamage, 1)};
    data.AddBlueprint(kDamageTableCategory, {boards, 0, factors});
    const Data gun[] = {Data::Float(TurretAttribute::kYawLimit, 115), // degrees to each side
                        Data::Integer(TurretAttribute::kCarrier, kFirstConvoyLorryId),
                        Data::Hash(TurretAttribute::kCarrierPlace, HashName(kGunnerLocator))};
    data.AddBlueprint(kTurretCategory, {HashName(kLorryGun), HashName("RampartGun"), gun});
    // Players defend the lorries from close by, so the explosion doesn't kill anybody in full health.
    AddBlastBlueprint(data, kConvoyBlast, {.mDamage = 70, .mInnerRadius = 3.5f, .mOuterRadius = 8, .mImpulse = 260});
    const Data lorry[] = {Data::Float(VehicleAttribute::kMaximumHealth, 270),
                          Data::Hash(VehicleAttribute::kBlast, HashName(kConvoyBlast)),
                          Data::Hash(ActorAttribute::kDamageTable, boards)};
    data.AddBlueprint(kVehicleCategory, {HashName(kConvoyLorry), HashName("Lorry"), lorry});
}

void AddRepairs(EventLinkSet &links)
{
    for (u32 lorry = 0; lorry < kConvoyLorries; ++lorry)
    {
        links.AddLink(MessageId::RestoreHealth, kFirstConvoyLorryId + lorry);
    }
}

void SwitchDanger(EventLinkSet &links, bool isThere)
{
    for (u32 lorry = 0; lorry < kConvoyLorries; ++lorry)
    {
        links.AddLink(MessageId::SetDamageable, kFirstConvoyLorryId + lorry, FlagPayload{isThere});
    }
}

void AddDeparture(EventLinkSet &links, ConvoyBay bay, f32 delay)
{
    for (u32 lorry = 0; lorry < kConvoyLorries; ++lorry)
    {
        const f32 time = delay + kBetweenStarts * static_cast<f32>(lorry);
        const EntityId id = kFirstConvoyLorryId + lorry;
        links.AddLink(MessageId::DriveToNode, id, WordPayload{GetNodeId(lorry, static_cast<u32>(bay))}, time);
        links.AddLink(MessageId::KeepWhenDriverDies, id, time); // somebody else takes the wheel
        links.AddLink(MessageId::SetDamageable, id, FlagPayload{0}, time);
        links.AddLink(MessageId::StartDriving, id, time + 0.1f);
    }
}
}
