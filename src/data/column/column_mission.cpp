#include "data/column/column_mission.h"

#include "core/text/name_hash.h"
#include "data/column/column_music.h"
#include "data/column/column_scenes.h"
#include "data/column/convoy.h"
#include "data/column/dead.h"
#include "data/column/old_tank.h"
#include "data/column/toll_bar.h"
#include "data/column/valley.h"
#include "data/level/link_sets.h"
#include "data/level/search.h"
#include "entity/classes/logic/counted_trigger.h"
#include "entity/classes/logic/splitter_block.h"
#include "entity/classes/triggers/time_trigger.h"
#include "entity/classes/triggers/volume_trigger.h"
#include "entity/core/entity_record.h"
#include "entity/messages/entity_message.h"

#include <algorithm>
#include <utility>

// The lamp that leads through the mist has gone out. Three lorries must get to the fort; they wait in a bay wherever
// something is in their way:
//
//   ford      a bar shuts the road behind it
//   sawmill   they have no fuel
//   quarry    the dead come down from the pass, then a tank
//
// When that is done players get on, and the lorries leave. One that is lost stays behind; the mission is lost with the
// last.

namespace Kovra
{
namespace
{
constexpr EntityId kFirstBoardingId = 2541, kFirstBoardingClockId = 2545; // by the bay that the lorries leave
constexpr EntityId kComersId = 2549, kLossesId = 2550, kEndingId = 2551;
constexpr EntityId kFirstArrivalId = 2552; // by bay: once, whichever lorry comes first
constexpr EntityId kCanId = 2557, kFillingId = 2558;

constexpr f32 kQuarryTime = 110; // seconds that it must be held
constexpr f32 kBoardingTime = 40;
}

/// Around all lorries that wait there.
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

// Getting on

/// The lorries leave a while after a player has come to them, and in the end without him.
static void WriteBoarding(Stream &file, LinkSets &links, ConvoyBay bay, f32 delay)
{
    const u32 number = static_cast<u32>(bay);
    const EntityId place = kFirstBoardingId + number, clock = kFirstBoardingClockId + number;
    EventLinkSet comes, late;
    for (EventLinkSet *set : {&comes, &late})
    {
        set->AddLink(MessageId::Deactivate, set == &comes ? clock : place);
        set->AddLink(MessageId::CompleteObjective, FirstBoardObjective + number, set == &comes ? delay : 0);
        AddDeparture(*set, GetNext(bay), set == &comes ? delay : 0);
        if (bay == ConvoyBay::Quarry)
        {
            set->AddLink(MessageId::PlayLine, ToAllMachines, KeyValuePayload{HashName("Column.Lights")}, delay + 12);
        }
    }
    VolumeTrigger beside(place);
    beside.mVolume.AddShape(MakeVolume(GetBayBox(bay, 7)));
    beside.SetEntityEnabled(false);
    const EventLinkRef comesLink = links.Add(EventTriggered, std::move(comes));
    if (beside.SetEventLinks({&comesLink, 1}))
    {
        WriteEntityChunk(beside, 0, file);
    }
    TimeTrigger time(clock);
    time.mPeriod = time.mRemaining = kBoardingTime;
    time.SetEntityEnabled(false);
    const EventLinkRef lateLink = links.Add(EventTriggered, std::move(late));
    if (time.SetEventLinks({&lateLink, 1}))
    {
        WriteEntityChunk(time, 0, file);
    }
    Task task = {.mId = FirstBoardObjective + number, .mText = "Board", .mTarget = 0};
    for (u32 lorry = 0; lorry < 2; ++lorry)
    {
        task.mStations.push_back({.mMarker = FindConvoyPlace(bay, lorry) + kWorldUp * 2});
    }
    WriteObjective(file, task, {});
}

static void AddBoarding(EventLinkSet &links, ConvoyBay bay, f32 delay = 0)
{
    const u32 number = static_cast<u32>(bay);
    links.AddLink(MessageId::ReadyObjective, FirstBoardObjective + number, delay);
    links.AddLink(MessageId::Activate, kFirstBoardingId + number, delay + 0.5f);
    links.AddLink(MessageId::Activate, kFirstBoardingClockId + number, delay);
}

// Places

/// The first lorry that comes begins what happens there.
static void WriteArrival(Stream &file, LinkSets &links, EventLinkSet (&arrivals)[kConvoyBays], ConvoyBay bay,
                         EventLinkSet &&begins)
{
    const EntityId id = kFirstArrivalId + static_cast<u32>(bay);
    arrivals[static_cast<u32>(bay)].AddLink(MessageId::Trigger, id);
    CountedTrigger first(id);
    first.mThresholds.GrowAndAppend({.mCount = 1, .mLinkSet = links.Add(0, std::move(begins)).mLinkSet});
    WriteEntityChunk(first, 0, file);
}

static EventLinkRef LinkToBoarding(LinkSets &links, ConvoyBay bay)
{
    EventLinkSet done;
    AddEndOfRaid(done, bay);
    AddBoarding(done, bay, 1);
    done.AddLink(MessageId::RequestCheckpoint, ToGameSystem, 2);
    return links.Add(Objective::EventCompleted, std::move(done));
}

static void WriteFord(Stream &file, LinkSets &links, EventLinkSet (&arrivals)[kConvoyBays])
{
    EventLinkSet comes, turns, isUp;
    comes.AddLink(MessageId::ReadyObjective, RaiseBarObjective);
    comes.AddLink(MessageId::RequestCheckpoint, ToGameSystem, 1);
    AddTollCrank(comes);
    WriteArrival(file, links, arrivals, ConvoyBay::Ford, std::move(comes));
    AddRaid(turns, ConvoyBay::Ford);
    isUp.AddLink(MessageId::CompleteObjective, RaiseBarObjective);
    AddSleepers(isUp);
    WriteTollBar(file, links, std::move(turns), std::move(isUp));
    const EventLinkRef done = LinkToBoarding(links, ConvoyBay::Ford);
    WriteObjective(file, {RaiseBarObjective, "RaiseBar", 0, {{GetTollCrank(), {}}}}, {&done, 1});
}

static void WriteSawmill(Stream &file, LinkSets &links, EventLinkSet (&arrivals)[kConvoyBays])
{
    constexpr PlanBox kCan = {-44.6f, -39.6f, 643, 647.6f, 5.4f, 8.4f};
    EventLinkSet comes, found, taken, filled;
    AddEndOfDead(comes, ConvoyBay::Ford);
    comes.AddLink(MessageId::ReadyObjective, FindFuelObjective);
    comes.AddLink(MessageId::Activate, kCanId);
    comes.AddLink(MessageId::RequestCheckpoint, ToGameSystem, 1);
    WriteArrival(file, links, arrivals, ConvoyBay::Sawmill, std::move(comes));

    found.AddLink(MessageId::CompleteObjective, FindFuelObjective);
    WriteSearch(file,
                kCanId,
                kCan,
                "TakeFuel",
                {.mSeconds = 1.5f, .mGivesPart = true},
                {links.Add(EventTriggered, std::move(found))},
                false);
    taken.AddLink(MessageId::ReadyObjective, CarryFuelObjective);
    taken.AddLink(MessageId::Activate, kFillingId);
    AddRaid(taken, ConvoyBay::Sawmill);
    const EventLinkRef isTaken = links.Add(Objective::EventCompleted, std::move(taken));
    WriteObjective(file, {FindFuelObjective, "FindFuel", 0, {{At(-42.8f, 645.4f, 7.2f), {}}}}, {&isTaken, 1});

    filled.AddLink(MessageId::CompleteObjective, CarryFuelObjective);
    WriteSearch(file,
                kFillingId,
                GetBayBox(ConvoyBay::Sawmill, 3.5f),
                "FillTank",
                {.mSeconds = 3, .mTakesPart = true},
                {links.Add(EventTriggered, std::move(filled))},
                false);
    const EventLinkRef done = LinkToBoarding(links, ConvoyBay::Sawmill);
    WriteObjective(file,
                   {CarryFuelObjective, "CarryFuel", 0, {{FindConvoyPlace(ConvoyBay::Sawmill, 0) + kWorldUp * 2, {}}}},
                   {&done, 1});
}

static void WriteQuarry(Stream &file, LinkSets &links, EventLinkSet (&arrivals)[kConvoyBays])
{
    EventLinkSet comes, held, stopped;
    AddEndOfDead(comes, ConvoyBay::Sawmill);
    comes.AddLink(MessageId::BeginObjectiveTimer, HoldQuarryObjective, 1);
    SwitchColumnLamp(comes, true);
    comes.AddLink(MessageId::RequestCheckpoint, ToGameSystem, 1);
    AddComradesGetOff(comes);
    AddRaid(comes, ConvoyBay::Quarry);
    WriteArrival(file, links, arrivals, ConvoyBay::Quarry, std::move(comes));

    held.AddLink(MessageId::ReadyObjective, StopTankObjective);
    held.AddLink(MessageId::RequestCheckpoint, ToGameSystem, 1);
    AddEndOfRaid(held, ConvoyBay::Quarry);
    AddStartOfTank(held);
    AddRaid(held, ConvoyBay::Fort);
    const EventLinkRef isHeld = links.Add(Objective::EventCompleted, std::move(held));
    WriteObjective(
        file,
        {HoldQuarryObjective, "HoldQuarry", 0, {{OnValleyGround(57, 867) + kWorldUp * 1.5f, {}}}, kQuarryTime},
        {&isHeld, 1});

    stopped.AddLink(MessageId::CompleteObjective, StopTankObjective);
    WriteOldTank(file, links, std::move(stopped));
    EventLinkSet done;
    AddEndOfRaid(done, ConvoyBay::Fort);
    AddBoarding(done, ConvoyBay::Quarry, 1);
    done.AddLink(MessageId::RequestCheckpoint, ToGameSystem, 2);
    const EventLinkRef isStopped = links.Add(Objective::EventCompleted, std::move(done));
    WriteObjective(
        file, {StopTankObjective, "StopTank", 0, {{.mMarker = {}, .mFollowed = kOldTankId}}}, {&isStopped, 1});
}

// How it ends

/// All lorries are at the fort, or lost.
static void WriteEnd(Stream &file, LinkSets &links, EventLinkSet (&arrivals)[kConvoyBays])
{
    arrivals[static_cast<u32>(ConvoyBay::Fort)].AddLink(MessageId::Trigger, kComersId);
    EventLinkSet all, none;
    all.AddLink(MessageId::CompleteObjective, EscortObjective);
    none.AddLink(MessageId::EndGame, ToGameSystem, EndGamePayload{.mKind = 0, .mWord = HashName("GameOver.Column")}, 3);
    CountedTrigger comers(kComersId), losses(kLossesId);
    comers.mThresholds.GrowAndAppend({.mCount = kConvoyLorries, .mLinkSet = links.Add(0, std::move(all)).mLinkSet});
    losses.mThresholds.GrowAndAppend({.mCount = kConvoyLorries, .mLinkSet = links.Add(0, std::move(none)).mLinkSet});
    WriteEntityChunk(comers, 0, file);
    WriteEntityChunk(losses, 0, file);

    SplitterBlock ending(kEndingId);
    for (const char *words : {"MissionComplete.Column", "MissionComplete.Column.Some"})
    {
        EventLinkSet set;
        set.AddLink(MessageId::EndGame, ToGameSystem, EndGamePayload{.mWord = HashName(words)}, 0.2f);
        ending.mOutputs.GrowAndAppend({.mLinkSet = links.Add(0, std::move(set)).mLinkSet});
    }
    ending.mOutputs[1].mFlags = 0;
    WriteEntityChunk(ending, 0, file);

    EventLinkSet ends;
    AddColumnClosing(ends);
    ends.AddLink(MessageId::Trigger, kHomeMusicId);
    const EventLinkRef link = links.Add(Objective::EventCompleted, std::move(ends));
    WriteObjective(file,
                   {EscortObjective,
                    "Escort",
                    0,
                    {{.mMarker = FindConvoyPlace(ConvoyBay::Fort, 0) + kWorldUp * 2}},
                    0,
                    {},
                    true}, // until the opening scene is over
                   {&link, 1});
}

static EventLinkSet MakeLoss()
{
    EventLinkSet lost;
    lost.AddLink(MessageId::DisableOutput, kEndingId, WordPayload{0});
    lost.AddLink(MessageId::EnableOutput, kEndingId, WordPayload{1});
    lost.AddLink(MessageId::Trigger, kLossesId);
    lost.AddLink(MessageId::Trigger, kComersId, 4); // by then the last loss has ended it
    return lost;
}

void WriteColumnMission(Stream &file, LinkSets &links)
{
    EventLinkSet arrivals[kConvoyBays];
    WriteFord(file, links, arrivals);
    WriteSawmill(file, links, arrivals);
    WriteQuarry(file, links, arrivals);
    WriteEnd(file, links, arrivals);
    WriteConvoy(file, links, std::move(arrivals), MakeLoss());
    for (const ConvoyBay bay : {ConvoyBay::Start, ConvoyBay::Ford, ConvoyBay::Sawmill, ConvoyBay::Quarry})
    {
        WriteBoarding(file, links, bay, bay == ConvoyBay::Start ? 14 : 10);
    }
    WriteRaids(file, links);
    WriteMoodMusic(file, links, kColumnMusicId, kMostWaves);
    WriteMusicTrigger(file, kHomeMusicId, MusicMood::Dawn);

    EventLinkSet begins, ends;
    begins.AddLink(MessageId::ReadyObjective, EscortObjective);
    begins.AddLink(MessageId::RequestCheckpoint, ToGameSystem, 1);
    AddBoarding(begins, ConvoyBay::Start, 1);
    ends.AddLink(MessageId::Trigger, kEndingId);
    WriteColumnLamp(file);
    WriteColumnScenes(file, std::move(begins), std::move(ends));
}
}
