#include "data/column/column_mission.h"

#include "core/text/name_hash.h"
#include "data/column/column_music.h"
#include "data/column/column_scenes.h"
#include "data/column/convoy.h"
#include "data/column/dead.h"
#include "data/column/old_tank.h"
#include "data/column/toll_bar.h"
#include "data/column/valley.h"
#include "data/level/breakables.h"
#include "data/level/clock.h"
#include "data/level/level_kit.h"
#include "data/level/link_sets.h"
#include "data/level/search.h"
#include "data/level/shapes.h"
#include "data/vehicles/vehicles.h"
#include "entity/classes/effects/pfx_effect.h"
#include "entity/classes/logic/counted_trigger.h"
#include "entity/classes/logic/splitter_block.h"
#include "entity/classes/triggers/time_trigger.h"
#include "entity/classes/triggers/volume_trigger.h"
#include "entity/core/entity_record.h"
#include "entity/messages/entity_message.h"
#include "game/objects/lift.h"

#include <algorithm>
#include <utility>

// The lamp that guides travellers through the mist has gone out. Three lorries must reach the fort. They wait in a bay
// at each obstacle:
//
//   ford      a toll bar blocks the road
//   sawmill   the lorries have run out of fuel
//   quarry    the undead attack from the pass, then a tank
//
// Once it is overcome, players get on and the lorries leave. While they wait, the undead shoot at them and blow them
// up. A lost lorry stays behind; losing a second one fails the mission.

namespace Kovra
{
namespace
{
constexpr EntityId kFirstBoardingId = 2541, kFirstBoardingClockId = 2545; // by bay of departure
constexpr EntityId kComersId = 2549, kLossesId = 2550, kEndingId = 2551;
constexpr EntityId kFirstArrivalId = 2552; // by bay; fires once, for the first lorry
constexpr EntityId kRuinsId = 2557, kTankClockId = 2558, kRuinsCheckpointId = 2559, kTrapId = 2566;
constexpr EntityId kLastSatchelId = 2567, kAlarmId = 2568;
constexpr EntityId kFirstWayOnId = 2570; // by bay that the players have left
constexpr EntityId kPassIsFreeId = 4090;
constexpr EntityId kAmbushId = 2486, kOldWreckId = 2487, kPastWreckId = 2488, kOldFireId = 2489;
constexpr EntityId kFirstSignClockId = 4091; // by lorry
constexpr EntityId kFirstCanModelId = 4055;  // the cans that players see and take away
constexpr EntityId kFirstCanId = 4060, kFirstFillingId = 4065, kFirstTakenId = 4070;
// By bay of departure.
constexpr EntityId kFirstOnBedId = 4075, kFirstDepartureId = 4080, kFirstGatheredId = 4085, kFirstAllOnBedId = 4095;

constexpr f32 kQuarryTime = 110;            // seconds that the quarry must be held
constexpr f32 kBoardingTime = 120;          // for players who still fight
constexpr f32 kBoardingTimeAfterTank = 150; // from the pass it is a run of 200 m, past the remaining undead
constexpr f32 kTankTime = 240;              // until the tank sets out even if nobody has reached the ruins
constexpr f32 kTrapNorth = 1036;            // on the tank's path, in sight of the ruins
constexpr i32 kFewestLorries = 2;           // must arrive
constexpr u32 kSignedLorries = 2;           // with markers in each bay: one of them is left unless the mission is lost
}

/// Returns a box around all lorries parked in the bay.
static PlanBox GetBayBox(ConvoyBay bay, f32 margin)
{
    const Vector3 first = FindConvoyPlace(bay, 0), last = FindConvoyPlace(bay, kConvoyLorries - 1);
    return {std::min(first.x, last.x) - margin,
            std::max(first.x, last.x) + margin,
            last.z - margin,
            first.z + margin,
            std::min(-first.y, -last.y) - 3,
            std::max(-first.y, -last.y) + 5};
}

static ConvoyBay GetNext(ConvoyBay bay)
{
    return static_cast<ConvoyBay>(static_cast<u32>(bay) + 1);
}

static void SayToAll(EventLinkSet &links, const char *line, f32 delay = 0)
{
    links.AddLink(MessageId::PlayLine, ToAllMachines, KeyValuePayload{HashName(line)}, delay);
}

// Getting on

/// Returns a box above the bed of a lorry parked in the bay. The heads of players beside it are below.
static PlanBox GetBedBox(ConvoyBay bay, u32 lorry)
{
    constexpr f32 kHeads = 2.05f, kRoof = 3.5f; // metres above the ground
    const Vector3 place = FindConvoyPlace(bay, lorry);
    return {place.x - 1.3f, place.x + 1.3f, place.z - 3.5f, place.z + 1.5f, kHeads - place.y, kRoof - place.y};
}

/// Returns a box around everything at least `distance` metres ahead of the bay.
static PlanBox GetWayAhead(ConvoyBay bay, f32 distance)
{
    return {-200, 200, kBays[static_cast<u32>(bay)].mNorth + distance, 1400, -100, 200};
}

/// The lorries leave soon after a player gets on, and somewhat later if players only stand beside them, so that they
/// can find out how to get on, or have gone ahead. They wait a little for players who are still on their way.
static void WriteBoarding(Stream &file, LinkSets &links, ConvoyBay bay)
{
    constexpr f32 kWhenOnIt = 4, kWhenBeside = 18;              // seconds
    constexpr f32 kUntilOutOfSight = 15;                        // seconds on the road
    const f32 forFriends = bay == ConvoyBay::Quarry ? 40 : 30;  // who may still be where the tank was
    const f32 noWayBack = bay == ConvoyBay::Quarry ? 310 : 130; // metres; the tank was stopped in between
    const u32 number = static_cast<u32>(bay);
    const EntityId beside = kFirstBoardingId + number, clock = kFirstBoardingClockId + number;
    const EntityId onIt = kFirstOnBedId + number, leave = kFirstDepartureId + number;
    const EntityId gathered = kFirstGatheredId + number, allOnIt = kFirstAllOnBedId + number;
    const auto write = [&](auto &trigger, EventLinkSet &&events)
    {
        trigger.SetEntityEnabled(false);
        const EventLinkRef link = links.Add(EventTriggered, std::move(events));
        if (trigger.SetEventLinks({&link, 1}))
        {
            WriteEntityChunk(trigger, 0, file);
        }
    };
    const auto leaveAfter = [&](f32 delay)
    {
        EventLinkSet comes;
        comes.AddLink(MessageId::Activate, gathered, delay);
        comes.AddLink(MessageId::Trigger, leave, delay + forFriends);
        return comes;
    };
    VolumeTrigger ground(beside), beds(onIt), all(gathered), allOnBeds(allOnIt);
    for (VolumeTrigger *trigger : {&ground, &all})
    {
        trigger->mVolume.AddShape(MakeVolume(GetBayBox(bay, 7)));
        trigger->mVolume.AddShape(MakeVolume(GetWayAhead(bay, noWayBack)));
    }
    all.mModes = allOnBeds.mModes = VolumeTrigger::kAllLivingPlayers;
    for (u32 lorry = 0; lorry < kConvoyLorries; ++lorry)
    {
        beds.mVolume.AddShape(MakeVolume(GetBedBox(bay, lorry)));
        allOnBeds.mVolume.AddShape(MakeVolume(GetBedBox(bay, lorry)));
    }
    write(ground, leaveAfter(kWhenBeside));
    EventLinkSet getsOn = leaveAfter(kWhenOnIt), isDone, areThere, late;
    getsOn.AddLink(MessageId::Activate, allOnIt);
    write(beds, std::move(getsOn));
    isDone.AddLink(MessageId::CompleteObjective, FirstBoardObjective + number);
    write(allOnBeds, std::move(isDone));
    areThere.AddLink(MessageId::Trigger, leave);
    write(all, std::move(areThere));
    TimeTrigger time(clock);
    time.mPeriod = time.mRemaining = bay == ConvoyBay::Quarry ? kBoardingTimeAfterTank : kBoardingTime;
    late.AddLink(MessageId::Trigger, leave);
    write(time, std::move(late));

    EventLinkSet leaves;
    leaves.AddLink(MessageId::Trigger, allOnIt); // no effect if nobody has got on
    for (const EntityId trigger : {beside, clock, onIt, allOnIt, gathered})
    {
        leaves.AddLink(MessageId::Deactivate, trigger);
    }
    leaves.AddLink(MessageId::SkipObjective, FirstBoardObjective + number, 0.1f); // no effect if a player has got on
    leaves.AddLink(MessageId::Activate, GetMarkerId(EscortObjective));            // the only marker shown on the road
    AddDeparture(leaves, GetNext(bay));
    leaves.AddLink(MessageId::Deactivate, kStartPointId + number);
    leaves.AddLink(MessageId::Activate, kStartPointId + number + 1);
    if (bay == ConvoyBay::Start)
    {
        leaves.AddLink(MessageId::ReadyObjective, EscortObjective, 2); // earlier, it would delay the first task's text
    }
    if (bay == ConvoyBay::Quarry)
    {
        // Removes the raiders at the pass, who would shoot at passing players. By then those who chased the lorries are
        // far behind, and the others far ahead in the mist, so nobody sees them vanish.
        AddEndOfDead(leaves, ConvoyBay::Fort, kUntilOutOfSight);
        leaves.AddLink(MessageId::Trigger, kFarewellId);
        SayToAll(leaves, "Column.Lights", 7); // after the farewell, which takes 6 seconds to read in French
        leaves.AddLink(MessageId::Activate, kAmbushId);
        leaves.AddLink(MessageId::Activate, kPastWreckId);
    }
    else
    {
        constexpr const char *kLines[] = {"Column.Houses", "Column.Barrier", "Column.Dark"};
        AddBystanders(leaves, bay);
        SayToAll(leaves, kLines[number], 8);
    }
    CountedTrigger first(leave);
    first.mThresholds.GrowAndAppend({.mCount = 1, .mLinkSet = links.Add(0, std::move(leaves)).mLinkSet});
    WriteEntityChunk(first, 0, file);

    Task task = {.mId = FirstBoardObjective + number, .mText = "Board", .mTarget = 0, .mIsMain = true};
    for (u32 lorry = 0; lorry < kSignedLorries; ++lorry)
    {
        task.mStations.push_back({.mMarker = FindConvoyPlace(bay, lorry) + kWorldUp * 2});
    }
    WriteObjective(file, task, {});
}

void AddEndOfSigns(EventLinkSet &links, u32 lorry)
{
    links.AddLink(MessageId::Destroy, GetMarkerId(ProtectObjective, lorry)); // or the fatal hit would show it again
    if (lorry >= kSignedLorries)
    {
        return;
    }
    for (u32 bay = 0; bay < static_cast<u32>(ConvoyBay::Fort); ++bay)
    {
        links.AddLink(MessageId::Deactivate, GetMarkerId(FirstBoardObjective + bay, lorry));
    }
}

static void AddBoarding(EventLinkSet &links, ConvoyBay bay, f32 delay = 0)
{
    const u32 number = static_cast<u32>(bay);
    SwitchDanger(links, false); // they may have to wait for a player who still fights
    links.AddLink(MessageId::ReadyObjective, FirstBoardObjective + number, delay);
    links.AddLink(MessageId::Activate, kFirstBoardingId + number, delay + 0.5f);
    links.AddLink(MessageId::Activate, kFirstOnBedId + number, delay + 0.5f);
    links.AddLink(MessageId::Activate, kFirstBoardingClockId + number, delay);
}

// Places

/// Players who join after the lorries have set out for the bay spawn here, so that they don't have to run after them.
/// The place is outside the lorries' path.
static void WriteStart(Stream &file, ConvoyBay bay)
{
    const u32 number = static_cast<u32>(bay);
    const Bay &place = kBays[number];
    const f32 north = place.mNorth - kLorrySpacing, aside = place.mSide != 0 ? 8.5f * place.mSide : 5;
    const Vector3 ahead = FindPlaceByRoad(north + 20, aside);
    WriteStartPoint(file, kStartPointId + number, FindPlaceByRoad(north, aside), ahead, false);
}

/// The first lorry to arrive starts the events of the bay.
static void WriteArrival(Stream &file, LinkSets &links, EventLinkSet (&arrivals)[kConvoyBays], ConvoyBay bay,
                         EventLinkSet &&begins)
{
    const EntityId id = kFirstArrivalId + static_cast<u32>(bay);
    begins.AddLink(MessageId::Deactivate, GetMarkerId(EscortObjective));
    arrivals[static_cast<u32>(bay)].AddLink(MessageId::Trigger, id);
    CountedTrigger first(id);
    first.mThresholds.GrowAndAppend({.mCount = 1, .mLinkSet = links.Add(0, std::move(begins)).mLinkSet});
    WriteEntityChunk(first, 0, file);
}

static EventLinkRef LinkToBoarding(LinkSets &links, ConvoyBay bay)
{
    EventLinkSet done;
    AddEndOfRaid(done, bay);
    AddRepairs(done);
    AddBoarding(done, bay, 1);
    done.AddLink(MessageId::RequestCheckpoint, ToGameSystem, 2);
    return links.Add(Objective::EventCompleted, std::move(done));
}

static void WriteFord(Stream &file, LinkSets &links, const NavGraph &ways, EventLinkSet (&arrivals)[kConvoyBays])
{
    EventLinkSet comes, turns, isUp;
    comes.AddLink(MessageId::ReadyObjective, RaiseBarObjective);
    comes.AddLink(MessageId::ReadyObjective, ProtectObjective, 8);
    comes.AddLink(MessageId::RequestCheckpoint, ToGameSystem, 1);
    AddTollCrank(comes);
    WriteArrival(file, links, arrivals, ConvoyBay::Ford, std::move(comes));
    AddRaid(turns, ConvoyBay::Ford);
    turns.AddLink(MessageId::Deactivate, GetMarkerId(RaiseBarObjective)); // the crank turns by itself for a while
    turns.AddLink(MessageId::BeginObjectiveTimer, RaiseBarObjective);
    isUp.AddLink(MessageId::CompleteObjective, RaiseBarObjective);
    AddSleepers(isUp);
    WriteTollBar(file, links, ways, std::move(turns), std::move(isUp));
    const EventLinkRef done = LinkToBoarding(links, ConvoyBay::Ford);
    WriteObjective(file, {RaiseBarObjective, "RaiseBar", 0, {{GetTollCrank(), {}}}, kTollBarTime}, {&done, 1});
}

Vector3 GetFuelCan(u32 can)
{
    constexpr Vector3 kCans[kFuelCans] = {At(-42.8f, 645.4f, 7.2f), At(-36, 650.6f, 7.1f), At(-43.3f, 636.7f, 6.8f)};
    return kCans[can];
}

/// The cans stand on benches and crates, and are gone once somebody has taken them.
static void WriteCans(Stream &file)
{
    constexpr char kCan[] = "FuelCan";
    constexpr f32 kBelowSign = 0.5f; // metres
    const WorldSurface &iron = GetSurface(Stuff::Iron);
    WorldMesh can;
    AddStone(can, {0, -0.21f, 0}, {0.17f, 0.2f, 0.09f}, {}, iron);
    AddBeam(can, {-0.1f, -0.47f, 0}, {0.08f, -0.47f, 0}, 0.03f, 0.03f, iron);
    AddBeam(can, {-0.1f, -0.4f, 0}, {-0.1f, -0.48f, 0}, 0.03f, 0.03f, iron);
    AddBeam(can, {0.08f, -0.4f, 0}, {0.08f, -0.48f, 0}, 0.03f, 0.03f, iron);
    AddBeam(can, {0.12f, -0.39f, 0}, {0.19f, -0.48f, 0}, 0.05f, 0.05f, iron);
    WriteSolid(file, kCan, can);
    for (u32 number = 0; number < kFuelCans; ++number)
    {
        Lift lift(kFirstCanModelId + number);
        lift.SetModelPartWord(HashName(kCan), 0);
        lift.SetTransform(GetFuelCan(number) - kWorldUp * kBelowSign, {}, false);
        lift.SetStateFlag(Lift::Fixed, true);
        WriteEntityChunk(lift, 0, file);
    }
}

/// Each lorry needs a can. They are in different corners, so that players can carry them at the same time.
static void WriteFuel(Stream &file, LinkSets &links)
{
    constexpr PlanBox kPlaces[kFuelCans] = {{-44.6f, -39.6f, 643, 647.6f, 5.4f, 8.4f},
                                            {-38, -34, 647.7f, 651.4f, 5.4f, 8.4f},
                                            {-43.6f, -40.6f, 634.6f, 639, 5.4f, 8.4f}};
    for (u32 can = 0; can < kFuelCans; ++can)
    {
        EventLinkSet found, filled;
        found.AddLink(MessageId::IncrementObjective, FindFuelObjective);
        found.AddLink(MessageId::Deactivate, GetMarkerId(FindFuelObjective, can));
        found.AddLink(MessageId::Destroy, kFirstCanModelId + can);
        found.AddLink(MessageId::Trigger, kFirstTakenId);
        WriteSearch(file,
                    kFirstCanId + can,
                    kPlaces[can],
                    "TakeFuel",
                    {.mSeconds = 1.5f, .mGivesPart = true},
                    {links.Add(EventTriggered, std::move(found))},
                    false);
        filled.AddLink(MessageId::IncrementObjective, CarryFuelObjective);
        filled.AddLink(MessageId::Deactivate, GetMarkerId(CarryFuelObjective, can));
        if (can + 1 < kFuelCans)
        {
            filled.AddLink(MessageId::Activate, kFirstFillingId + can + 1, 0.5f);
        }
        WriteSearch(file,
                    kFirstFillingId + can,
                    GetBayBox(ConvoyBay::Sawmill, 3.5f),
                    "FillTank",
                    {.mSeconds = 3, .mTakesPart = true},
                    {links.Add(EventTriggered, std::move(filled))},
                    false);
    }
}

/// Removes the undead of a bay once all players are out of sight: until then somebody may still be fighting there.
static void WriteWayOn(Stream &file, LinkSets &links, ConvoyBay bay)
{
    constexpr f32 kOutOfSight = 180; // metres
    const u32 number = static_cast<u32>(bay);
    EventLinkSet areGone;
    AddEndOfDead(areGone, bay);
    VolumeTrigger ahead(kFirstWayOnId + number);
    ahead.mVolume.AddShape(MakeVolume(GetWayAhead(bay, kOutOfSight)));
    ahead.mModes = VolumeTrigger::kAllLivingPlayers;
    ahead.SetEntityEnabled(false);
    const EventLinkRef link = links.Add(EventTriggered, std::move(areGone));
    if (ahead.SetEventLinks({&link, 1}))
    {
        WriteEntityChunk(ahead, 0, file);
    }
}

static void AddWayOn(EventLinkSet &links, ConvoyBay bay)
{
    links.AddLink(MessageId::Activate, kFirstWayOnId + static_cast<u32>(bay));
}

static void WriteSawmill(Stream &file, LinkSets &links, EventLinkSet (&arrivals)[kConvoyBays])
{
    EventLinkSet comes, taken;
    AddWayOn(comes, ConvoyBay::Ford);
    comes.AddLink(MessageId::ReadyObjective, FindFuelObjective);
    for (u32 can = 0; can < kFuelCans; ++can)
    {
        comes.AddLink(MessageId::Activate, kFirstCanId + can);
    }
    comes.AddLink(MessageId::RequestCheckpoint, ToGameSystem, 1);
    WriteArrival(file, links, arrivals, ConvoyBay::Sawmill, std::move(comes));
    WriteCans(file);
    WriteFuel(file, links);

    // The noise of the first can alerts the undead nearby.
    taken.AddLink(MessageId::ReadyObjective, CarryFuelObjective);
    taken.AddLink(MessageId::Activate, kFirstFillingId);
    AddRaid(taken, ConvoyBay::Sawmill);

    // There are as many signs at the lorries as cans on their way to them.
    Task find = {.mId = FindFuelObjective, .mText = "FindFuel", .mTarget = kFuelCans};
    Task carry = {.mId = CarryFuelObjective, .mText = "CarryFuel", .mTarget = kFuelCans};
    CountedTrigger takes(kFirstTakenId);
    for (u32 can = 0; can < kFuelCans; ++can)
    {
        find.mStations.push_back({.mMarker = GetFuelCan(can)});
        carry.mStations.push_back(
            {.mMarker = FindConvoyPlace(ConvoyBay::Sawmill, can) + kWorldUp * 2, .mIsShown = false});
        taken.AddLink(MessageId::Activate, GetMarkerId(CarryFuelObjective, can));
        takes.mThresholds.GrowAndAppend({.mCount = static_cast<i32>(can + 1),
                                         .mLinkSet = links.Add(0, std::exchange(taken, EventLinkSet())).mLinkSet});
    }
    WriteEntityChunk(takes, 0, file);
    WriteObjective(file, find, {});
    const EventLinkRef done = LinkToBoarding(links, ConvoyBay::Sawmill);
    WriteObjective(file, carry, {&done, 1});
}

/// Writes a trigger that fires when a player is in the box. It must be activated first.
static void WritePlace(Stream &file, LinkSets &links, EntityId id, const PlanBox &box, EventLinkSet &&comes)
{
    VolumeTrigger place(id);
    place.mVolume.AddShape(MakeVolume(box));
    place.SetEntityEnabled(false);
    const EventLinkRef link = links.Add(EventTriggered, std::move(comes));
    if (place.SetEventLinks({&link, 1}))
    {
        WriteEntityChunk(place, 0, file);
    }
}

/// The ruins where the satchels are. The tank sets out when a player gets there, late enough to lay a satchel. Players
/// restart there, unless the tank had set out before. From then on the marker shows where to lay the satchel. After a
/// player has been at that place only waiting is left, so the tank speeds up.
static void WriteRuins(Stream &file, LinkSets &links)
{
    EventLinkSet comes, late, again;
    comes.AddLink(MessageId::Deactivate, kTankClockId);
    comes.AddLink(MessageId::Activate, GetMarkerId(StopTankObjective));
    AddStartOfTank(comes, 12);
    AddStartOfTank(late);
    late.AddLink(MessageId::Deactivate, kRuinsCheckpointId);
    again.AddLink(MessageId::RequestCheckpoint, ToGameSystem, 1);
    CountedTrigger checkpoint(kRuinsCheckpointId);
    checkpoint.mThresholds.GrowAndAppend({.mCount = 1, .mLinkSet = links.Add(0, std::move(again)).mLinkSet});
    WriteEntityChunk(checkpoint, 0, file);
    WriteClock(file, links, kTankClockId, kTankTime, std::move(late));
    comes.AddLink(MessageId::CompleteObjective, FetchSatchelObjective);
    comes.AddLink(MessageId::Trigger, kRuinsCheckpointId);
    WritePlace(file, links, kRuinsId, {31, 42, 1014, 1027, 19, 28}, std::move(comes));
    constexpr f32 kAround = 2; // metres
    const Vector3 place = FindTanksPlace(kTrapNorth);
    EventLinkSet hurries;
    AddStartOfTank(hurries);
    AddHurryOfTank(hurries);
    WritePlace(file,
               links,
               kTrapId,
               {place.x - kAround, place.x + kAround, place.z - kAround, place.z + kAround, -place.y - 2, -place.y + 3},
               std::move(hurries));
    WriteObjective(file,
                   {.mId = FetchSatchelObjective,
                    .mText = "FetchSatchel",
                    .mTarget = 0,
                    .mStations = {{.mMarker = At(37.5f, 1021.2f, 24.6f)}},
                    .mIsMain = true},
                   {});
}

static void EndRuins(EventLinkSet &links)
{
    links.AddLink(MessageId::SkipObjective, FetchSatchelObjective); // no effect if a player has been there
    links.AddLink(MessageId::Deactivate, kRuinsId);
    links.AddLink(MessageId::Deactivate, kTrapId);
}

static void WriteQuarry(Stream &file, LinkSets &links, EventLinkSet (&arrivals)[kConvoyBays])
{
    EventLinkSet comes, held, stopped;
    AddWayOn(comes, ConvoyBay::Sawmill);
    comes.AddLink(MessageId::BeginObjectiveTimer, HoldQuarryObjective, 1);
    SwitchColumnLamp(comes, true);
    SwitchFarGlow(comes, true);
    comes.AddLink(MessageId::RequestCheckpoint, ToGameSystem, 1);
    AddRaid(comes, ConvoyBay::Quarry);
    WriteArrival(file, links, arrivals, ConvoyBay::Quarry, std::move(comes));

    EventLinkSet stay;
    SayToAll(stay, "Column.Stay");
    SplitterBlock farewell(kFarewellId);
    farewell.mOutputs.GrowAndAppend({.mLinkSet = links.Add(0, std::move(stay)).mLinkSet});
    farewell.SetEntityEnabled(false);
    WriteEntityChunk(farewell, 0, file);

    held.AddLink(MessageId::ReadyObjective, StopTankObjective);
    held.AddLink(MessageId::ReadyObjective, FetchSatchelObjective, 4);
    held.AddLink(MessageId::Activate, kRuinsId);
    held.AddLink(MessageId::Activate, kTrapId);
    held.AddLink(MessageId::Activate, kTankClockId);
    AddRepairs(held);
    SwitchDanger(held, false);                                // the comrades guard them until the tank is there
    held.AddLink(MessageId::SkipObjective, ProtectObjective); // from then on players should follow the tank's marker
    held.AddLink(MessageId::RequestCheckpoint, ToGameSystem, 1);
    AddEndOfRaid(held, ConvoyBay::Quarry);
    AddRaid(held, ConvoyBay::Fort);
    held.AddLink(MessageId::Trigger, kPassIsFreeId);
    const EventLinkRef isHeld = links.Add(Objective::EventCompleted, std::move(held));
    WriteObjective(
        file,
        {HoldQuarryObjective, "HoldQuarry", 0, {{OnValleyGround(57, 867) + kWorldUp * 1.5f, {}}}, kQuarryTime},
        {&isHeld, 1});

    WriteRuins(file, links);
    // For players whom the tank has passed at the ruins, the marker leads to the satchel in the quarry, and from there
    // to where the tank will stop.
    enum Sign : u32
    {
        Trap,
        Tank,
        LastSatchel,
        LastTrap,
    };
    EventLinkSet tankComes[kTankPosts];
    const auto show = [&](u32 post, Sign before, Sign sign)
    {
        tankComes[post].AddLink(MessageId::Deactivate, GetMarkerId(StopTankObjective, before));
        tankComes[post].AddLink(MessageId::Activate, GetMarkerId(StopTankObjective, sign));
    };
    EndRuins(tankComes[0]);
    show(0, Trap, Tank);
    show(1, Tank, LastSatchel);
    show(2, LastSatchel, LastTrap);
    EventLinkSet fetched;
    fetched.AddLink(MessageId::Deactivate, GetMarkerId(StopTankObjective, LastSatchel));
    fetched.AddLink(MessageId::Activate, GetMarkerId(StopTankObjective, LastTrap));
    WritePlace(file, links, kLastSatchelId, {28.2f, 33.2f, 858, 863, 8, 13}, std::move(fetched));
    tankComes[1].AddLink(MessageId::Activate, kLastSatchelId);
    AddEndOfBystanders(tankComes[1], ConvoyBay::Quarry); // players in the quarry would see them appear
    EndRuins(stopped);
    stopped.AddLink(MessageId::Deactivate, kLastSatchelId);
    stopped.AddLink(MessageId::CompleteObjective, StopTankObjective);
    AddBystanders(stopped, ConvoyBay::Quarry); // on the way back to the lorries
    WriteOldTank(file, links, std::move(tankComes), std::move(stopped));
    // Players who go ahead can stop the tank before the quarry has been held, or before the lorries arrive.
    EventLinkSet done, leaves;
    AddEndOfRaid(leaves, ConvoyBay::Fort);
    AddBoarding(leaves, ConvoyBay::Quarry, 1);
    leaves.AddLink(MessageId::RequestCheckpoint, ToGameSystem, 2);
    CountedTrigger both(kPassIsFreeId);
    both.mThresholds.GrowAndAppend({.mCount = 2, .mLinkSet = links.Add(0, std::move(leaves)).mLinkSet});
    WriteEntityChunk(both, 0, file);
    done.AddLink(MessageId::Trigger, kPassIsFreeId);
    const EventLinkRef isStopped = links.Add(Objective::EventCompleted, std::move(done));
    WriteObjective(file,
                   {.mId = StopTankObjective,
                    .mText = "StopTank",
                    .mTarget = 0,
                    .mStations = {{.mMarker = FindTanksPlace(kTrapNorth) + kWorldUp * 1.5f, .mIsShown = false},
                                  {.mMarker = {}, .mFollowed = kOldTankId, .mIsShown = false},
                                  {.mMarker = At(30.7f, 860.4f, 12), .mIsShown = false},
                                  {.mMarker = FindTanksPlace(kTanksEnd) + kWorldUp * 1.5f, .mIsShown = false}},
                    .mIsMain = true},
                   {&isStopped, 1});
}

/// Beyond the pass nothing stops the lorries any more, but the undead try.
static void WriteLastRide(Stream &file, LinkSets &links)
{
    constexpr f32 kAmbush = 990, kWreck = 1114, kAside = -7.5f; // metres
    const auto getRoad = [](f32 north) -> PlanBox { return {-40, 90, north, north + 40, 0, 60}; };
    EventLinkSet comes, passes;
    SwitchFarGlow(comes, false);
    AddRaid(comes, ConvoyBay::Start);
    SayToAll(comes, "Column.Woods", 2.5f);
    WritePlace(file, links, kAmbushId, getRoad(kAmbush), std::move(comes));
    SayToAll(passes, "Column.Wreck");
    AddEndOfRaid(passes, ConvoyBay::Start);
    AddEndOfDead(passes, ConvoyBay::Start, 7);
    WritePlace(file, links, kPastWreckId, getRoad(kWreck - 16), std::move(passes));

    // A lorry of an earlier column.
    const Vector3 place = FindPlaceByRoad(kWreck, kAside);
    const auto getSlope = [&place](const Vector3 &way)
    { return OnValleyGround(place.x + way.x, place.z + way.z) - OnValleyGround(place.x - way.x, place.z - way.z); };
    const Vector3 ahead = Normalised(GetRoadHeading(kWreck) + Vector3{-0.7f, 0, 0});
    const Vector3 up = Normalised(Cross3(getSlope(Cross3(kWorldDown, ahead)), getSlope(ahead * 2)));
    Lift wreck(kOldWreckId);
    wreck.SetModelPartWord(HashName("lorry_wreck"), 0);
    wreck.SetTransform(place, BasisFromDirection(up.y < 0 ? up : -up, ahead), false);
    wreck.SetStateFlag(Lift::Fixed, true);
    WriteEntityChunk(wreck, 0, file);
    PfxEffect fire(kOldFireId);
    fire.mPlace.mEffect = HashName(kVehicleFireEffect);
    fire.mPlace.mPosition = place + kWorldUp * 1.1f;
    fire.mPlace.SetOrientation(MatrixFromDirection(kWorldUp));
    WriteEntityChunk(fire, 0, file);
}

// The ending

/// Mutes the alarm for a while: more hits follow, and the loss of a lorry has its own line.
static void AddPauseOfAlarm(EventLinkSet &links)
{
    constexpr f32 kPause = 20; // seconds
    links.AddLink(MessageId::Deactivate, kAlarmId);
    links.AddLink(MessageId::Activate, kAlarmId, kPause);
}

static void WriteAlarm(Stream &file, LinkSets &links)
{
    EventLinkSet set;
    SayToAll(set, "Column.Attack");
    AddPauseOfAlarm(set);
    SplitterBlock alarm(kAlarmId);
    alarm.mOutputs.GrowAndAppend({.mLinkSet = links.Add(0, std::move(set)).mLinkSet});
    WriteEntityChunk(alarm, 0, file);
}

/// Each lorry has a marker, which is shown from a hit until none has followed for a while.
static void WriteProtection(Stream &file, LinkSets &links, EventLinkSet (&alarms)[kConvoyLorries])
{
    constexpr f32 kShown = 12; // seconds
    Task task = {.mId = ProtectObjective, .mText = "Protect", .mTarget = 0, .mIsLong = true};
    for (u32 lorry = 0; lorry < kConvoyLorries; ++lorry)
    {
        const EntityId marker = GetMarkerId(ProtectObjective, lorry);
        task.mStations.push_back({.mMarker = {}, .mFollowed = kFirstConvoyLorryId + lorry, .mIsShown = false});
        alarms[lorry].AddLink(MessageId::Activate, marker);
        alarms[lorry].AddLink(MessageId::Reset, kFirstSignClockId + lorry);
        alarms[lorry].AddLink(MessageId::Trigger, kAlarmId);
        EventLinkSet isOver;
        isOver.AddLink(MessageId::Deactivate, marker);
        WriteClock(file, links, kFirstSignClockId + lorry, kShown, std::move(isOver));
    }
    WriteObjective(file, task, {});
}

/// Ends the mission when all lorries are at the fort or lost.
static void WriteEnd(Stream &file, LinkSets &links, EventLinkSet (&arrivals)[kConvoyBays])
{
    EventLinkSet &arrival = arrivals[static_cast<u32>(ConvoyBay::Fort)];
    arrival.AddLink(MessageId::IncrementObjective, EscortObjective);
    arrival.AddLink(MessageId::Trigger, kComersId);
    EventLinkSet all, one, none;
    all.AddLink(MessageId::CompleteObjective, EscortObjective);
    SayToAll(one, "Column.Lost", 1.5f);
    none.AddLink(MessageId::EndGame, ToGameSystem, EndGamePayload{.mKind = 0, .mWord = HashName("GameOver.Column")}, 3);
    CountedTrigger comers(kComersId), losses(kLossesId);
    comers.mThresholds.GrowAndAppend({.mCount = kConvoyLorries, .mLinkSet = links.Add(0, std::move(all)).mLinkSet});
    losses.mThresholds.GrowAndAppend({.mCount = 1, .mLinkSet = links.Add(0, std::move(one)).mLinkSet});
    losses.mThresholds.GrowAndAppend(
        {.mCount = kConvoyLorries - kFewestLorries + 1, .mLinkSet = links.Add(0, std::move(none)).mLinkSet});
    WriteEntityChunk(comers, 0, file);
    WriteEntityChunk(losses, 0, file);

    SplitterBlock ending(kEndingId);
    for (const char *words : {"MissionComplete.Column", "MissionComplete.Column.Some"})
    {
        EventLinkSet set;
        set.AddLink(MessageId::EndGame, ToGameSystem, EndGamePayload{.mWord = HashName(words)});
        ending.mOutputs.GrowAndAppend({.mLinkSet = links.Add(0, std::move(set)).mLinkSet});
    }
    ending.mOutputs[1].mFlags = 0;
    WriteEntityChunk(ending, 0, file);

    EventLinkSet ends;
    AddColumnClosing(ends);
    ends.AddLink(MessageId::SkipObjective, ProtectObjective);
    ends.AddLink(MessageId::Trigger, kHomeMusicId);
    const EventLinkRef link = links.Add(Objective::EventCompleted, std::move(ends));
    WriteObjective(file,
                   {.mId = EscortObjective,
                    .mText = "Escort",
                    .mTarget = kConvoyLorries,
                    .mStations = {{.mMarker = FindConvoyPlace(ConvoyBay::Fort, 0) + kWorldUp * 2, .mIsShown = false}},
                    .mWaits = true, // until the lorries leave
                    .mIsLong = true},
                   {&link, 1});
}

static EventLinkSet MakeLoss()
{
    EventLinkSet lost;
    lost.AddLink(MessageId::DisableOutput, kEndingId, WordPayload{0});
    lost.AddLink(MessageId::EnableOutput, kEndingId, WordPayload{1});
    lost.AddLink(MessageId::Trigger, kLossesId);
    lost.AddLink(MessageId::Trigger, kComersId, 4); // by then, one loss too many has ended the mission
    AddPauseOfAlarm(lost);
    return lost;
}

void WriteColumnMission(Stream &file, LinkSets &links, const NavGraph &ways)
{
    EventLinkSet arrivals[kConvoyBays];
    WriteFord(file, links, ways, arrivals);
    WriteSawmill(file, links, arrivals);
    WriteQuarry(file, links, arrivals);
    WriteLastRide(file, links);
    WriteEnd(file, links, arrivals);
    EventLinkSet alarms[kConvoyLorries];
    WriteProtection(file, links, alarms);
    WriteAlarm(file, links);
    WriteWayOn(file, links, ConvoyBay::Ford);
    WriteWayOn(file, links, ConvoyBay::Sawmill);
    WriteConvoy(file, links, ways, std::move(arrivals), std::move(alarms), MakeLoss());
    for (const ConvoyBay bay : {ConvoyBay::Start, ConvoyBay::Ford, ConvoyBay::Sawmill, ConvoyBay::Quarry})
    {
        WriteBoarding(file, links, bay);
        WriteStart(file, GetNext(bay));
    }
    WriteRaids(file, links);
    WriteMoodMusic(file, links, kColumnMusicId, kMostWaves);
    WriteMusicTrigger(file, kHomeMusicId, MusicMood::Dawn);

    EventLinkSet begins, result;
    begins.AddLink(MessageId::RequestCheckpoint, ToGameSystem, 1);
    AddBoarding(begins, ConvoyBay::Start);
    result.AddLink(MessageId::Trigger, kEndingId);
    WriteColumnLamp(file);
    WriteColumnScenes(file, std::move(begins), std::move(result));
}
}
